// An image over a pixel buffer that the caller keeps, for example the bits of a bitmap that is drawn into.
// And the image that was never constructed, which does nothing.
#pragma once

#include "Pictor/Images/ImageRep.h"

#include <cstdint>

namespace Pictor {

struct PasteSource;

class StaticImage : public ImageImp {
public:
    // The buffer must outlive the image. Throws ImageConstructionException* for one that the rows do not fit
    // into.
    StaticImage(void* buffer, std::int64_t bufferBytes, int rowStride, const Size2i&, const DataModel&);
    ~StaticImage() override;

    int rowStride() const { return m_rowStride; }
    std::byte* buffer() const { return m_buffer; }
    std::byte* row(int y) const { return m_buffer + std::ptrdiff_t(y) * m_rowStride; }

    Size2i size() const override { return m_size; }
    int tileGrid(int& rows, int& columns) const override { return rows = columns = 1; }
    Size2i tileSize() const override;
    const DataModel* dataModel() const override { return m_model.get(); }
    void setDataModel(const DataModel&) override;
    const ImagePixel& clearColor() const override { return m_clearColor; }
    void setClearColor(const ImagePixel&) override;
    bool isConstructed() const override { return true; }
    bool isStatic() const override { return true; }
    bool isSameImage(const ImageRep& other) const override;
    void* data() const override { return m_buffer; }

    RowProviderPtr read(const Size2i& size, const Size2i& origin,
                        Orientation orientation = Orientation::TopLeft) override;
    void clear() override;
    void paste(RowProviderPtr, const Size2i& position, bool transparent) override;
    // Takes the buffer as a bottom-up bitmap: the position counts from the top of the picture, which is the
    // last row of the buffer.
    void pasteBottomUp(RowProviderPtr, const Size2i& position, bool transparent);
    // 8-bit RGB only.
    void blend(RowProviderPtr, const Size2i& position, unsigned opacity, bool transparent) override;
    void pasteOriented(RowProviderPtr, const Size2i& position) override;
    // Without tiles there is nothing to tell a reactor: both throw.
    void addReactor(ImageReactorInterface*) override;
    void removeReactor(ImageReactorInterface*) override;

private:
    PasteSource pasteSource(RowProviderPtr, const Size2i& position, bool transparent, const char* failure);

    std::byte* const m_buffer;
    const Size2i m_size;
    const int m_rowStride;
    std::unique_ptr<DataModel> m_model;
    ImagePixel m_clearColor;
};

class NullImageImp : public ImageImp {
public:
    NullImageImp();
    ~NullImageImp() override;

    Size2i size() const override { return {}; }
    int tileGrid(int&, int&) const override { return 0; }
    Size2i tileSize() const override { return {}; }
    const DataModel* dataModel() const override { return m_model.get(); }
    void setDataModel(const DataModel&) override {}
    const ImagePixel& clearColor() const override { return m_clearColor; }
    void setClearColor(const ImagePixel&) override {}
    bool isConstructed() const override { return false; }
    bool isSameImage(const ImageRep& other) const override {
        return dynamic_cast<const NullImageImp*>(&other);
    }
    std::unique_ptr<ImageContext> createContext(ContextAccess, const Size2i&, const Size2i&,
                                                unsigned) override;
    RowProviderPtr read(const Size2i&, const Size2i&, Orientation) override { return {}; }
    void clear() override {}
    void paste(RowProviderPtr, const Size2i&, bool) override {}
    void blend(RowProviderPtr, const Size2i&, unsigned, bool) override {}
    void pasteOriented(RowProviderPtr, const Size2i&) override {}
    void addReactor(ImageReactorInterface*) override {}
    void removeReactor(ImageReactorInterface*) override {}

private:
    std::unique_ptr<DataModel> m_model;
    ImagePixel m_clearColor;
};

} // namespace Pictor
