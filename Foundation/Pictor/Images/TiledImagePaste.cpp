// How rows get into a tiled image and out of it.
#include "Pictor/Codecs/Framework/CodecInterfaces.h"
#include "Pictor/Files/FileReadDescriptor.h"
#include "Pictor/Files/SourcePaging.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageContext.h"
#include "Pictor/Images/PasteSource.h"
#include "Pictor/Images/TiledImage.h"
#include "Pictor/Pixels/DisplayFilters.h"
#include "Pictor/Rows/RowComposers.h"
#include "Pictor/Rows/RowDecomposers.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>

namespace Pictor {

namespace {

constexpr std::size_t largestSharedCache = 256 << 20; // some rows of tiles of a large image

} // namespace

void TiledImage::fillWithClearColor(void* buffer, std::size_t bytes) const {
    const std::size_t pixelBytes = std::size_t(m_model->bitsPerPixel()) / 8;
    auto* const target = static_cast<std::uint8_t*>(buffer);
    // Pixels of less than a byte give 0 here. The lowest bit of the colour then fills whole bytes,
    // so 1 becomes 0xFF.
    if (pixelBytes <= 1) {
        const int bit = m_clearColor.value[0] & 1 ? 0xFF : 0;
        std::memset(target, pixelBytes ? m_clearColor.value[0] : bit, bytes);
        return;
    }
    // Each pass doubles what is filled.
    std::memcpy(target, m_clearColor.value, std::min(pixelBytes, bytes));
    // With pixels of 4 bytes and a buffer of 20, the filled part grows from 4 to 8, 16 and 20. No
    // more is copied than is already filled, so source and target do not overlap.
    for (std::size_t done = pixelBytes; done < bytes; done *= 2)
        std::memcpy(target + done, target, std::min(done, bytes - done));
}

// --- writing

void TiledImage::releaseWritableContexts() {
    {
        // Stored tiles are only listed while the contexts are locked. Reactors are told after this
        // block, because they may read the image, which comes back to this method.
        const std::lock_guard lock(m_contexts);
        m_contexts.forEach([](ImageContext& context) {
            if (context.isWritable()) context.storeCells();
        });
    }
    notifyOfStoredTiles();
}

bool TiledImage::decompose(RowProviderPtr rows, const Size2i& position, Orientation orientation) {
    m_modified = true;
    return !isKnown(orientation) || TiledImageDecomposer(*this, std::move(rows), position, orientation).run();
}

void TiledImage::clear() {
    // Set first, so that `read` no longer answers with the old pixels of the file.
    m_modified = true;
    // Cells still waiting in contexts would otherwise be stored later, over the cleared tiles.
    releaseWritableContexts();
    for (int row = 0; row < m_grid.rows(); ++row) {
        // One row is locked at a time, so others can use the rest; a reader may meanwhile find the
        // upper rows cleared and the lower ones not.
        const TileRun run{{row, 0}, m_grid.columns()};
        {
            const TileLock lock(m_grid, run, true);
            for (int column = 0; column < run.count; ++column) m_grid.makeBlank({row, column});
        }
        notifyReactors(run);
    }
}

void TiledImage::paste(RowProviderPtr rows, const Size2i& position, bool transparent) {
    // Earlier writes through contexts go in first, or they would later overwrite what is pasted.
    releaseWritableContexts();
    PasteSource source(std::move(rows), position, *this, "TiledImage::paste");
    // Without rows there is nothing to paste, and the image does not count as modified.
    if (!source.rows) return;
    if (transparent) source.makeTransparent();
    m_modified = true;
    TiledImageDecomposer(*this, std::move(source.rows), source.position, Orientation::TopLeft,
                         source.transparent, source.key)
        .run();
}

void TiledImage::blend(RowProviderPtr rows, const Size2i& position, unsigned opacity, bool transparent) {
    // Tested before anything is stored, so a refused call leaves the image and its contexts as
    // they were.
    if (m_model->kind() != ModelKind::Rgb)
        throw new ImageException("TiledImage:blend", ImageFailure::CannotBlend);
    releaseWritableContexts();
    PasteSource source(std::move(rows), position, *this, "TiledImage::paste");
    if (!source.rows) return;
    if (transparent) source.makeTransparent();
    m_modified = true;
    TiledImageDecomposer::createBlending(*this, std::move(source.rows), source.position, int(opacity),
                                         source.transparent)
        ->run();
}

void TiledImage::pasteOriented(RowProviderPtr rows, const Size2i& position) {
    pasteRegion(std::move(rows), position, Orientation::LeftBottom);
}

void TiledImage::pasteRegion(RowProviderPtr rows, const Size2i& position, Orientation orientation) {
    releaseWritableContexts();
    PasteSource source(std::move(rows), position, *this, "TiledImage::paste", orientation);
    // No flag is set here, since `decompose` marks the image as modified itself.
    if (source.rows) decompose(std::move(source.rows), source.position, orientation);
}

// --- reading

RowProviderPtr TiledImage::read(const Size2i& size, const Size2i& origin, Orientation orientation) {
    checkRegion(size, origin, "Image::read: Region Out Of Bounds");
    // Comes before the test of `m_modified` below: storing a tile sets that flag, so pending
    // writes keep the region from being taken from the file.
    releaseWritableContexts();
    {
        // Keeps the descriptor from being closed by `leaveSourceFile` while it is copied. If the
        // file yields no rows, the tiles are used.
        const std::lock_guard lock(m_sourceMutex);
        // From a copy, since others may read the same file meanwhile.
        if (orientation == Orientation::TopLeft && !m_modified && m_readsRegionsFromFile && m_source)
            if (RowProviderPtr rows = FileReadDescriptor(*m_source).regionRowProvider(size, origin))
                return rows;
    }
    return createTiledRowComposer(*this, size, origin, orientation);
}

std::unique_ptr<FileReadDescriptor> TiledImage::openSubSamplingSource() const {
    const std::lock_guard lock(m_sourceMutex);
    // Once the image has left its file, that name may belong to another picture.
    if (m_modified || !m_source || !m_source->isFileValid()) return nullptr;
    if (m_source->orientation() != Orientation::TopLeft ||
        !m_source->supportsAccess(FrameAccess::SubSampling))
        return nullptr;
    // A descriptor that cannot be copied is no error for the caller, who gets null as for an image
    // without a source.
    try {
        return std::make_unique<FileReadDescriptor>(*m_source);
    } catch (PICTORException* exception) {
        const OwnedPictorException owned(exception);
        return nullptr;
    }
}

ImageContext* TiledImage::sharedContext(std::unique_lock<std::recursive_mutex>& turn) {
    {
        const std::lock_guard lock(m_sourceMutex);
        if (m_modified || !m_source || !m_source->supportsAccess(FrameAccess::SubSampling)) return nullptr;
    }
    // Taken after the source mutex has been released, so waiting for a long drawing does not hold
    // up those who need the descriptor. When null was returned above, `turn` is left untouched.
    turn = std::unique_lock(m_sharedContextMutex);
    if (!m_sharedContext) {
        // One and a half times the side, as long as the cache stays near its limit. A side of 256
        // gives 384 tiles; a side of 1024 with tiles of 4 MiB gives 65 instead of 1536. The added
        // one keeps the count above zero for very large tiles.
        const auto tiles =
            std::min(std::size_t(m_tileSide + m_tileSide / 2), largestSharedCache / m_tileBytes + 1);
        m_sharedContext = createContext(ContextAccess::Read, m_size, {0, 0}, unsigned(tiles));
    }
    return m_sharedContext.get();
}

// --- leaving the source file

void TiledImage::leaveSourceFile() {
    {
        const std::lock_guard lock(m_sourceMutex);
        if (m_source) m_source->close();
        // Cleared together with the closing, so `read` sees either an open file or none to use.
        m_readsRegionsFromFile = false;
    }
    releaseWritableContexts();
    PICTORSession& session = PICTORSession::instance();
    const PagingSystemInterface& delayLoad = session.delayLoadPageSystem();
    const PagingSystemInterface& directRead = session.directReadPagingSystem();
    std::vector<std::byte> pixels(m_tileBytes);
    const int count = m_grid.rows() * m_grid.columns();
    for (int i = 0; i < count; ++i) {
        // Counts along the rows: with 5 columns, tile 7 is row 1, column 2. An empty grid has a
        // count of 0, so there is no division by zero.
        const TileRun tile{{i / m_grid.columns(), i % m_grid.columns()}};
        const auto isInFile = [&] {
            return m_grid.isPagedBy(tile.first, delayLoad) || m_grid.isPagedBy(tile.first, directRead);
        };
        {
            // A first look with a reader's lock, so that tiles that are not in the file never wait
            // to be free for writing.
            const TileLock lock(m_grid, tile, false);
            if (!isInFile()) continue;
        }
        // Called between the two locks, as whoever shows the progress may draw this image and need
        // the tile.
        if (session.hasProgressCallback()) session.progressCallback()->progress(i, count);
        const TileLock lock(m_grid, tile, true);
        // Another thread may have written or cleared the tile while it was unlocked; then it has
        // left the file already.
        if (!isInFile()) continue;
        m_grid.read(tile, pixels.data());
        // Writing gives the tile pixels of its own. It goes straight to the grid because the
        // pixels stay the same: the image does not become modified, and reactors have nothing to
        // redraw.
        m_grid.write(tile, pixels.data());
    }
}

void TiledImage::refreshSharedImages(TiledImage& image) {
    // Not under the lock, as the caller owns the image: this may take long, and no other thread can make or
    // draw an image while the list is locked.
    image.leaveSourceFile();
    PICTORSession& session = PICTORSession::instance();
    const std::lock_guard lock(session.images());
    session.images().forEach([&image](ImageImp& any) {
        auto* const tiled = dynamic_cast<TiledImage*>(&any);
        // Copies carry the key of their source, while an image opened separately has its own
        // address and is passed over. The key is only compared, never followed, so the first image
        // may be gone.
        if (tiled && tiled != &image && tiled->m_sourceKey == image.m_sourceKey) tiled->leaveSourceFile();
    });
}

void PICTORSession::refreshSharedImages(const Image& image) {
    // Other kinds of image are left alone, and so is an image without a representation, since the
    // cast of null gives null.
    if (auto* const tiled = dynamic_cast<TiledImage*>(image.rep())) TiledImage::refreshSharedImages(*tiled);
}

} // namespace Pictor
