/*
 * Wraps an image implementation, tiled, static or null, in an object that callers can hold and
 * copy. Each public constructor first builds a complete implementation and then passes it to the
 * private constructor, which registers it with the session; the destructor takes it off again.
 * After that, calls go through to the implementation, with a check in front where it has to be of
 * a certain kind or state.
 */
#include "Pictor/Images/Image.h"

#include "Pictor/Images/ImageContext.h"
#include "Pictor/Images/StaticImage.h"
#include "Pictor/Images/TiledImage.h"
#include "Pictor/Session/Exceptions.h"

namespace Pictor {

namespace {

// `construct` is a construct operation of the tiled image with its arguments.
template <class... Parameters, class... Arguments>
std::unique_ptr<ImageImp> tiled(void (TiledImage::*construct)(Parameters...), Arguments&&... arguments) {
    // Owned before the construct operation runs, so a throw from it frees the half-made image,
    // which the session has not yet been told of.
    std::unique_ptr<TiledImage> image(new TiledImage);
    (image.get()->*construct)(std::forward<Arguments>(arguments)...);
    return image;
}

// The kind of the source decides: a tiled image shares its tiles, a static one is read row by row
// into new tiles, and an unknown kind throws.
std::unique_ptr<ImageImp> copyOf(ImageRep* other) {
    if (dynamic_cast<const TiledImage*>(other)) return tiled(&TiledImage::constructCopy, *other);
    if (dynamic_cast<const StaticImage*>(other))
        return tiled(&TiledImage::constructFromProvider, other->read(other->size(), {0, 0}),
                     Orientation::TopLeft, TilingPolicy::Choose);
    if (dynamic_cast<const NullImageImp*>(other)) return std::unique_ptr<ImageImp>(new NullImageImp);
    throw new ImageConstructionException("Image::Image", ConstructionFailure::CannotCopy);
}

} // namespace

Image::Image(std::unique_ptr<ImageImp> rep) : m_rep(std::move(rep)) {
    PICTORSession::instance().addImage(*m_rep);
}

Image::Image() : Image(std::unique_ptr<ImageImp>(new NullImageImp)) {}

Image::Image(const FileReadDescriptor& file, TilingPolicy tilingPolicy)
    : Image(file, tilingPolicy, PICTORSession::instance().pagingMode()) {}

Image::Image(const FileReadDescriptor& file, TilingPolicy tilingPolicy, PagingMode pagingMode)
    : Image(tiled(&TiledImage::constructFromDescriptor, file, tilingPolicy, pagingMode)) {}

Image::Image(const Size2i& size, const DataModel& model, const ImagePixel& clearColor,
             TilingPolicy tilingPolicy)
    : Image(tiled(&TiledImage::constructBlank, size, model, clearColor, tilingPolicy)) {}

Image::Image(RowProviderPtr rows, TilingPolicy tilingPolicy)
    : Image(tiled(&TiledImage::constructFromProvider, std::move(rows), Orientation::TopLeft, tilingPolicy)) {}

Image::Image(void* buffer, std::int64_t bufferBytes, int rowStride, const Size2i& size,
             const DataModel& model)
    : Image(std::unique_ptr<ImageImp>(new StaticImage(buffer, bufferBytes, rowStride, size, model))) {}

Image::Image(const Image& other) : Image(copyOf(other.rep())) {}

Image::~Image() {
    // An image may outlive the session, and then there is nothing to sign off from. The
    // implementation still exists here, as members are destroyed after this body.
    if (PICTORSession* const session = PICTORSession::live()) session->removeImage(*m_rep);
}

std::unique_ptr<Image> Image::createForLod(RowProviderPtr rows, TilingPolicy tilingPolicy) {
    return std::make_unique<Image>(std::move(rows), tilingPolicy);
}

ImageRep* Image::rep() const { return m_rep.get(); }

std::unique_ptr<ImageContext> Image::createContext(ContextAccess access, const Size2i& size,
                                                   const Size2i& origin, unsigned cacheTiles) const {
    return m_rep->createContext(access, size, origin, cacheTiles);
}

void Image::paste(RowProviderPtr&& rows, const Size2i& position, bool transparent) {
    // Tested before the move, so that after a throw the caller still has its provider.
    if (!m_rep->isConstructed())
        throw new ImageException("Attempted access of a non-constructed image", ImageFailure::NotConstructed);
    m_rep->paste(std::move(rows), position, transparent);
}

void Image::drawFrom(RowProviderPtr rows, const Size2i& position, bool transparent) {
    auto* const bitmap = dynamic_cast<StaticImage*>(m_rep.get());
    // `rows` came by value, so the provider is used up even when nothing is pasted.
    if (bitmap && rows && rows->isValid()) bitmap->pasteBottomUp(std::move(rows), position, transparent);
}

} // namespace Pictor
