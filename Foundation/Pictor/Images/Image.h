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

class Image {
public:
    // Nothing yet: answers are empty, pixels cannot be pasted.
    Image();
    explicit Image(const FileReadDescriptor&, TilingPolicy tilingPolicy = TilingPolicy::Choose);
    // The colour has the model's data type.
    Image(const Size2i&, const DataModel&, const ImagePixel& clearColor,
          TilingPolicy tilingPolicy = TilingPolicy::Choose);
    explicit Image(RowProviderPtr, TilingPolicy tilingPolicy = TilingPolicy::Choose);
    // The buffer stays the caller's and must outlive the image.
    Image(void* buffer, std::int64_t bufferBytes, int rowStride, const Size2i&, const DataModel&);
    Image(const Image&);
    Image& operator=(const Image&) = delete;
    ~Image();

    static std::unique_ptr<Image> createForLod(RowProviderPtr, TilingPolicy tilingPolicy);

    ImageRep* rep() const;
    std::unique_ptr<ImageContext> createContext(ContextAccess access, const Size2i& size,
                                                const Size2i& origin, unsigned cacheTiles) const;
    // On an image never constructed it throws and leaves the provider with the caller.
    void paste(RowProviderPtr&&, const Size2i& position, bool transparent);
    // Pastes into an image over a bottom-up bitmap: `position` counts from the top of the picture, which is the
    // last row of the buffer. Does nothing for any other image, or for rows that are null or not valid.
    void drawFrom(RowProviderPtr rows, const Size2i& position, bool transparent);

private:
    explicit Image(std::unique_ptr<ImageImp>);
    std::unique_ptr<ImageImp> m_rep;
};

} // namespace Pictor
