// What an image can do, whatever holds its pixels: tiles (TiledImage), a caller's buffer (StaticImage) or
// nothing (NullImageImp). Callers hold an `Image`. Positions and origins are sizes used as (x, y).
#pragma once

#include "Pictor/Pixels/Orientation.h"
#include "Pictor/Pixels/RowProvider.h"
#include "Pictor/Session/Session.h"

#include <memory>

namespace Pictor {

class FileReadDescriptor;
class ImageContext;

// A context over a static image can always write.
enum class ContextAccess : unsigned { Read = 0, Write = 1 };

// Is notified of every tile that is written.
class ImageReactorInterface {
public:
    virtual ~ImageReactorInterface() = default;
    virtual void tileModified(int /*tileRow*/, int /*tileColumn*/) {}
};

class ImageRep {
public:
    virtual ~ImageRep() = default;

    virtual Size2i size() const = 0;
    virtual int tileGrid(int& rows, int& columns) const = 0;
    virtual Size2i tileSize() const = 0;
    virtual const DataModel* dataModel() const = 0;
    // Another model for the same pixels; its pixel size must be the same.
    virtual void setDataModel(const DataModel&) = 0;
    // The file that pixels may still be read from, or null.
    virtual FileReadDescriptor* sourceDescriptor() const { return nullptr; }
    // The value of pixels never written.
    virtual const ImagePixel& clearColor() const = 0;
    virtual void setClearColor(const ImagePixel&) = 0;
    // False also for a tiled image whose session has ended.
    virtual bool isConstructed() const = 0;
    // Whether pixels were written after construction.
    virtual bool isModified() const { return false; }
    virtual bool isStatic() const { return false; }
    virtual bool isSameImage(const ImageRep&) const = 0;
    // The pixels of a static image; null otherwise.
    virtual void* data() const { return nullptr; }

    // The context caches that many tiles, one at least.
    virtual std::unique_ptr<ImageContext> createContext(ContextAccess access, const Size2i& size,
                                                        const Size2i& origin, unsigned cacheTiles) = 0;
    virtual RowProviderPtr read(const Size2i& size, const Size2i& origin,
                                Orientation orientation = Orientation::TopLeft) = 0;
    virtual void clear() = 0;
    // Rows that lie outside the image are dropped.
    virtual void paste(RowProviderPtr, const Size2i& position, bool transparent) = 0;
    virtual void blend(RowProviderPtr, const Size2i& position, unsigned opacity, bool transparent) = 0;
    // The provider's rows become columns.
    virtual void pasteOriented(RowProviderPtr, const Size2i& position) = 0;

    virtual void addReactor(ImageReactorInterface*) = 0;
    virtual void removeReactor(ImageReactorInterface*) = 0;
    // Answers whether locking of single tiles is off now. Only an image that one thread uses can do without.
    virtual bool disableCellLocking(bool /*disable*/) { return false; }
};

// The base of the three representations: what the session and the contexts need of them.
class ImageImp : public ImageRep, public HeapOperators {
public:
    ~ImageImp() override;

    // The image's index in the session's list.
    unsigned identifier() const { return m_identifier; }
    void setIdentifier(unsigned identifier) { m_identifier = identifier; }

    std::unique_ptr<ImageContext> createContext(ContextAccess access, const Size2i& size,
                                                const Size2i& origin, unsigned cacheTiles) override;
    void removeContext(unsigned contextIdentifier);

    // Gives back what belongs to the session, which ends before the image.
    virtual void leaveSession() noexcept;

protected:
    void checkRegion(const Size2i& size, const Size2i& origin, const char* failure) const;

    SlotTable<ImageContext> m_contexts;

private:
    unsigned m_identifier = 0;
};

} // namespace Pictor
