// An open libtiff handle on a BoundedReader or a WriteTarget. It knows the GeoTIFF tags, never maps a file,
// and prints nothing. One thread uses a handle at a time; different handles need no lock.
#pragma once

#include "Pictor/Codecs/Streams/BoundedReader.h"

#include <functional>
#include <span>
#include <tiffio.h>

namespace Pictor {

class WriteTarget;

// The tags of GeoTIFF. The first three are arrays of doubles.
namespace GeoTiffTag {
enum : std::uint32_t {
    PixelScale = 33550,     // x, y, z
    TiePoints = 33922,      // column, row, k, x, y, z of each
    Transformation = 34264, // a 4 x 4 matrix, row by row
    KeyDirectory = 34735,
    DoubleParameters = 34736,
    TextParameters = 34737,
};
}

// Registers the GeoTIFF tags, for the whole process.
void initializeLibtiff();

class TiffHandle {
public:
    // Stands on the directory at that offset of the file, or on the first one. Returns null when there is no
    // such directory, and for anything but a classic TIFF: BigTIFF is not read.
    static std::unique_ptr<TiffHandle> openForReading(BoundedReader file, std::uint64_t directoryOffset = 0);
    // Visits each directory once, for its tags only. Returns false when the file cannot be opened.
    static bool forEachDirectory(BoundedReader file, const std::function<void(TIFF*)>& visit);

    // These begin a directory: the first of an empty target, or one behind those that it has. Only
    // TIFFWriteDirectory makes it a part of the file. The target must be seekable and outlive the handle.
    // They return null on failure.
    static std::unique_ptr<TiffHandle> create(WriteTarget& target);
    static std::unique_ptr<TiffHandle> append(WriteTarget& target);

    TiffHandle(const TiffHandle&) = delete;
    TiffHandle& operator=(const TiffHandle&) = delete;
    ~TiffHandle();

    TIFF* get() const { return m_tiff; }
    // Not open for a handle that writes.
    const BoundedReader& file() const { return m_file; }

private:
    TiffHandle(BoundedReader file, WriteTarget* target) : m_file(std::move(file)), m_target(target) {}
    static std::unique_ptr<TiffHandle> open(BoundedReader file, WriteTarget* target, const char* mode);

    static tmsize_t tiffStreamRead(thandle_t self, void* bytes, tmsize_t count);
    static tmsize_t tiffStreamWrite(thandle_t self, void* bytes, tmsize_t count);
    static toff_t tiffStreamSeek(thandle_t self, toff_t offset, int whence);
    static toff_t tiffStreamSize(thandle_t self);
    bool seekTarget() const;

    const BoundedReader m_file;
    WriteTarget* m_target;
    std::uint64_t m_position = 0;
    TIFF* m_tiff = nullptr;
};

// --- Tags of the current directory. `Value` must be the type in which libtiff hands the tag out: a rational
// is a float, a text a const char*.

template <class Value> std::optional<Value> findTag(TIFF* tiff, std::uint32_t tag) {
    Value value{};
    return TIFFGetField(tiff, tag, &value) == 1 ? std::optional(value) : std::nullopt;
}

// For a tag that is absent returns the default of the format, or 0 when it has none.
template <class Value> Value tagValue(TIFF* tiff, std::uint32_t tag) {
    Value value{};
    TIFFGetFieldDefaulted(tiff, tag, &value);
    return value;
}

// For a tag with a 16-bit count. The values stay libtiff's, until the directory changes.
template <class Value> std::optional<std::span<const Value>> findArrayTag(TIFF* tiff, std::uint32_t tag) {
    std::uint16_t count = 0;
    const Value* values = nullptr;
    if (TIFFGetField(tiff, tag, &count, &values) != 1) return {};
    return std::span(values, values ? count : 0);
}

// Empty when the tag is absent.
inline std::string_view tagText(TIFF* tiff, std::uint32_t tag) {
    const char* const text = findTag<const char*>(tiff, tag).value_or(nullptr);
    return text ? text : "";
}

} // namespace Pictor
