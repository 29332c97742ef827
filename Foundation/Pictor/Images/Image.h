// An image as callers hold it. It is decoded from a file, made of one colour, filled from a row provider or
// laid over a buffer of the caller; a copy shares its pixels until either is written. All of it needs a live
// session.
#pragma once

#include "Pictor/Images/ImageRep.h"

#include <cstdint>
#include <memory>

namespace Pictor {

class FileReadDescriptor;
class ImageContext;
enum class PagingMode : int;

class Image {
public:
    // Not constructed: it has no size, and pixels cannot be pasted into it.
    Image();

    // The next four throw ImageConstructionException* for a size, tiling or buffer that will not do, and
    // SystemException* when the paging files are full.

    // The descriptor's frame, turned upright. A large file that can deliver tiles or regions is read as its
    // pixels are needed, so it must not be changed meanwhile (see PICTORSession::refreshSharedImages). The
    // descriptor is not needed afterwards. An image so thin that its tiles would waste far more memory than
    // its pixels need is refused with InvalidSize. Passes on what the codec throws.
    explicit Image(const FileReadDescriptor& file, TilingPolicy tilingPolicy = TilingPolicy::Choose);
    // The same with a paging mode of its own in place of the session's.
    Image(const FileReadDescriptor& file, TilingPolicy tilingPolicy, PagingMode pagingMode);
    // Every pixel is `clearColor`, which has the model's `dataType`. Takes no memory for pixels yet.
    Image(const Size2i& size, const DataModel& model, const ImagePixel& clearColor,
          TilingPolicy tilingPolicy = TilingPolicy::Choose);
    // Pulls all rows now; the image has their size and model.
    explicit Image(RowProviderPtr rows, TilingPolicy tilingPolicy = TilingPolicy::Choose);
    // Works on the caller's buffer, which must outlive the image. `rowStride` is in bytes, and a whole
    // number of pixels.
    Image(void* buffer, std::int64_t bufferBytes, int rowStride, const Size2i& size, const DataModel& model);

    // Shares the tiles until either image is written. The pixels of a caller's buffer are copied into tiles.
    Image(const Image& other);
    Image& operator=(const Image&) = delete;
    ~Image();

    // A reduced level of another image; the same as the constructor from rows.
    static std::unique_ptr<Image> createForLod(RowProviderPtr rows, TilingPolicy tilingPolicy);

    // Size, model, reading and the rest. Never null; it belongs to the image. Several threads may read a
    // tiled image while one writes it, each with providers and contexts of its own.
    ImageRep* rep() const;
    // Opens a region for pixel access; `size` and `origin` are in pixels. Keeps up to `cacheTiles` tiles in
    // memory. Throws ImageException* if the region leaves the image; returns null for an image not
    // constructed.
    std::unique_ptr<ImageContext> createContext(ContextAccess access, const Size2i& size,
                                                const Size2i& origin, unsigned cacheTiles) const;
    // Converts the rows to the image's model and puts their top-left pixel at `position`; what lies outside
    // is dropped. Red comes out as blue, and blue as red, if the rows have blue first and the image has red
    // first. With `transparent`, pixels that the rows' model marks as transparent leave the image as it is.
    // Throws ImageException* when there is no conversion. On an image never constructed it throws too, and
    // leaves the provider with the caller.
    void paste(RowProviderPtr&& rows, const Size2i& position, bool transparent);
    // Pastes into an image over a bottom-up bitmap: `position` counts from the top of the picture, which is
    // the last row of the buffer. Does nothing for any other image, or for rows that are null or not valid.
    void drawFrom(RowProviderPtr rows, const Size2i& position, bool transparent);

private:
    explicit Image(std::unique_ptr<ImageImp>);
    std::unique_ptr<ImageImp> m_rep;
};

} // namespace Pictor
