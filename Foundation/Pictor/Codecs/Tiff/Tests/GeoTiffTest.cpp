#include "Pictor/Codecs/Tiff/GeoTiffBlock.h"
#include "Pictor/Codecs/Tiff/Tests/TiffFiles.h"
#include "Pictor/Pixels/ColorModels.h"

#include <cmath>
#include <filesystem>

namespace Pictor {
namespace {

using GeoTiff = CodecTest;

constexpr int modelType = int(GeoKey::ModelType), projected = int(GeoKey::ProjectedSystem),
              geographic = int(GeoKey::GeographicSystem);

struct GeoTags {
    std::vector<double> scale = {2, 2, 0};
    std::vector<double> tiePoints = {0, 0, 0, 1000, 5000, 0};
    std::vector<double> matrix = {};
    std::vector<std::pair<int, int>> keys = {{modelType, 1}, {projected, 26917}};
};

// Of 100 x 50 pixels.
FileSpecifier geoFile(const GeoTags& tags) {
    return tiffFile({.width = 100, .height = 50, .moreTags = [&](TIFF* tiff) {
                         if (!tags.scale.empty()) setDoubles(tiff, GeoTiffTag::PixelScale, tags.scale);
                         if (!tags.matrix.empty()) setDoubles(tiff, GeoTiffTag::Transformation, tags.matrix);
                         setDoubles(tiff, GeoTiffTag::TiePoints, tags.tiePoints);
                         setGeoKeys(tiff, tags.keys);
                     }});
}

TEST_F(GeoTiff, TheOriginIsTheLowerLeftCornerOfTheUprightImage) {
    const struct {
        const char* name;
        GeoTags tags;
        std::vector<double> expected = {}; // none: no placement
        Orientation orientation = Orientation::TopLeft;
    } cases[] = {
        {"plain", {}, {1000, 4900, 2, 2, 0}},
        {"tied in the middle", {.tiePoints = {10, 20, 0, 1000, 5000, 0}}, {980, 4940, 2, 2, 0}},
        {"rows run north", {.scale = {2, -2, 0}}, {1000, 5000, 2, 2, 0}, Orientation::BottomLeft},
        {"columns run west", {.scale = {-2, 2, 0}}, {800, 4900, 2, 2, 0}, Orientation::TopRight},
        {"matrix, rows run north",
         {.scale = {}, .matrix = {2, 0, 0, 1000, 0, 3, 0, 5000, 0, 0, 0, 0, 0, 0, 0, 1}},
         {1000, 5000, 2, 3, 0},
         Orientation::BottomLeft},
        {"two tie points", {.tiePoints = std::vector<double>(12, 1)}},
        {"seven values", {.tiePoints = std::vector<double>(7, 1)}},
        {"no size", {.scale = {0, 2, 0}}},
        {"not a number", {.tiePoints = {0, 0, 0, NAN, 5000, 0}}},
        {"geocentric", {.keys = {{modelType, 3}}}},
    };
    for (const auto& [name, tags, expected, orientation] : cases) {
        const FileReadDescriptor file(geoFile(tags));
        const auto placement = placementOf(file);
        EXPECT_EQ(placement ? numbersOf(*placement) : std::vector<double>(), expected) << name;
        EXPECT_EQ(file.orientation(), orientation) << name;
    }
}

TEST_F(GeoTiff, UnitsAndNamesComeFromTheKeysOrTheRegistry) {
    using enum GroundUnits;
    const struct {
        std::vector<std::pair<int, int>> keys;
        GroundUnits units;
        const char* name;
    } cases[] = {
        {{{modelType, 1}, {projected, 32615}}, Metre, "WGS84 UTM zone 15N"},
        {{{modelType, 1}, {projected, 2227}}, UsSurveyFoot, "NAD83 / California zone 3 (ftUS)"},
        {{{modelType, 1}, {projected, 2227}, {int(GeoKey::LinearUnits), 9002}},
         Foot,
         "NAD83 / California zone 3 (ftUS)"},
        {{{modelType, 1}, {projected, 29990}}, Metre, "Unknown-29990"},
        {{{modelType, 2}, {geographic, 4326}}, Unknown, "WGS 84"},
        {{{modelType, 2}, {geographic, 4326}, {int(GeoKey::AngularUnits), 9102}}, Degree, "WGS 84"},
        {{{modelType, 2}, {geographic, 4950}}, Degree, "LKS94"},
    };
    testing::internal::CaptureStderr();
    for (const auto& [keys, expectedUnits, expectedName] : cases) {
        const auto placement = listed<GeoTiffCorrelation>(FileReadDescriptor(geoFile({.keys = keys})));
        GroundUnits units;
        StringBuffer name;
        std::uint32_t code;
        placement->units(units);
        placement->coordinateSystemName(name);
        placement->coordinateSystemCode(code);
        EXPECT_EQ(std::tuple(units, name.utf8(), code),
                  std::tuple(expectedUnits, expectedName, keys[1].second));
    }
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
    const auto handle = TiffHandle::openForReading(BoundedReader(geoFile({})));
    EXPECT_EQ(GeoTIFFUtils(handle->get(), {1, 1}, u"tables").coordinateSystemName(), "NAD83 / UTM zone 17N");
    const auto feet = TiffHandle::openForReading(
        BoundedReader(geoFile({.keys = {{modelType, 1}, {int(GeoKey::VerticalSystem), 6360}}})));
    EXPECT_EQ(GeoTIFFUtils(feet->get(), {1, 1}).verticalUnits(), UsSurveyFoot);
}

TEST_F(GeoTiff, ACodeStoredAsADoubleIsAbsent) {
    const auto handle = TiffHandle::openForReading(BoundedReader(tiffFile({.moreTags = [](TIFF* tiff) {
        const std::uint16_t keys[] = {1, 1, 0, 1, int(GeoKey::RasterType), GeoTiffTag::DoubleParameters,
                                      1, 0};
        TIFFSetField(tiff, GeoTiffTag::KeyDirectory, 8, keys);
        setDoubles(tiff, GeoTiffTag::DoubleParameters, {2});
    }})));
    EXPECT_EQ(GeoTIFFUtils(handle->get(), {1, 1}).rasterType(), std::nullopt);
}

TEST_F(GeoTiff, APlacementComesBackFromAFileAndFromABlock) {
    const Size2i size{3, 50};
    for (const double rotation : {0.0, 0.5, 4.0}) {
        FileWriteDescriptor writer(codecByKind(CodecKind::Tiff));
        std::filesystem::remove(testPath("out.tif"));
        writer.setFileSpecifier(specifierOf(testPath("out.tif")));
        writer.createImageFrame(RgbGrayModel(), size);
        GeoTiffCorrelation placement = listed<GeoTiffCorrelation>(writer).value();
        placement.setOrigin({1000, 4900, 0});
        placement.setSecondVector({2, 3});
        placement.setRotation(rotation);
        placement.setCoordinateSystemCode(26917);
        placement.setVerticalSystemCode(5703);
        placement.setRasterType(RasterType::PixelIsPoint);
        placement.setCoordinateSystemText(u"survey");
        placement.setUnits(GroundUnits::UsSurveyFoot);
        EXPECT_TRUE(writer.setProperty(placement));
        writer.writeRows(std::make_unique<RowsInMemory>(RgbGrayModel(), 3, Rows(50, Bytes(3))));
        EXPECT_FALSE(std::filesystem::exists(testPath("out.tfw")));

        MemoryStream block(makeGeoTiffBlock(placement, size));
        for (const auto& read :
             {listed<GeoTiffCorrelation>(FileReadDescriptor(specifierOf(testPath("out.tif")))),
              readGeoTiffBlock(BoundedReader(block), size)}) {
            ASSERT_TRUE(read);
            EXPECT_THAT(numbersOf(*read),
                        testing::Pointwise(testing::DoubleNear(1e-9), numbersOf(placement)));
            std::uint32_t code, verticalCode;
            GroundUnits units;
            RasterType type;
            StringBuffer citation;
            read->coordinateSystemCode(code);
            read->verticalSystemCode(verticalCode);
            read->units(units);
            read->rasterType(type);
            read->coordinateSystemText(citation);
            EXPECT_EQ(std::tuple(code, verticalCode, units, type, citation.utf8()),
                      std::tuple(26917, 5703, GroundUnits::UsSurveyFoot, RasterType::PixelIsPoint, "survey"));
        }
    }
}

TEST_F(GeoTiff, APlacementWithoutUnitsIsCopiedIntoAWorldFile) {
    const FileReadDescriptor source(geoFile({.keys = {}}));
    FileWriteDescriptor writer(codecByKind(CodecKind::Tiff));
    writer.setFileSpecifier(specifierOf(testPath("copy.tif")));
    writer.createImageFrame(RgbGrayModel(), {100, 50});
    EXPECT_TRUE(writer.copyProperties(source));
    writer.writeRows(source.createRowProvider());
    const auto placement = placementOf(FileReadDescriptor(specifierOf(testPath("copy.tif"))));
    ASSERT_TRUE(placement);
    EXPECT_EQ(numbersOf(*placement), numbersOf(*placementOf(source)));
}

} // namespace
} // namespace Pictor
