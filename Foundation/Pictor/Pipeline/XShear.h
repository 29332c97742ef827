// Moves every row sideways by an amount proportional to its position: with the factor s, the pixel (x, y)
// lands in column x + s * y + c, where c keeps all columns from being negative. The output is wider by the
// shift of the extreme row; what the rows do not cover gets the background. `createShearFilter` chooses the
// class for a data model.
#pragma once

#include "Pictor/Pipeline/ShearInterface.h"
#include "Pictor/Pixels/DataBuffer.h"

namespace Pictor {

class PixelCopier;
class RowShearer;

// What a pixel of an X shear holds.
enum class ShearedPixel {
    Any, // the input's own, never blended
    // Converted to 8-bit gray (8-bit plain data stays) and to 8-bit RGBA. A row whose shift was rounded down
    // is not blended.
    Gray,
    Rgb,
    // Single numbers in the input's own model. Except for halves, a pixel that equals the background stays
    // it.
    Data16u,
    Data16s,
    Data32u,
    Data32s,
    Data32f,
    Half,
    // Converted to four channels of that type.
    Rgb16i,
    Rgb16f,
    Rgb32f,
};

struct ShearMethod {
    ShearedPixel pixel = ShearedPixel::Any;
    ShearKind kind = ShearKind::Rounded;
};

class XShear : public ImageFilter, public ShearInterface {
public:
    // `background` is a pixel of the chain's source or of the input. Throws ImageFilterException* if the
    // input or the background cannot be converted to `pixel`, and PICTORException* if the output is too
    // large.
    XShear(ShearedPixel pixel, ShearKind kind, RowProviderPtr input, double shear,
           const ImagePixel& background);
    ~XShear() override;

    void nextRow(DataBuffer& row) override;
    int rowsLeft() const override { return m_rowsLeft; }
    void skipRows(int count) override { m_rowsLeft -= count; }

private:
    void shearRow(DataBuffer& row);
    // Each pixel gives `fraction` of its value to its left neighbor.
    void blend(std::byte* target, double fraction) const;
    bool isBlended(double fraction) const;

    const ShearedPixel m_pixel;
    const ShearKind m_kind;
    const double m_shear;
    ImagePixel m_background;
    DataBuffer m_line;
    std::unique_ptr<PixelCopier> m_copier;
    std::unique_ptr<RowShearer> m_shearer; // of 8-bit samples
    int m_rowsLeft = 0;
};

// The size of an X shear's output. Saturates at the largest int.
Size2i shearedSize(const Size2i& size, double shear);

template <ShearedPixel pixel, ShearKind kind> class XShearOf final : public XShear {
public:
    XShearOf(RowProviderPtr input, double shear, const ImagePixel& background)
        : XShear(pixel, kind, std::move(input), shear, background) {}
};

using GrayXShearInterpolated = XShearOf<ShearedPixel::Gray, ShearKind::Interpolated>;
using GrayXShearRounded = XShearOf<ShearedPixel::Gray, ShearKind::Rounded>;
using RgbXShearInterpolated = XShearOf<ShearedPixel::Rgb, ShearKind::Interpolated>;
using RgbXShearRounded = XShearOf<ShearedPixel::Rgb, ShearKind::Rounded>;
using Data16uXShearInterpolated = XShearOf<ShearedPixel::Data16u, ShearKind::Interpolated>;
using Data16uXShearRounded = XShearOf<ShearedPixel::Data16u, ShearKind::Rounded>;
using Data16sXShearInterpolated = XShearOf<ShearedPixel::Data16s, ShearKind::Interpolated>;
using Data16sXShearRounded = XShearOf<ShearedPixel::Data16s, ShearKind::Rounded>;
using Data32uXShearInterpolated = XShearOf<ShearedPixel::Data32u, ShearKind::Interpolated>;
using Data32uXShearRounded = XShearOf<ShearedPixel::Data32u, ShearKind::Rounded>;
using Data32sXShearInterpolated = XShearOf<ShearedPixel::Data32s, ShearKind::Interpolated>;
using Data32sXShearRounded = XShearOf<ShearedPixel::Data32s, ShearKind::Rounded>;
using Data32fXShearInterpolated = XShearOf<ShearedPixel::Data32f, ShearKind::Interpolated>;
using Data32fXShearRounded = XShearOf<ShearedPixel::Data32f, ShearKind::Rounded>;
using HalfXShearInterpolated = XShearOf<ShearedPixel::Half, ShearKind::Interpolated>;
using Rgb16iXShearInterpolated = XShearOf<ShearedPixel::Rgb16i, ShearKind::Interpolated>;
using Rgb16fXShearInterpolated = XShearOf<ShearedPixel::Rgb16f, ShearKind::Interpolated>;
using Rgb32fXShearInterpolated = XShearOf<ShearedPixel::Rgb32f, ShearKind::Interpolated>;

} // namespace Pictor
