/*
 * Looks up in a table whether the input's model may become the target's, and if so puts a
 * conversion between the two before the input is connected; rows then come straight from that
 * input.
 */
#include "Pictor/Codecs/Framework/PromoteDataModel.h"

using namespace Pictor;

namespace PictorFilters {

namespace {

bool isPromotion(ModelKind from, ModelKind to) {
    constexpr auto kinds = [](auto... kind) { return ((1u << unsigned(kind)) | ...); };
    using enum ModelKind;
    // Indexed by the source kind, so the rows must keep the order of ModelKind. Each holds a bit
    // per allowed target: Gray has those of Rgb and Palette, so Gray to Rgb passes and Gray to
    // Bitonal does not.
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
    // The bounds come first, since a kind after Gray32i has no row here.
    return from <= Gray32i && to <= Gray32i && (targets[std::size_t(from)] >> unsigned(to) & 1);
}

} // namespace

PromoteDataModel::PromoteDataModel(RowProviderPtr source, const DataModel& target) {
    // Taken now, because `source` is moved from before `init` needs it.
    const Size2i size = source->size();
    if (isPromotion(source->dataModel()->kind(), target.kind())) insertConversion(source, target);
    connectInput(std::move(source));
    init(size);
}

} // namespace PictorFilters
