// The last filter before a DIB section. It turns the rows of any color model into pixel words whose alpha is
// 0 or 255, or into bits.
#pragma once

#include "Pictor/Pixels/ImageFilter.h"

class DisplayPipe final : public Pictor::ImageFilter {
public:
    // `mode` is the kind of the image's model: Bitonal delivers bits. The flag is cleared here, and set by
    // the first pixel whose alpha is 0; without one, every pixel is opaque. Throws ImageFilterException* if
    // the rows have no colors.
    DisplayPipe(Pictor::RowProviderPtr input, Pictor::ModelKind mode, bool* sawTransparent);

    void nextRow(Pictor::DataBuffer& row) override;
    int rowsLeft() const override { return input().rowsLeft(); }

private:
    bool* m_sawTransparent = nullptr; // also null for rows without an alpha
};
