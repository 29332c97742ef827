/*
 * Runs rows held in memory through a filter made from a source model and a target model, then
 * checks the model and the bytes that come out. Each case is one row of three pixels. Two cases
 * change the bytes, and the other two expect them back as they went in.
 */
#include "Pictor/Codecs/Framework/PromoteDataModel.h"

#include "Pictor/Codecs/Tests/ImageFiles.h"
#include "Pictor/Pixels/ColorModels.h"

namespace Pictor {
namespace {

class PromoteDataModel : public CodecTest {};

TEST_F(PromoteDataModel, OnlyPromotionsConvert) {
    // Entry 0 is white and entry 1 is black, so the leading bits 1, 0, 1 of 0xA0 become gray 0,
    // 255, 0.
    const std::uint32_t whiteAndBlack[] = {0xFFFFFFFF, 0xFF000000};
    const struct {
        std::unique_ptr<DataModel> source, target;
        Bytes row;
        ModelKind kind;
        Bytes promoted;
    } cases[] = {
        {BitonalModel(2, whiteAndBlack).clone(),
         RgbGrayModel().clone(),
         {0xA0},
         ModelKind::Gray,
         {0, 255, 0}},
        {RgbGrayModel().clone(), BitonalModel().clone(), {0, 9, 255}, ModelKind::Gray, {0, 9, 255}},
        {RgbGrayModel().clone(),
         RgbModel(24).clone(),
         {0, 9, 255},
         ModelKind::Rgb,
         {0, 0, 0, 255, 9, 9, 9, 255, 255, 255, 255, 255}},
        {DataModel(SampleFormat::Unsigned, PixelSize::Bits8, 8).clone(),
         RgbModel(24).clone(),
         {1, 2, 3},
         ModelKind::Plain,
         {1, 2, 3}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(testing::Message() << int(test.source->kind()) << " to " << int(test.target->kind()));
        auto filter = std::make_unique<PictorFilters::PromoteDataModel>(
            std::make_unique<RowsInMemory>(*test.source, 3, Rows{test.row}), *test.target);
        EXPECT_TRUE(filter->isValid());
        EXPECT_EQ(filter->dataModel()->kind(), test.kind);
        // Comes last because the filter is moved away here.
        EXPECT_EQ(rowsOf(std::move(filter)), Rows{test.promoted});
    }
}

} // namespace
} // namespace Pictor
