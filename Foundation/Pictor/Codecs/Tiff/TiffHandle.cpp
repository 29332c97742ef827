#include "Pictor/Codecs/Tiff/TiffHandle.h"

#include "Pictor/Codecs/Streams/ByteCursor.h"
#include "Pictor/Codecs/Streams/WriteTarget.h"
#include "Pictor/Session/Exceptions.h"

#include <cstdio>
#include <mutex>
#include <unordered_set>

namespace Pictor {

namespace {

// libtiff holds the stored bytes of a strip whole; nothing else that it allocates may be larger than this.
constexpr std::uint64_t largestWorkBuffer = 512 << 20;

constinit TIFFExtendProc g_nextExtender = nullptr;

// As libgeotiff registers them: it reads and writes the keys through these descriptions.
void addGeoTiffTags(TIFF* tiff) {
    static char name[] = "GeoTiffTag";
    const auto field = [](std::uint32_t tag, TIFFDataType type) {
        return TIFFFieldInfo{.field_tag = tag,
                             .field_readcount = TIFF_VARIABLE,
                             .field_writecount = TIFF_VARIABLE,
                             .field_type = type,
                             .field_bit = FIELD_CUSTOM,
                             .field_oktochange = true,
                             .field_passcount = type != TIFF_ASCII,
                             .field_name = name};
    };
    const TIFFFieldInfo fields[] = {
        field(GeoTiffTag::PixelScale, TIFF_DOUBLE),       field(GeoTiffTag::TiePoints, TIFF_DOUBLE),
        field(GeoTiffTag::Transformation, TIFF_DOUBLE),   field(GeoTiffTag::KeyDirectory, TIFF_SHORT),
        field(GeoTiffTag::DoubleParameters, TIFF_DOUBLE), field(GeoTiffTag::TextParameters, TIFF_ASCII),
    };
    TIFFMergeFieldInfo(tiff, fields, std::size(fields));
    if (g_nextExtender) g_nextExtender(tiff);
}

bool hasTiffHeader(const BoundedReader& file) {
    using namespace std::string_view_literals;
    const std::string header = file.readText(0, 8);
    return header.size() == 8 && (header.starts_with("II*\0"sv) || header.starts_with("MM\0*"sv));
}

// The values of tags lie anywhere in a file. So a small file can name the same bytes again and again, and
// libtiff copies them each time. Sound files name most of their bytes once; pages may share a color profile.
class TagValues {
public:
    explicit TagValues(const BoundedReader& file)
        : m_input(file), m_isBigEndian(m_input.peekByte() == 'M'),
          m_bytesAllowed((64 << 20) + 4 * file.size()) {}

    std::uint32_t firstDirectory() {
        m_input.seek(4);
        return number<std::uint32_t>();
    }
    // Adds the values of the directory at `offset`, and sets `offset` to the next directory, or to 0. Returns
    // false once they are more than any sound file has.
    bool add(std::uint32_t& offset) {
        constexpr std::uint8_t bytesOfType[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4, 0, 0, 8, 8, 8};
        m_input.seek(offset);
        for (int left = number<std::uint16_t>(); left > 0 && !m_input.hasFailed(); --left) {
            m_input.skip(2); // the tag
            const auto type = number<std::uint16_t>();
            const std::uint64_t count = number<std::uint32_t>();
            m_input.skip(4); // the value, or its offset
            const std::uint64_t bytes = type < std::size(bytesOfType) ? count * bytesOfType[type] : 0;
            m_bytes += std::min(bytes, m_input.file().size());
        }
        offset = number<std::uint32_t>();
        return m_bytes <= m_bytesAllowed;
    }

private:
    template <class Number> Number number() {
        return m_isBigEndian ? m_input.big<Number>() : m_input.little<Number>();
    }

    ByteCursor m_input;
    const bool m_isBigEndian;
    const std::uint64_t m_bytesAllowed;
    std::uint64_t m_bytes = 0;
};

TiffHandle& handleOf(thandle_t self) { return *static_cast<TiffHandle*>(self); }

} // namespace

void initializeLibtiff() {
    static std::once_flag once;
    std::call_once(once, [] { g_nextExtender = TIFFSetTagExtender(addGeoTiffTags); });
}

std::unique_ptr<TiffHandle> TiffHandle::open(BoundedReader file, WriteTarget* target, const char* mode) {
    if (!target && !hasTiffHeader(file)) return nullptr;
    initializeLibtiff();
    std::unique_ptr<TiffHandle> handle(new TiffHandle(std::move(file), target));
    const std::unique_ptr<TIFFOpenOptions, void (*)(TIFFOpenOptions*)> options(TIFFOpenOptionsAlloc(),
                                                                               TIFFOpenOptionsFree);
    if (!options) return nullptr;
    // Returning 1 keeps a message from the handlers of the process, which are the application's.
    const auto ignoreMessage = [](TIFF*, void*, const char*, const char*, va_list) { return 1; };
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), ignoreMessage, nullptr);
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), ignoreMessage, nullptr);
    if (!target)
        TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(),
                                            tmsize_t(handle->m_file.size() + largestWorkBuffer));
    handle->m_tiff = TIFFClientOpenExt(
        "TIFF_STREAM", mode, handle.get(), tiffStreamRead, tiffStreamWrite, tiffStreamSeek,
        [](thandle_t) { return 0; }, tiffStreamSize, nullptr, nullptr, options.get());
    return handle->m_tiff ? std::move(handle) : nullptr;
}

std::unique_ptr<TiffHandle> TiffHandle::openForReading(BoundedReader file, std::uint64_t directoryOffset) {
    TagValues values(file);
    std::uint32_t first = values.firstDirectory(), wanted = std::uint32_t(directoryOffset);
    if (!values.add(first) || (wanted != 0 && !values.add(wanted))) return nullptr;
    std::unique_ptr<TiffHandle> handle = open(std::move(file), nullptr, "rm");
    if (!handle || directoryOffset == 0 || directoryOffset == TIFFCurrentDirOffset(handle->m_tiff))
        return handle;
    return TIFFSetSubDirectory(handle->m_tiff, directoryOffset) ? std::move(handle) : nullptr;
}

bool TiffHandle::forEachDirectory(BoundedReader file, const std::function<void(TIFF*)>& visit) {
    TagValues values(file);
    std::unordered_set<std::uint32_t> directories;
    for (std::uint32_t next = values.firstDirectory(); next != 0 && directories.insert(next).second;)
        if (!values.add(next)) return false;
    // "D": the offsets of strips and tiles are not loaded.
    const std::unique_ptr<TiffHandle> handle = open(std::move(file), nullptr, "rmD");
    if (!handle) return false;
    do {
        visit(handle->m_tiff);
    } while (TIFFReadDirectory(handle->m_tiff));
    return true;
}

std::unique_ptr<TiffHandle> TiffHandle::create(WriteTarget& target) { return open({}, &target, "w"); }

std::unique_ptr<TiffHandle> TiffHandle::append(WriteTarget& target) { return open({}, &target, "a"); }

TiffHandle::~TiffHandle() {
    m_target = nullptr; // libtiff would write an unfinished directory
    if (m_tiff) TIFFClose(m_tiff);
}

bool TiffHandle::seekTarget() const {
    const auto position = std::int64_t(m_position);
    return m_target && m_target->seekable()->seek(position, SeekOrigin::Start) == position;
}

tmsize_t TiffHandle::tiffStreamRead(thandle_t self, void* bytes, tmsize_t count) {
    TiffHandle& handle = handleOf(self);
    std::size_t delivered = 0;
    try {
        delivered = handle.seekTarget()
                        ? handle.m_target->readBack(std::size_t(count), bytes)
                        : handle.m_file.readSome(handle.m_position, std::size_t(count), bytes);
    } catch (PICTORException* exception) {
        const OwnedPictorException owned(exception);
    } catch (...) { // a caller's stream may throw anything, and libtiff would not clean up
    }
    handle.m_position += delivered;
    return tmsize_t(delivered);
}

tmsize_t TiffHandle::tiffStreamWrite(thandle_t self, void* bytes, tmsize_t count) {
    TiffHandle& handle = handleOf(self);
    if (!handle.seekTarget() || !handle.m_target->tryWrite(std::size_t(count), bytes)) return -1;
    handle.m_position += std::uint64_t(count);
    return count;
}

toff_t TiffHandle::tiffStreamSeek(thandle_t self, toff_t offset, int whence) {
    TiffHandle& handle = handleOf(self);
    if (whence == SEEK_CUR) offset += handle.m_position;
    if (whence == SEEK_END) offset += tiffStreamSize(self);
    return handle.m_position = offset;
}

toff_t TiffHandle::tiffStreamSize(thandle_t self) {
    const TiffHandle& handle = handleOf(self);
    return handle.m_target ? toff_t(handle.m_target->seekable()->seek(0, SeekOrigin::End))
                           : handle.m_file.size();
}

} // namespace Pictor
