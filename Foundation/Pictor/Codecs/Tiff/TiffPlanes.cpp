#include "Pictor/Codecs/Tiff/TiffPlanes.h"

#include "Pictor/Codecs/Ccitt/Group4RowIterator.h"
#include "Pictor/Codecs/Framework/RowConversions.h"
#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Session/Exceptions.h"

#include <map>

namespace Pictor {

namespace {

constexpr std::uint64_t largestTileRow = 1 << 30;
constexpr std::uint64_t largestScanline = 256 << 20;
// Blank blocks compress to almost nothing or are left out, so a file may be far smaller than its image. Above
// these limits it is taken for a trap.
constexpr std::uint64_t bytesOfAnyFile = 256 << 20;
constexpr std::uint64_t maxBytesPerFileByte = 1 << 16;

// A decoder may report success and leave a part of its block unwritten, so each block starts as zeros.
class ZeroedBuffer {
public:
    // Returns null when there is no memory.
    std::uint8_t* reset(std::uint64_t size) {
        if (m_bytes && size <= m_size && size <= largestHeldStrip) {
            std::fill_n(m_bytes.get(), size, 0);
        } else {
            m_bytes.reset();
            m_bytes = allocatePixels(size); // takes only the pages that the file fills
            m_size = size;
        }
        return m_bytes.get();
    }

private:
    PixelBlock m_bytes;
    std::uint64_t m_size = 0;
};

class PlaneBase : public TiffPlane {
public:
    PlaneBase(std::shared_ptr<TiffHandle> handle, const TiffDirectory& directory, int plane)
        : m_handle(std::move(handle)), m_directory(directory), m_plane(std::uint16_t(plane)) {}

protected:
    TIFF* tiff() const { return m_handle->get(); }
    std::uint64_t pixelBits() const { return std::uint64_t(m_directory.planeSamples()) * m_directory.bits; }
    std::uint32_t blockAt(std::uint32_t x, std::uint32_t y) const {
        return m_directory.isTiled() ? TIFFComputeTile(tiff(), x, y, 0, m_plane)
                                     : TIFFComputeStrip(tiff(), y, m_plane);
    }
    BoundedReader storedBytes(std::uint32_t block) const {
        return m_handle->file().slice(TIFFGetStrileOffset(tiff(), block),
                                      TIFFGetStrileByteCount(tiff(), block));
    }
    bool isLowBitFirst() const {
        return tagValue<std::uint16_t>(tiff(), TIFFTAG_FILLORDER) == FILLORDER_LSB2MSB;
    }
    bool isSparse(std::uint32_t block) const {
        return TIFFGetStrileOffset(tiff(), block) == 0 && TIFFGetStrileByteCount(tiff(), block) == 0;
    }

    std::shared_ptr<TiffHandle> m_handle;
    const TiffDirectory& m_directory;
    const std::uint16_t m_plane;
};

// Uncompressed strips: reads just the bytes that are asked for.
class StoredPlane : public PlaneBase {
public:
    using PlaneBase::PlaneBase;

    TiffRun run(int y, int x, int count) override {
        const std::uint32_t strip = blockAt(0, std::uint32_t(y));
        const std::uint64_t row = std::uint32_t(y) % m_directory.blockHeight() * m_directory.blockRowBytes();
        const std::uint64_t start = row + std::uint64_t(x) * pixelBits() / 8;
        const std::uint64_t end = row + (std::uint64_t(x + count) * pixelBits() + 7) / 8;
        const BoundedReader stored = storedBytes(strip);
        if (end <= stored.size()) m_bytes.resize(end - start);
        if (!stored.read(start, end - start, m_bytes.data())) return {nullptr, count, isSparse(strip)};
        if (m_reversesBits) TIFFReverseBits(m_bytes.data(), tmsize_t(m_bytes.size()));
        if (const std::size_t sampleBytes = m_directory.bits / 8;
            sampleBytes > 1 && TIFFIsByteSwapped(tiff()))
            swapBytes(m_bytes.data(), sampleBytes, m_bytes.size() / sampleBytes);
        return {m_bytes.data(), count};
    }

private:
    const bool m_reversesBits = isLowBitFirst();
    std::vector<std::uint8_t> m_bytes;
};

// Reads compressed strips row by row. The decoder keeps its place in the strip, so the plane opens a handle
// of its own.
class ScanlinePlane : public PlaneBase {
public:
    ScanlinePlane(const TiffHandle& shared, const TiffDirectory& directory, int plane)
        : PlaneBase(openTiffDirectory(shared.file(), directory.offset), directory, plane) {}

    TiffRun run(int y, int x, int count) override {
        if (!m_handle) return {nullptr, count};
        const auto row = std::uint32_t(y);
        const std::uint32_t firstOfStrip = row - row % m_directory.blockHeight();
        if (m_nextRow <= firstOfStrip || m_nextRow > row + 1) {
            m_nextRow = firstOfStrip;
            m_samples = nullptr;
            m_hasFailed = false;
        }
        for (; m_nextRow <= row; ++m_nextRow) m_hasFailed = m_hasFailed || !decode(m_nextRow);
        if (m_hasFailed) return {nullptr, count, isSparse(blockAt(0, row))};
        return {m_samples + std::uint64_t(x) * pixelBits() / 8, count};
    }

private:
    bool decode(std::uint32_t row) {
        m_samples = m_buffer.reset(std::max(TIFFScanlineSize64(tiff()), m_directory.blockRowBytes()));
        return m_samples && TIFFReadScanline(tiff(), m_samples, row, m_plane) == 1;
    }

    ZeroedBuffer m_buffer;
    std::uint8_t* m_samples = nullptr; // of the row before the next
    std::uint32_t m_nextRow = 0;
    bool m_hasFailed = false; // in this strip
};

// Decodes whole strips or tiles as they are needed, and holds the last one of each column of blocks.
class BlockPlane : public PlaneBase {
public:
    using PlaneBase::PlaneBase;

    TiffRun run(int y, int x, int count) final {
        const std::uint32_t rowInBlock = std::uint32_t(y) % m_directory.blockHeight();
        const std::uint32_t columnInBlock = std::uint32_t(x) % m_directory.blockWidth();
        const std::uint32_t left = std::uint32_t(x) - columnInBlock, top = std::uint32_t(y) - rowInBlock;
        Block& block = m_blocks[left];
        if (block.top != top) {
            block.top = top;
            block.isSparse = isSparse(blockAt(left, top));
            if (block.isSparse || !decode(left, top, block)) block.samples = nullptr;
        }
        count = int(std::min(std::uint32_t(count), m_directory.blockWidth() - columnInBlock));
        if (!block.samples) return {nullptr, count, block.isSparse};
        return {block.samples + rowInBlock * block.rowBytes + columnInBlock * block.pixelBits / 8, count};
    }

protected:
    struct Block {
        std::optional<std::uint32_t> top;
        ZeroedBuffer buffer;
        std::uint8_t* samples = nullptr;
        std::uint64_t rowBytes = 0, pixelBits = 0;
        bool isSparse = false;
    };

    // Sets the block's samples and their layout; returns false when the file does not have them.
    virtual bool decode(std::uint32_t left, std::uint32_t top, Block& block) {
        block.rowBytes = m_directory.blockRowBytes();
        block.pixelBits = pixelBits();
        const std::uint64_t bytes = block.rowBytes * m_directory.blockHeight();
        const std::uint64_t decodedBytes =
            m_directory.isTiled() ? TIFFTileSize64(tiff()) : TIFFStripSize64(tiff());
        block.samples = decodedBytes == bytes ? block.buffer.reset(bytes) : nullptr;
        // Some programs do not store the rows of a tile that lie below the image.
        return block.samples && decompress(blockAt(left, top), block.samples, block.rowBytes * rowsFrom(top));
    }

    virtual bool decompress(std::uint32_t block, std::uint8_t* samples, std::uint64_t bytes) {
        const auto read = m_directory.isTiled() ? TIFFReadEncodedTile : TIFFReadEncodedStrip;
        return read(tiff(), block, samples, tmsize_t(bytes)) > 0;
    }

    std::uint32_t rowsFrom(std::uint32_t top) const {
        return std::min(m_directory.blockHeight(), m_directory.height - top);
    }

private:
    std::map<std::uint32_t, Block> m_blocks; // by their first column
};

// Fax rows that begin on 16-bit words. libtiff loses its place in them.
class WordAlignedFaxPlane : public BlockPlane {
public:
    using BlockPlane::BlockPlane;

private:
    bool decompress(std::uint32_t block, std::uint8_t* samples, std::uint64_t bytes) override {
        const std::unique_ptr<CCITTDecoder> decoder = createCCITTDecoder();
        decoder->initialize(CcittMode::ModifiedHuffman,
                            isLowBitFirst() ? CcittBitOrder::LowBitFirst : CcittBitOrder::HighBitFirst,
                            CcittOption::NoEol | CcittOption::AlignToWord, m_directory.blockWidth());
        decoder->begin(storedBytes(block));
        try {
            return decoder->decodeRows(samples, bytes);
        } catch (PICTORException* exception) {
            const OwnedPictorException owned(exception);
            return false;
        }
    }
};

struct RgbaImage : TIFFRGBAImage {
    explicit RgbaImage(TIFF* handle) : TIFFRGBAImage() {
        char message[1024];
        isOpen = TIFFRGBAImageBegin(this, handle, /*stopOnError=*/1, message);
        orientation = req_orientation = ORIENTATION_TOPLEFT; // rows stay as they are stored
    }
    RgbaImage(const RgbaImage&) = delete;
    ~RgbaImage() {
        if (isOpen) TIFFRGBAImageEnd(this);
    }

    bool isOpen;
};

class RgbaPlane : public BlockPlane {
public:
    using BlockPlane::BlockPlane;

private:
    bool decode(std::uint32_t left, std::uint32_t top, Block& block) override {
        const std::uint32_t columns = std::min(m_directory.blockWidth(), m_directory.width - left);
        const std::uint32_t rows = rowsFrom(top);
        block.rowBytes = 4 * std::uint64_t(columns);
        block.pixelBits = 32;
        block.samples = block.buffer.reset(block.rowBytes * rows);
        m_image.col_offset = int(left);
        m_image.row_offset = int(top);
        if (!m_image.isOpen || !block.samples) return false;
        // libtiff refuses an uncompressed tile that does not fill its buffer, a multiple of 1024 bytes.
        const tmsize_t tileBytes = m_directory.isTiled() ? TIFFTileSize(tiff()) : 0;
        const bool lendsBuffer = m_directory.compression == COMPRESSION_NONE && tileBytes % 1024 != 0;
        if (lendsBuffer) TIFFReadBufferSetup(tiff(), m_storedTile.reset(std::uint64_t(tileBytes)), tileBytes);
        const bool isRead =
            TIFFRGBAImageGet(&m_image, reinterpret_cast<std::uint32_t*>(block.samples), columns, rows);
        if (lendsBuffer) TIFFReadBufferSetup(tiff(), /*buffer=*/nullptr, 1024);
        return isRead;
    }

    RgbaImage m_image{tiff()};
    ZeroedBuffer m_storedTile;
};

// Some programs do not know the length of their only strip when they write its directory.
void limitSingleStripToFile(const TiffHandle& handle) {
    TIFF* const tiff = handle.get();
    if (TIFFIsTiled(tiff) || TIFFNumberOfStrips(tiff) != 1) return;
    std::uint64_t* const length = findTag<std::uint64_t*>(tiff, TIFFTAG_STRIPBYTECOUNTS).value_or(nullptr);
    const std::uint64_t available =
        length ? handle.file().slice(TIFFGetStrileOffset(tiff, 0), *length).size() : 0;
    if (available > 0) *length = available;
}

} // namespace

bool hasReadableBlocks(TIFF* tiff, const TiffDirectory& directory) {
    const std::uint64_t fileSize = TIFFGetSizeProc(tiff)(TIFFClientdata(tiff));
    const std::uint32_t blockWidth = directory.blockWidth(), blockHeight = directory.blockHeight();
    if (imageBytes(directory.width, directory.height, 1) == 0 ||
        imageBytes(blockWidth, blockHeight, 1) == 0 || directory.blockRowBytes() > largestScanline)
        return false;
    const std::uint64_t blocksAcross = (directory.width - 1) / blockWidth + 1;
    const std::uint64_t blocksDown = (directory.height - 1) / blockHeight + 1;
    // In floating point, since the product may pass 64 bits.
    const double blockRowBytes = double(directory.blockRowBytes() * blocksAcross) * blockHeight;
    if (directory.isTiled() && (blockRowBytes > largestTileRow || blockWidth * directory.bits % 8 != 0))
        return false;
    const bool isFax =
        directory.compression == COMPRESSION_CCITTFAX3 || directory.compression == COMPRESSION_CCITTFAX4;
    const auto drawing =
        FrameDescription::of(ModelKind::Bitonal, int(directory.width), int(directory.height));
    if (isFax && !isPlausibleDrawing(drawing, fileSize)) return false;
    // A frame of gray takes one plane, a frame of colors all of them.
    const int planes = directory.isGray() ? 1 : directory.planes();
    return blockRowBytes * double(blocksDown) * planes <=
           double(std::max(bytesOfAnyFile, fileSize * maxBytesPerFileByte));
}

bool canConvertToRgba(TIFF* tiff) { return RgbaImage(tiff).isOpen; }

std::shared_ptr<TiffHandle> openTiffDirectory(const BoundedReader& file, std::uint64_t offset) {
    std::shared_ptr<TiffHandle> handle = TiffHandle::openForReading(file, offset);
    if (!handle) return nullptr;
    limitSingleStripToFile(*handle);
    if (tagValue<std::uint16_t>(handle->get(), TIFFTAG_COMPRESSION) == COMPRESSION_JPEG)
        TIFFSetField(handle->get(), TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
    return handle;
}

std::unique_ptr<TiffPlane> openTiffPlane(std::shared_ptr<TiffHandle> handle, const TiffDirectory& directory,
                                         int plane) {
    if (directory.compression == COMPRESSION_CCITTRLEW)
        return std::make_unique<WordAlignedFaxPlane>(std::move(handle), directory, plane);
    if (!directory.isTiled() && directory.compression == COMPRESSION_NONE)
        return std::make_unique<StoredPlane>(std::move(handle), directory, plane);
    // Of a Group 3 strip that ends too early libtiff gives the rows only one by one.
    if (!directory.isTiled() && (directory.compression == COMPRESSION_CCITTFAX3 ||
                                 directory.blockRowBytes() * directory.blockHeight() > largestHeldStrip))
        return std::make_unique<ScanlinePlane>(*handle, directory, plane);
    return std::make_unique<BlockPlane>(std::move(handle), directory, plane);
}

std::unique_ptr<TiffPlane> openTiffRgbaPlane(std::shared_ptr<TiffHandle> handle,
                                             const TiffDirectory& directory) {
    return std::make_unique<RgbaPlane>(std::move(handle), directory, /*plane=*/0);
}

} // namespace Pictor
