// A whole format of elevations, to show what a format has to write and to test the bases with.
//
// Big-endian: "HT", the width and the height in 2 bytes each, then rows of signed 16-bit heights.
#include "Pictor/Codecs/Framework/SimpleCodec.h"

#include "Pictor/Codecs/Framework/RowConversions.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"
#include "Pictor/Codecs/Streams/ByteCursor.h"
#include "Pictor/Codecs/Tests/ImageFiles.h"

namespace Pictor {
namespace {

constexpr std::int16_t noData = -9999;
// Two bytes of signature and two sizes of 2 bytes each.
constexpr std::uint64_t headerBytes = 6;

enum class HeightsCode { Columns = 1 };
using HeightsProperty = PropertyCode<HeightsCode>;
using HeightsIntProperty = CodedProperty<FormatCodecIntProperty, HeightsProperty>;

struct HeightsHeader : FrameDescription {
    // The signature is judged first, so that a foreign file is not reported as truncated. A width
    // or height of 0 passes here and is refused afterwards by `readHeader`.
    FileTest read(const BoundedReader& file) {
        ByteCursor cursor(file);
        if (cursor.text(2) != "HT") return FileOfOtherFormat;
        width = cursor.big<std::uint16_t>();
        height = cursor.big<std::uint16_t>();
        setModel(ModelKind::Gray16i);
        dataType = SampleFormat::Signed;
        fillValue.set(PixelType::Gray16i, noData);
        return cursor.hasFailed() ? FileTruncated : FileReadable;
    }
    void addProperties(FormatCodecPropertySetIterator& list) const {
        list.add(HeightsIntProperty(HeightsCode::Columns, {.name = 1}, width, width, width));
    }
};

class HeightsRegions : public RegionRowIterator {
public:
    HeightsRegions(const HeightsHeader& header, BoundedReader file)
        : RegionRowIterator(header), m_file(std::move(file)) {}

private:
    bool readRow(int y, std::uint8_t* pixels) override {
        // Rows are stored at the width of the frame, even when a region wants less of them. In a
        // frame 2 wide, row 2 and column 1 give sample 5, at byte 6 + 2 * 5 = 16. The casts come
        // before the product because 65535 * 65535 does not fit an int.
        const std::uint64_t sample =
            std::uint64_t(y) * std::uint64_t(m_frame.width) + std::uint64_t(firstColumn());
        // Asks for the row in one piece. When the file ends inside it, the whole row counts as
        // missing, even the samples that are there.
        if (!m_file.read(headerBytes + 2 * sample, std::size_t(rowBytes()), pixels)) return false;
        swapBytes(pixels, 2, std::size_t(width()));
        return true;
    }

    const BoundedReader m_file;
};

// The same as a compressed format would have to do it.
class HeightsInSequence : public SequentialRowIterator {
public:
    HeightsInSequence(const HeightsHeader& header, BoundedReader file)
        : SequentialRowIterator(header), m_input(std::move(file)) {}

private:
    // Back to the first sample, so that decoding can begin again at the top.
    bool restart() override { return m_input.seek(headerBytes); }
    // The row number is not needed, since each row starts where the last one ended.
    bool decodeRow(int, std::uint8_t* pixels) override {
        // Takes what is left of a short row. The division drops half a sample, so only complete
        // ones are swapped, and the result tells the base whether the row was full.
        const std::size_t samples = m_input.readSome(std::size_t(rowBytes()), pixels) / 2;
        swapBytes(pixels, 2, samples);
        return samples == std::size_t(width());
    }

    ByteCursor m_input;
};

constexpr const char* extensions[] = {"ht"};
constexpr CodecFacts facts = {.fileExtensions = extensions};

class Heights : public CodecTest {
protected:
    // Both codecs share the header and differ only in how they fetch rows, so differences between
    // their results come from the two bases.
    const SimpleCodec<HeightsHeader, HeightsRegions> regions{facts};
    const SimpleCodec<HeightsHeader, HeightsInSequence> sequence{facts};
    // 2 x 3, cut off in the second row.
    const Bytes bytes = {'H', 'T', 0, 2, 0, 3, 0, 1, 0, 2, 0, 3};
    // Must stay below `bytes`, because members are initialized in the order of their declaration.
    const FileSpecifier path = fileOf("terrain.ht", bytes);
    static Bytes row(std::int16_t first, std::int16_t second) { return bytesOf({first, second}); }
};

TEST_F(Heights, WhatTheFileLacksIsNoData) {
    EXPECT_EQ(rowsOf(FileReadDescriptor(path, &regions).createRowProvider()),
              (Rows{row(1, 2), row(noData, noData), row(noData, noData)}));
    // The 3 survives here, unlike above, because `decodeRow` keeps the part of a row that it could
    // read.
    EXPECT_EQ(rowsOf(FileReadDescriptor(path, &sequence).createRowProvider()),
              (Rows{row(1, 2), row(3, noData), row(noData, noData)}));
}

TEST_F(Heights, ARegionIsClampedAndMayBeEmpty) {
    const FileReadDescriptor file(path, &regions);
    // Five columns and two rows, from column 1 and row -1. Only column 1 of row 0 lies inside the
    // frame, and it holds 2.
    EXPECT_EQ(rowsOf(file.regionRowProvider({5, 2}, {1, -1})), Rows{bytesOf<std::int16_t>({2})});
    // A region without columns has no rows either, although two were asked for.
    EXPECT_EQ(file.regionRowProvider({0, 2}, {1, 0})->rowsLeft(), 0);
    // `SimpleFrame` offers regions only when its rows derive from `SubRegionRowIteratorInterface`.
    EXPECT_FALSE(FileReadDescriptor(path, &sequence).supportsAccess(FrameAccess::Regions));
}

TEST_F(Heights, ListTheirOwnPropertiesAndThenTheirSideCars) {
    // A world file beside the image: pixels of 1 by -1, no rotation, origin at 0, 0.
    fileOf("terrain.tw", bytesOfText("1\n0\n0\n-1\n0\n0"));
    const FileReadDescriptor file(path, &regions);
    const auto list = file.properties();
    ASSERT_EQ(list->count(), 2);
    EXPECT_EQ(dynamic_cast<const HeightsProperty&>(*list->current()).code(), HeightsCode::Columns);
    EXPECT_TRUE(placementOf(file));
    EXPECT_EQ(file.property(PropertyId::CodecSpecific), nullptr);
}

TEST_F(Heights, DamageDoesNoHarm) {
    // The header is complete but its width is 0, so the size check decides and not the reading.
    EXPECT_EQ(regions.testFile(fileOf("empty.ht", {'H', 'T', 0, 0, 0, 1}), nullptr), FileEncodingUnsupported);
    expectNoHarmFromDamage({{"terrain.ht", bytes}}, regions, {.rounds = 100});
    expectNoHarmFromDamage({{"terrain.ht", bytes}}, sequence, {.rounds = 100});
}

} // namespace
} // namespace Pictor
