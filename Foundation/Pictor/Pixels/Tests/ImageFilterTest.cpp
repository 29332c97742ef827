/*
 * Exercises the base class of filters through a minimal subclass that hands on the rows of its
 * input. Inputs are connected first, directly or with a conversion to a required model, and init
 * then fixes size and model before rows are read. The tests follow who owns an input at each stage
 * and which failure code a wrong order of calls produces.
 */
#include "Pictor/Pixels/ImageFilter.h"

#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/Tests/RowsInMemory.h"
#include "Pictor/Session/Exceptions.h"

namespace Pictor {
namespace {

// The using declarations make the members callable from the tests; rows pass through unchanged, so
// what is read shows the work of the base class.
class Filter : public ImageFilter {
public:
    using ImageFilter::addInput;
    using ImageFilter::connectInput;
    using ImageFilter::init;
    using ImageFilter::input;
    void nextRow(DataBuffer& row) override { input().nextRow(row); }
    int rowsLeft() const override { return input().rowsLeft(); }
};

class ImageFilterTest : public SessionTest {
protected:
    static RowProviderPtr grayRows(int* deleted = nullptr) {
        auto rows = std::make_unique<RowsInMemory>(RgbGrayModel(), 2, Rows{{10, 200}});
        rows->deleted = deleted;
        return rows;
    }
};

TEST_F(ImageFilterTest, ConvertsAnInputToTheRequiredModel) {
    Filter filter;
    RowProviderPtr input = grayRows();
    ASSERT_TRUE(filter.addInput(input, BitonalModel()));
    filter.init({2, 1});
    EXPECT_TRUE(filter.isValid());
    EXPECT_EQ(filter.dataModel()->kind(), ModelKind::Bitonal);
    EXPECT_EQ(filter.rowBytes(), 8U);
    // Level 10 becomes a 0 bit and level 200 a 1 bit, which gives 01 in the top bits, or 0x40. The
    // row still occupies eight bytes.
    EXPECT_THAT(readRows(filter), testing::ElementsAre(Bytes{0x40}));
}

TEST_F(ImageFilterTest, LeavesAnInputWithoutConversionToItsCaller) {
    Filter filter;
    RowProviderPtr input = grayRows();
    EXPECT_FALSE(filter.addInput(input, RgbModel5b(1, ChannelOrder::RedFirst, PackedLayout::Rgb555)));
    EXPECT_FALSE(filter.addInput(input, DataModel(SampleFormat::Unsigned, PixelSize::Bits8, 8)));
    // A refused input must not be moved from: the caller still holds it, with its row unread.
    ASSERT_TRUE(input);
    EXPECT_EQ(input->rowsLeft(), 1);
}

TEST_F(ImageFilterTest, OwnsItsInputs) {
    int deleted = 0;
    {
        Filter filter;
        for (int i = 0; i < 6; ++i) filter.connectInput(grayRows(&deleted));
        EXPECT_EQ(deleted, 0);
    }
    // The count rises in the destructor of the rows, so six means that leaving the scope destroyed
    // every input exactly once.
    EXPECT_EQ(deleted, 6);
}

TEST_F(ImageFilterTest, TellsMisuseByItsCode) {
    Filter filter;
    EXPECT_EQ(failureThrownBy<ImageFilterException>([&] { filter.rowBytes(); }),
              FilterFailure::NotInitialised);
    EXPECT_EQ(failureThrownBy<ImageFilterException>([&] { filter.init({1, 1}); }), FilterFailure::NoInput);
    filter.connectInput(grayRows());
    filter.connectInput(grayRows());
    EXPECT_EQ(failureThrownBy<ImageFilterException>([&] { filter.init({1, 1}); }),
              FilterFailure::TooManyInputs);
    // With two inputs the model cannot be taken from a single one and has to be named. The refused
    // calls before have not initialised the filter, so this one succeeds.
    filter.init({1, 1}, RgbModel());
    EXPECT_EQ(failureThrownBy<ImageFilterException>([&] { filter.init({1, 1}); }),
              FilterFailure::AlreadyInitialised);
}

TEST_F(ImageFilterTest, PassesSpansOnOnlyForTheSameSize) {
    class Spans : public RowsInMemory {
    public:
        using RowsInMemory::RowsInMemory;
        bool queryFlag() const override { return true; }
        bool columnRange(int& first, int& count) override {
            first = 1;
            count = 1;
            return true;
        }
    };
    // The input is 2 wide. At width 3 its columns no longer describe the output, so the flag is
    // dropped and the range becomes the whole row, 0 and 3.
    for (const int width : {2, 3}) {
        Filter filter;
        filter.connectInput(std::make_unique<Spans>(RgbGrayModel(), 2, Rows{{1, 2}}));
        filter.init({width, 1});
        int first = -1, count = -1;
        EXPECT_EQ(filter.queryFlag(), width == 2);
        EXPECT_TRUE(filter.columnRange(first, count));
        EXPECT_EQ(first, width == 2 ? 1 : 0);
        EXPECT_EQ(count, width == 2 ? 1 : 3);
    }
}

} // namespace
} // namespace Pictor
