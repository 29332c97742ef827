/*
 * Decides which filter turns the rows of one colour model into another's, and builds it. A
 * constant table lists pairs of model kinds together with the side that offers the conversion; the
 * four ColorModel methods look a pair up from the source's or the target's side. The canConvert
 * methods only answer yes or no, while the createConversion methods wrap the input in the filter
 * and hand the input back unchanged when the table has nothing to add. Ask before creating, since
 * the returned provider does not tell a missing conversion from one that needs no work.
 */
#include "Pictor/Pixels/Conversions.h"

#include "Pictor/Pixels/ColorModels.h"

namespace Pictor {

namespace {

using enum ModelKind;

// Which of the two models offers a conversion. The source is asked first; what it makes `unasked` it does not
// admit to.
enum class Offer { BySource, BySourceUnasked, ByTarget };

struct Entry {
    ModelKind from;
    ModelKind to;
    Offer offer;
    Conversion* create; // null: the input will do
};

// A pair can stand here once for each side, with different functions: Gray to Rgb is convertGrayTo
// when the source is asked and convertToRgb when the target is. A new entry therefore serves one
// direction of asking only.
constexpr Entry conversions[] = {
    {Rgb, Rgb, Offer::BySource, swabRgb32},
    {Rgb, Gray, Offer::BySource, rgbToGray},
    {Rgb, Rgb16f, Offer::BySource, rgb8ToRgb16f},
    {Rgb, Rgb32f, Offer::BySource, rgb8ToRgb32f},
    {Rgb, Rgb, Offer::ByTarget, swabRgb32},
    {Palette, Rgb, Offer::ByTarget, convertToRgb},
    {Gray, Rgb, Offer::ByTarget, convertToRgb},
    {Bitonal, Rgb, Offer::ByTarget, convertBitonalTo},

    {Palette, Gray, Offer::BySource, convertPaletteTo},
    {Palette, Rgb, Offer::BySourceUnasked, convertPaletteTo},
    {Gray, Palette, Offer::ByTarget, convertToPalette},
    {Bitonal, Palette, Offer::ByTarget, convertBitonalTo},

    {Gray, Rgb, Offer::BySource, convertGrayTo},
    {Gray, Palette, Offer::BySource, convertGrayTo},
    {Gray, Bitonal, Offer::BySource, convertGrayTo},
    {Rgb, Gray, Offer::ByTarget, rgbToGray},
    {Palette, Gray, Offer::ByTarget, convertPaletteTo},
    {Bitonal, Gray, Offer::ByTarget, convertBitonalTo},

    {Bitonal, Rgb, Offer::BySource, convertBitonalTo},
    {Bitonal, Palette, Offer::BySource, convertBitonalTo},
    {Bitonal, Gray, Offer::BySource, convertBitonalTo},
    {Gray, Bitonal, Offer::ByTarget, convertGrayTo},

    {Rgb5, Rgb, Offer::BySource, rgb5bToRgb8},
    {Rgb5, Gray, Offer::BySource, rgb5bToGray},
    {Rgb5, Rgb5, Offer::BySource, swabRgb5b},
    {Rgb5, Rgb16f, Offer::BySource, rgb5bToRgb16f},
    {Rgb5, Rgb32f, Offer::BySource, rgb5bToRgb32f},
    {Bitonal, Rgb5, Offer::ByTarget, convertToRgb5b},
    {Rgb5, Rgb5, Offer::ByTarget, nullptr},

    {Rgb10, Rgb, Offer::BySource, rgb10ToRgb8},
    {Rgb10, Gray, Offer::BySource, rgb10ToGray},
    {Rgb10, Rgb10, Offer::BySource, swabRgb10},
    {Rgb10, Rgb16f, Offer::BySource, rgb10ToRgb16f},
    {Rgb10, Rgb32f, Offer::BySource, rgb10ToRgb32f},
    {Gray, Rgb10, Offer::ByTarget, convertToRgb10},
    {Bitonal, Rgb10, Offer::ByTarget, convertToRgb10},
    {Rgb10, Rgb10, Offer::ByTarget, nullptr},

    {Rgb16i, Rgb, Offer::BySource, rgb16iToRgb8},
    {Rgb16i, Gray, Offer::BySource, rgb16iToGray},
    {Rgb16i, Rgb16i, Offer::BySource, swabRgb16x},
    {Gray, Rgb16i, Offer::ByTarget, convertToRgb16i},
    {Bitonal, Rgb16i, Offer::ByTarget, convertToRgb16i},
    {Rgb16i, Rgb16i, Offer::ByTarget, nullptr},

    {Rgb16f, Rgb, Offer::BySource, convertHdrToDisplay},
    {Rgb16f, Gray, Offer::BySource, rgb16fToGray},
    {Rgb16f, Rgb16f, Offer::BySource, swabRgb16x},
    {Rgb16f, Rgb32f, Offer::BySource, rgb16fToRgb32f},
    {Gray, Rgb16f, Offer::ByTarget, convertToRgb16f},
    {Bitonal, Rgb16f, Offer::ByTarget, convertToRgb16f},
    {Rgb16f, Rgb16f, Offer::ByTarget, nullptr},

    {Rgb32f, Rgb, Offer::BySource, convertHdrToDisplay},
    {Rgb32f, Gray, Offer::BySource, rgb32fToGray},
    {Rgb32f, Rgb16f, Offer::BySource, rgb32fToRgb16f},
    {Rgb32f, Rgb32f, Offer::BySource, nullptr},
    {Gray, Rgb32f, Offer::ByTarget, convertToRgb32f},
    {Bitonal, Rgb32f, Offer::ByTarget, convertToRgb32f},
    {Rgb32f, Rgb32f, Offer::ByTarget, nullptr},

    {Gray16i, Rgb, Offer::BySource, convertGray16iTo},
    {Gray16i, Gray, Offer::BySource, convertGray16iTo},
    {Gray16i, Rgb16i, Offer::BySource, convertGray16iTo},
    {Gray16i, Gray16f, Offer::BySource, convertGray16iTo},
    {Gray16i, Gray32f, Offer::BySource, convertGray16iTo},
    {Gray16i, Gray32i, Offer::BySource, convertGray16iTo},
    {Rgb16i, Gray16i, Offer::ByTarget, convertToGray16i},

    {Gray16f, Rgb, Offer::BySource, convertGray16fTo},
    {Gray16f, Gray, Offer::BySource, convertGray16fTo},
    {Gray16f, Rgb16f, Offer::BySource, convertGray16fTo},
    {Rgb16f, Gray16f, Offer::ByTarget, convertToGray16f},

    {Gray32f, Rgb, Offer::BySource, convertGray32fTo},
    {Gray32f, Gray, Offer::BySource, convertGray32fTo},
    {Gray32f, Rgb32f, Offer::BySource, convertGray32fTo},
    {Rgb32f, Gray32f, Offer::ByTarget, convertToGray32f},

    {Gray32i, Rgb, Offer::BySource, convertGray32iTo},
    {Gray32i, Gray, Offer::BySource, convertGray32iTo},
    {Rgb, Gray32i, Offer::ByTarget, convertToGray32i},
};

// Compares kinds only, not layout or channel order, and the first match wins. BySourceUnasked
// counts as the source's side, so Palette to Rgb is found here although isOffered then refuses it.
const Entry* find(const DataModel& from, const DataModel& to, bool bySource) {
    for (const Entry& entry : conversions)
        if (entry.from == from.kind() && entry.to == to.kind() &&
            (entry.offer != Offer::ByTarget) == bySource)
            return &entry;
    return nullptr;
}

// Packed pixels of another layout cannot be had without changing the channel order too.
bool isOffered(const Entry* entry, const DataModel& from, const DataModel& to) {
    // An entry with a null function passes this test: Rgb10 to Rgb10, asked of the target, is
    // offered and costs no filter.
    if (!entry || entry->offer == Offer::BySourceUnasked) return false;
    // Only swabRgb5b gets this extra condition. Rgb555 to Rgb565 with RedFirst on both sides is
    // refused; with RedFirst to BlueFirst it is offered, and so is any pair of equal layouts.
    return entry->create != swabRgb5b || from.layout() == to.layout() ||
           from.channelOrder() != to.channelOrder();
}

// Does not repeat the test of isOffered, so an unasked or refused entry still yields its filter.
// Without an entry, or with a null function, the input comes back as it was, and ownership passes
// through in both cases.
RowProviderPtr create(const Entry* entry, RowProviderPtr input, const DataModel& from, const DataModel& to) {
    return entry && entry->create ? entry->create(std::move(input), from, to) : std::move(input);
}

} // namespace

// A target that is not a DataModel has no kind to look up, so the cast gives null and the answer
// is no.
bool ColorModel::canConvertTo(const ColorModelInterface& target) const {
    const auto* model = dynamic_cast<const DataModel*>(&target);
    return model && isOffered(find(*this, *model, true), *this, *model);
}

// Works for Palette to Rgb too, where canConvertTo says no: a caller that knows of this conversion
// can have it without its being advertised.
RowProviderPtr ColorModel::createConversionTo(const ColorModelInterface& target, RowProviderPtr input) const {
    const auto* model = dynamic_cast<const DataModel*>(&target);
    return model ? create(find(*this, *model, true), std::move(input), *this, *model) : std::move(input);
}

// Here this model is the target, so it goes second into the lookup and the source goes first.
// Swapping them would find the conversion in the opposite direction.
bool ColorModel::canConvertFrom(const ColorModelInterface& source) const {
    const auto* model = dynamic_cast<const DataModel*>(&source);
    return model && isOffered(find(*model, *this, false), *model, *this);
}

RowProviderPtr ColorModel::createConversionFrom(const ColorModelInterface& source,
                                                RowProviderPtr input) const {
    const auto* model = dynamic_cast<const DataModel*>(&source);
    return model ? create(find(*model, *this, false), std::move(input), *model, *this) : std::move(input);
}

// Hands back the provider itself when it already delivers 8-bit RGB in an order other than
// BlueFirst; an order of None passes as well.
RowProviderPtr createRgbConversion(RowProviderPtr provider) {
    const RgbModel rgb;
    const ModelKind kind = provider->dataModel()->kind();
    if (kind == Rgb && provider->dataModel()->channelOrder() != ChannelOrder::BlueFirst) return provider;
    // The kind was read before this call, so the test concerns the original source. A failed
    // conversion gives null for the RGB kinds only; with other kinds the caller gets a provider
    // that may still not be RGB, and must check.
    if (!insertConversion(provider, rgb) && isRgbModelKind(kind)) return nullptr;
    return provider;
}

} // namespace Pictor
