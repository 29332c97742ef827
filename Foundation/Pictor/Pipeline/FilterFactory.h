// Chooses the filters that scale or shear the rows of a data model. Each function owns its input from the
// call on, also when it returns null or throws; ask `canScale` or `canShear` first to keep an input that it
// would refuse.
//
//     RowProviderPtr half = createScaleFilter(image.rep()->read({800, 600}, {0, 0}), {400, 300},
//                                             ResampleKernel::Mitchell);
#pragma once

#include "Pictor/Pipeline/Resampler.h"
#include "Pictor/Pipeline/XShear.h"
#include "Pictor/Pixels/ImageFilter.h"

#include <optional>

namespace Pictor {

struct ScaleOptions {
    // Trades quality for speed: small changes, and the coarse steps of large ones, pick the nearest pixels.
    bool useIntermediateScale = false;
    // Gray with transparent levels becomes RGBA, so that its opacity is resampled too.
    bool keepAlpha = false;
    // The value of missing samples, for plain float data only. Without one, float samples of 0 count as
    // missing.
    const float* noDataValue = nullptr;
};

// Whether pixels of the model can be resampled with a kernel. Picking the nearest ones works for all.
bool canScale(const DataModel& model);
bool canShear(const DataModel& model);

// Returns the rows at the target size, or the input if it has that size. With a kernel, palette rows become
// RGBA, and bitonal rows become gray whichever kernel is named; an input below 4 pixels wide or high always
// gets the nearest pixels. Returns null for a target below 1 x 1, a kernel beyond Mitchell, a model that
// `canScale` refuses, and a no-data value for anything but plain float data.
RowProviderPtr createScaleFilter(RowProviderPtr input, const Size2i& target, ResampleKernel kernel,
                                 const ScaleOptions& options = {});

// The same with the nearest pixels.
RowProviderPtr scaleToSize(RowProviderPtr input, const Size2i& target);

// Returns an `XShear`, or null for a model that `canShear` refuses. Palette and 5-bit rows become RGBA,
// bitonal rows gray; with `keepAlpha`, gray with transparent levels becomes RGBA. `rounded` moves rows by
// whole pixels, except those of half-float gray and of wide RGB. `keepDataModel` does not change the choice.
std::unique_ptr<ImageFilter> createShearFilter(RowProviderPtr input, double shear,
                                               const ImagePixel& background, bool rounded = false,
                                               bool keepAlpha = false, bool keepDataModel = false);

// What `createShearFilter` chooses.
std::optional<ShearMethod> shearMethodFor(const DataModel& model, bool rounded, bool keepAlpha);

// Returns a `YShear` over the input converted to 8-bit RGBA or gray. Throws ImageFilterException* for plain
// data.
std::unique_ptr<ImageFilter> createYShearFilter(RowProviderPtr input, double shear,
                                                const ImagePixel& background, bool rounded = false,
                                                bool keepAlpha = false);

} // namespace Pictor
