// Delivers an image in a richer data model, for a codec that cannot store its own: a bitonal image as gray,
// say. Pairs of models that are no promotion pass unchanged, in the input's own model.
#pragma once

#include "Pictor/Pixels/ImageFilter.h"

namespace PictorFilters {

class PromoteDataModel : public Pictor::ImageFilter {
public:
    PromoteDataModel(Pictor::RowProviderPtr source, const Pictor::DataModel& target);
    void nextRow(Pictor::DataBuffer& row) override { input().nextRow(row); }
    int rowsLeft() const override { return input().rowsLeft(); }
};

} // namespace PictorFilters
