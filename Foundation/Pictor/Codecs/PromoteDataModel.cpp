#include "Pictor/Codecs/PromoteDataModel.h"

#include "Pictor/Pixels/DataBuffer.h"

using namespace Pictor;

namespace PictorFilters {

namespace {

bool isPromotion(std::uint32_t from, std::uint32_t to) {
    constexpr auto kinds = [](auto... kind) { return ((1u << kind) | ...); };
    using namespace ModelKind;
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
    return from < std::size(targets) && to < 32 && (targets[from] >> to & 1);
}

} // namespace

PromoteDataModel::PromoteDataModel(RowProviderPtr source, const DataModel& target) {
    const std::uint32_t kind = source->dataModel()->kind();
    const Size2i size = source->size();
    const bool isPromoted = isPromotion(kind, target.kind()) && insertConversion(source, target);
    m_bitonalToGray = isPromoted && kind == ModelKind::Bitonal && target.kind() == ModelKind::Gray;
    connectInput(std::move(source));
    init(size);
}

void PromoteDataModel::nextRow(DataBuffer& row) {
    input().nextRow(row);
    // In the rows of files a set bit is black; the conversion to gray takes it for white.
    if (m_bitonalToGray)
        for (std::uint8_t *gray = row.as<std::uint8_t>(), *const end = gray + size().width; gray < end;
             ++gray)
            *gray = std::uint8_t(~*gray);
}

} // namespace PictorFilters
