// Row providers at the head of a chain: one color, and an image that exists only for the chain.
#pragma once

#include "Pictor/Pixels/ImageFilter.h"
#include "Pictor/Pixels/Orientation.h"

namespace Pictor {

class Image;
class PixelCopier;

class BlankSource final : public RowProviderInterface {
public:
    BlankSource(const Size2i& size, const ImagePixel& pixel, const DataModel& model);
    ~BlankSource() override;

    void nextRow(DataBuffer& row) override;
    int rowsLeft() const override { return m_rowsLeft; }
    Size2i size() const override { return m_size; }
    const DataModel* dataModel() const override { return m_model.get(); }

private:
    const Size2i m_size;
    const ImagePixel m_pixel;
    const std::unique_ptr<DataModel> m_model;
    const std::unique_ptr<PixelCopier> m_copier;
    int m_rowsLeft;
};

// Owns an image and delivers all of it.
class DeadmanImageRowProvider final : public RowProviderInterface {
public:
    // Without an image that can be read, the provider is not valid and has no rows and no model.
    explicit DeadmanImageRowProvider(std::unique_ptr<Image> image,
                                     Orientation orientation = Orientation::TopLeft);
    ~DeadmanImageRowProvider() override;

    void nextRow(DataBuffer& row) override;
    int rowsLeft() const override { return m_reader ? m_reader->rowsLeft() : 0; }
    Size2i size() const override { return m_reader ? m_reader->size() : Size2i(); }
    const DataModel* dataModel() const override { return m_reader ? m_reader->dataModel() : nullptr; }
    bool columnRange(int& first, int& count) override {
        return m_reader && m_reader->columnRange(first, count);
    }
    std::uint32_t rowBytes() const override { return m_reader ? m_reader->rowBytes() : 0; }
    bool isValid() const override { return m_reader && m_reader->isValid(); }

private:
    std::unique_ptr<Image> m_image;
    RowProviderPtr m_reader; // refers to the image, so it goes first
};

// The base of filters that store their whole input while they are constructed, and then only pass on the
// rows of a reader.
class BufferedFilter : public ImageFilter {
public:
    void nextRow(DataBuffer& row) final;
    int rowsLeft() const final { return input().rowsLeft(); }

protected:
    // Ends the construction.
    void deliver(RowProviderPtr reader);
    // `background` as the clear color of an image that stores `rows`.
    static ImagePixel clearColorFor(const RowProviderInterface& rows, const ImagePixel& background);
};

} // namespace Pictor
