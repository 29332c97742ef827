// An image as callers hold it. It is decoded from a file, made of one colour, filled from a row provider or
// laid over a buffer of the caller; a copy shares its pixels until either is written. All of it needs a live
// session.
#pragma once

#include "Pictor/Pixels/RowProvider.h"

#include <cstdint>
#include <memory>

namespace Pictor {

class FileReadDescriptor;
class ImageContext;
class ImageImp;
class ImageRep;

// Square tiles of 64, 128, 256, 512 or 1024 pixels are policies 0 to 4.
inline constexpr unsigned chooseTiling = 5;

class Image {
public:
    // Nothing yet: answers are empty, pixels cannot be pasted.
    Image();
    explicit Image(const FileReadDescriptor&, unsigned tilingPolicy = chooseTiling);
    // The colour has the model's data type.
    Image(const Size2i&, const DataModel&, const ImagePixel& clearColor,
          unsigned tilingPolicy = chooseTiling);
    explicit Image(RowProviderPtr, unsigned tilingPolicy = chooseTiling);
    // The buffer stays the caller's and must outlive the image.
    Image(void* buffer, std::int64_t bufferBytes, int rowStride, const Size2i&, const DataModel&);
    Image(const Image&);
    Image& operator=(const Image&) = delete;
    ~Image();

    static std::unique_ptr<Image> createForLod(RowProviderPtr, unsigned tilingPolicy);

    ImageRep* rep() const;
    std::unique_ptr<ImageContext> createContext(unsigned access, const Size2i& size, const Size2i& origin,
                                                unsigned cacheTiles) const;
    // On an image never constructed it throws and leaves the provider with the caller.
    void paste(RowProviderPtr&&, const Size2i& position, bool transparent);

private:
    explicit Image(std::unique_ptr<ImageImp>);
    std::unique_ptr<ImageImp> m_rep;
};

} // namespace Pictor
