#include "Pictor/Images/PasteSource.h"

#include "Pictor/Pixels/DisplayFilters.h"
#include "Pictor/Session/Exceptions.h"

namespace Pictor {

namespace {

RowProviderPtr converted(RowProviderPtr rows, const DataModel& imageModel, const char* failure) {
    const DataModel& model = *rows->dataModel();
    if (!imageModel.differs(model)) return rows;
    const auto* source = dynamic_cast<const ColorModelInterface*>(&model);
    const auto* target = dynamic_cast<const ColorModelInterface*>(&imageModel);
    if (source && target) {
        if (source->canConvertTo(*target)) return source->createConversionTo(*target, std::move(rows));
        if (target->canConvertFrom(*source)) return target->createConversionFrom(*source, std::move(rows));
    }
    throw new ImageException(failure, 1);
}

} // namespace

PasteSource::PasteSource(RowProviderPtr provider, const Size2i& target, const DataModel& imageModel,
                         const Size2i& imageSize, const char* failure)
    : rows(converted(std::move(provider), imageModel, failure)), position(target) {
    if (!rows || regionInsideImage(imageSize, rows->size(), position)) return;
    Rectangle2i region(position, rows->size());
    rows = std::make_unique<InputClipFilter>(Rectangle2i({0, 0}, imageSize), std::move(rows), region);
    if (!rows->isValid()) rows.reset();
    position = region.origin();
}

void PasteSource::makeTransparent() {
    if (!rows) return;
    const DataModel& model = *rows->dataModel();
    transparent = model.kind() == ModelKind::Bitonal || needsKeyColorMapping(model);
    key = ImagePixel(model.dataType());
    if (!transparent || model.kind() == ModelKind::Bitonal || model.kind() == ModelKind::Rgb) return;
    auto mapper = std::make_unique<KeyColorMapper>(std::move(rows));
    key = mapper->keyColor();
    rows = std::move(mapper);
}

} // namespace Pictor
