/*
 * Checks the writer by reading its files back, and the texts of numbers by themselves. A Terrain
 * describes an image with its placement; write() sends it through a FileWriteDescriptor and
 * returns an empty text on success, or else why it failed. The writer is gone when write()
 * returns, so the tests look at the finished file, mostly with the reader of DemTest. As an
 * existing file makes a save fail, tests that write repeatedly go through replace().
 */
#include "Pictor/Codecs/Dem/DemDataSet.h"
#include "Pictor/Codecs/Dem/DemFields.h"
#include "Pictor/Codecs/Dem/DemProperties.h"
#include "Pictor/Codecs/Dem/Tests/DemText.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Pixels/ColorModels.h"

#include <cmath>
#include <filesystem>

namespace Pictor {
namespace {

using testing::ElementsAre;

struct Terrain {
    // From north to south, as in an upright image, so the columns read back are {4, 1}, {5, 2} and
    // {6, 3}.
    std::vector<std::vector<float>> rows = {{1, 2, 3}, {4, 5, 6}};
    GroundUnits units = GroundUnits::Metre;
    Point3d origin = {500000, 4000000};
    Vector2d cell = {30, 10};
    double rotation = 0;
    std::uint32_t system = 32633;
    const char16_t* name = u"Hills";
    // Samples with this value are void.
    std::optional<float> voidValue = {};
    bool isPlaced = true;
};

class DemWriter : public DemTest {
protected:
    // Returns the text of the refusal.
    std::string write(const Terrain& terrain) {
        const int width = int(terrain.rows[0].size());
        FileWriteDescriptor writer(&codec());
        writer.setFileSpecifier(m_target);
        writer.createImageFrame(RgbGrayModel32f(), {width, int(terrain.rows.size())});
        // Changes a copy of the frame's own correlation, which takes effect only when it is set
        // again below. Leaving that out is the case without a placement.
        auto placement = dynamic_cast<DemCorrelation&>(*writer.property(PropertyId::Correlation));
        placement.setUnits(terrain.units);
        placement.setOrigin(terrain.origin);
        placement.setSecondVector(terrain.cell);
        placement.setRotation(terrain.rotation);
        placement.setCoordinateSystemCode(terrain.system);
        placement.setVerticalSystemCode(5102);
        if (terrain.name) placement.setCoordinateSystemText(terrain.name);
        if (terrain.isPlaced) writer.setProperty(placement);
        if (terrain.voidValue) writer.setProperty(withNoData(DemVoidData(), *terrain.voidValue));
        Rows rows;
        for (const std::vector<float>& row : terrain.rows) {
            rows.emplace_back(row.size() * sizeof(float));
            std::memcpy(rows.back().data(), row.data(), rows.back().size());
        }
        try {
            return writer.writeRows(std::make_unique<RowsInMemory>(RgbGrayModel32f(), width, rows)) == 1
                       ? ""
                       : "stopped";
        } catch (PICTORException* exception) {
            const OwnedPictorException owned(exception);
            return exception->message().utf8();
        }
    }
    // The removal has to come first, since the writer does not replace a file.
    void replace(const Terrain& terrain) {
        std::filesystem::remove(testPath("out.dem"));
        EXPECT_EQ(write(terrain), "");
    }
    DEMHeader header() const { return DEMDataSet(BoundedReader(m_target)).header(); }

    const FileSpecifier m_target = specifierOf(testPath("out.dem"));
};

TEST(DemFields, FormatsAsFortranDoes) {
    using namespace DemField;
    EXPECT_EQ(formatReal(300, 24, 15, 'D'), "   0.300000000000000D+03");
    EXPECT_EQ(formatReal(0, 12, 6, 'E'), "0.000000E+00");
    EXPECT_EQ(formatReal(-30, 12, 6, 'E'), "-0.30000E+02");
    // Rounding to six digits carries 0.99999996E-03 over to 1, so the exponent has to go up by
    // one.
    EXPECT_EQ(formatReal(0.00099999996, 12, 6, 'E'), "0.100000E-02");
    // The third digit of the exponent costs one of the mantissa, as the minus sign does above. A
    // field that is far too narrow is filled with stars instead.
    EXPECT_EQ(formatReal(1e100, 12, 6, 'E'), "0.10000E+101");
    EXPECT_EQ(formatReal(1, 8, 6, 'E'), "********");
    // -0.125 is exact in binary, so this is a true tie: it goes away from zero, where rounding to
    // even would give -0.12.
    EXPECT_EQ(formatFixed(-0.125, 7, 2), "  -0.13");
    EXPECT_EQ(formatInt(-100000, 6), "******");
}

TEST_F(DemWriter, ACopyHasTheSameCellsInTheSamePlace) {
    replace({.units = GroundUnits::UsSurveyFoot, .system = 26729, .name = u"Two\nlines"});
    const FileReadDescriptor file(m_target);
    EXPECT_EQ(columnsOf(m_target), (Columns{{4, 1}, {5, 2}, {6, 3}}));
    EXPECT_THAT(numbersOf(*placementOf(file)), ElementsAre(500000, 4000000, 30, 10, 0));
    EXPECT_EQ(geoCodesOf(file), (GeoCodes{GroundUnits::UsSurveyFoot, GroundUnits::Metre, 26729, 5102}));
    EXPECT_EQ(header().name, "Two lines");

    FileWriteDescriptor writer(&codec());
    writer.setFileSpecifier(specifierOf(testPath("copy.dem")));
    // The file stores columns, so the copy takes the oriented size and upright rows, as the writer
    // expects them.
    writer.createImageFrame(*file.dataModel(), file.orientedSize());
    ASSERT_TRUE(writer.copyProperties(file));
    EXPECT_EQ(writer.writeRows(Image(file).rep()->read(file.orientedSize(), {0, 0})), 1);
    EXPECT_EQ(bytesOf("copy.dem"), bytesOf("out.dem"));
}

TEST_F(DemWriter, DegreesBecomeArcSecondsAndCornersAreTheOutermostPoints) {
    replace({.units = GroundUnits::Degree, .origin = {-120, 45}, .cell = {0.0025, 0.0025}, .system = 4326});
    // Times 3600, -120 and 45 degrees become -432000 and 162000, and a cell of 0.0025 becomes 9.
    // Corners are centers of cells: the first lies 4.5 inside the origin, and the opposite one is
    // 2 columns and 1 row further, at -431995.5 + 18 and 162004.5 + 9.
    EXPECT_THAT(numbersOf(*placementOf(FileReadDescriptor(m_target))), ElementsAre(-432000, 162000, 9, 9, 0));
    const auto corners = header().corners;
    EXPECT_THAT((std::array{corners[0].x, corners[0].y, corners[2].x, corners[2].y}),
                ElementsAre(-431995.5, 162004.5, -431977.5, 162013.5));
}

TEST_F(DemWriter, AProfileTakesNoMoreRecordsThanItNeeds) {
    for (const auto& [count, records] : {std::pair(146u, 1u), {316, 2}, {317, 3}}) {
        replace({.rows = std::vector(count, std::vector<float>{7, 8})});
        // One record for the header, and the same number for each of the two profiles.
        EXPECT_EQ(bytesOf("out.dem").size(), 1024 * (1 + 2 * records));
        EXPECT_EQ(columnsOf(m_target), (Columns{std::vector(count, 7.f), std::vector(count, 8.f)}));
    }
}

TEST_F(DemWriter, OnlyVoidCellsComeBackVoid) {
    // 1200000 is too long for a field of six characters, and a bare -9999 or -32767 would be read
    // as void. They come back only if the numbers in the file are relative to something else. 12.9
    // is cut to 12.
    replace({.rows = {{0, -9999, 1200000, NAN}, {12.9f, -32767, 500000, 0}}, .voidValue = 0});
    EXPECT_EQ(columnsOf(m_target),
              (Columns{{12, voided}, {-32767, -9999}, {500000, 1200000}, {voided, voided}}));
    EXPECT_EQ(header().minElevation, -32767);
    EXPECT_EQ(header().maxElevation, 1200000);
    // Both zeros and the NaN are void: 3 of 8 cells are 37.5 percent, rounded up.
    EXPECT_EQ(header().percentVoid, 38);
    EXPECT_EQ(header().suspectAndVoidFlag, Dem::voidAreas);
}

TEST_F(DemWriter, RefusesWhatADemCannotSayAndLeavesNoFile) {
    // Each case spoils one thing in a Terrain that could be written otherwise. The range too wide
    // is 1010000 within a single profile.
    const std::pair<const char*, Terrain> cases[] = {
        {"no placement", {.isPlaced = false}},
        {"inches", {.units = GroundUnits::Inch}},
        {"no name", {.name = nullptr}},
        {"unknown system", {.system = 3857}},
        {"southern zone", {.system = 32733}},
        {"rotation", {.rotation = 0.1}},
        {"cells without size", {.cell = {30, 0}}},
        {"range too wide", {.rows = {{-10000}, {1000000}}}},
        {"infinite elevation", {.rows = {{INFINITY}}}},
    };
    for (const auto& [name, terrain] : cases) {
        EXPECT_EQ(write(terrain), "Could not build DEM") << name;
        EXPECT_FALSE(std::filesystem::exists(testPath("out.dem"))) << name;
    }
}

TEST_F(DemWriter, AnExistingFileSurvivesAndTheSaveFails) {
    fileOf("out.dem", bytesOfText("older"));
    // How the save fails is left open: a message and "stopped" both count.
    EXPECT_NE(write({}), "");
    EXPECT_EQ(bytesOf("out.dem"), bytesOfText("older"));
}

} // namespace
} // namespace Pictor
