/*
 * Puts a row source behind a filter that converts it to a target model, but only if the pair of
 * kinds is listed as a promotion. Otherwise the source is connected unchanged, so a caller cannot
 * assume that the rows have the target's kind.
 */
#include "Pictor/Codecs/PromoteDataModel.h"

using namespace Pictor;

namespace PictorFilters {

namespace {

bool isPromotion(std::uint32_t from, std::uint32_t to) {
    constexpr auto kinds = [](auto... kind) { return ((1u << kind) | ...); };
    using namespace ModelKind;
    // One row per source kind, one bit per target kind. The row is picked by number, so the order
    // must match the ModelKind values. Bitonal, for example, may become Rgb, Palette or Gray.
    static constexpr std::uint32_t targets[] = {
        0,                                                   // Plain
        kinds(Rgb),                                          // Rgb
        kinds(Rgb),                                          // Palette
        kinds(Rgb, Palette),                                 // Gray
        kinds(Rgb, Palette, Gray),                           // Bitonal
        kinds(Rgb),                                          // Rgb5
        kinds(Rgb),                                          // Rgb10
        kinds(Rgb),                                          // Rgb16i
        kinds(Rgb),                                          // Rgb16f
        kinds(Rgb),                                          // Rgb32f
        kinds(Rgb, Gray, Rgb16i, Gray16f, Gray32f, Gray32i), // Gray16i
        kinds(Rgb, Gray, Rgb16f),                            // Gray16f
        kinds(Rgb, Gray, Rgb32f),                            // Gray32f
        kinds(Rgb, Gray),                                    // Gray32i
    };
    // Kinds beyond the table or the 32 bits of a mask are no promotion.
    return from < std::size(targets) && to < 32 && (targets[from] >> to & 1);
}

} // namespace

PromoteDataModel::PromoteDataModel(RowProviderPtr source, const DataModel& target) {
    // Read before the source is moved away below.
    const Size2i size = source->size();
    if (isPromotion(source->dataModel()->kind(), target.kind())) insertConversion(source, target);
    connectInput(std::move(source));
    init(size);
}

} // namespace PictorFilters
