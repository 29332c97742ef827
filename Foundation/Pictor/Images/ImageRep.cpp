/*
 * Keeps the table of contexts opened on an image and checks regions before a context is created
 * for them. Creating a context puts it into a slot whose number becomes its identifier, and
 * removal goes by that number. The table serves as its own lock, held while contexts are added,
 * removed or detached.
 */
#include "Pictor/Images/ImageRep.h"

#include "Pictor/Images/ImageContext.h"
#include "Pictor/Pixels/DisplayFilters.h"
#include "Pictor/Session/Exceptions.h"

namespace Pictor {

// The derived part is already destroyed here, so an override of leaveSession does not run from
// this call. Contexts that outlive the image are still cut off from it.
ImageImp::~ImageImp() { ImageImp::leaveSession(); }

void ImageImp::leaveSession() noexcept {
    // Contexts belong to their callers and may live on.
    const std::lock_guard lock(m_contexts);
    m_contexts.forEach([this](ImageContext& context) {
        context.detach();
        m_contexts.remove(&context);
    });
}

void ImageImp::checkRegion(const Size2i& size, const Size2i& origin, const char* failure) const {
    if (!regionInsideImage(this->size(), size, origin))
        throw new ImageException(failure, ImageFailure::RegionOutside);
}

std::unique_ptr<ImageContext> ImageImp::createContext(ContextAccess access, const Size2i& size,
                                                      const Size2i& origin, unsigned cacheTiles) {
    checkRegion(size, origin, "Image::createContext: Region Out Of Bounds");
    std::unique_ptr<ImageContext> context(new ImageContext(*this, size, origin, access, cacheTiles));
    const std::lock_guard lock(m_contexts);
    context->setContextIdentifier(unsigned(m_contexts.add(context.get())));
    return context;
}

void ImageImp::removeContext(unsigned contextIdentifier) {
    const std::lock_guard lock(m_contexts);
    m_contexts.removeAt(int(contextIdentifier));
}

} // namespace Pictor
