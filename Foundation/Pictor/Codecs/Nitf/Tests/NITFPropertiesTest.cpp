/*
 * Turns small files into property lists and checks which properties appear, in what order and with
 * what values. Listed runs a file through dataSetOf and buildNitfPropertySet and then looks
 * properties up by code or by id. The tests go from plain header fields to palettes, extension
 * records and texts, then to pad values and to the placement on the ground, which comes from a
 * polynomial model or from the corners. The last test asks the codec itself, without a file.
 */
#include "Pictor/Codecs/Nitf/NITFProperties.h"

#include "Pictor/Codecs/Nitf/NITFCodec.h"
#include "Pictor/Codecs/Nitf/Tests/NITFFiles.h"

namespace Pictor {
namespace {

using enum NITFCode;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

// Holds the property list of one frame. The lookups by code move the iterator that the object
// holds, so they are not const, and each starts again from the front.
class Listed {
public:
    // The data set is a temporary that is gone when the constructor returns, so the tests also
    // show that the properties can be read without it.
    explicit Listed(const Bytes& file, int frame = 0) {
        buildNitfPropertySet(dataSetOf(file), frame, m_list);
    }

    // -1 for a property without a code.
    std::vector<int> codes() {
        std::vector<int> codes;
        for (m_list.start(); !m_list.isDone(); m_list.next()) {
            const auto* const coded = dynamic_cast<NITFProperty*>(m_list.current());
            codes.push_back(coded ? int(coded->getNitfCode()) : -1);
        }
        return codes;
    }
    // Returns the first property that has both the code and the class, or null. With two texts in
    // the file this is the first one. The pointer belongs to the list and must not outlive it.
    template <class Property> const Property* find(NITFCode code) {
        for (m_list.start(); !m_list.isDone(); m_list.next())
            if (auto* const property = dynamic_cast<Property*>(m_list.current());
                property && property->code() == code)
                return property;
        return nullptr;
    }
    // The property has to be in the list as a string, because find gives null otherwise. The same
    // holds for color below with its own class.
    std::string text(NITFCode code) {
        StringBuffer value;
        find<NITFStringProperty>(code)->getValue(value);
        return value.utf8();
    }
    std::uint32_t color(NITFCode code) {
        ImagePixel pixel;
        find<NITFColorProperty>(code)->getColor(pixel);
        return pixel.get<std::uint32_t>();
    }
    // Looks up by property id instead of NITF code and hands the caller a copy of its own, or null
    // if the id is not listed.
    std::unique_ptr<FormatCodecPropertyInterface> property(int id) const {
        return copyOf(m_list.findById(id));
    }

private:
    FormatCodecPropertySetIterator m_list;
};

TEST(NITFProperties, ListTheHeadersOfAPlainImage) {
    // Three gray bands make three frames, so frame 2 shows the third band, which the file names
    // "2".
    Listed list(fileWith({.category = "SAR", .bands = 3}), /*frame=*/2);
    // The order is part of the check and is not that of the numbers: 20 comes after 32.
    EXPECT_THAT(list.codes(), ElementsAre(1, 2, 3, 4, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 21, 23,
                                          24, 25, 26, 27, 28, 29, 30, 31, 32, 20, 42));
    EXPECT_EQ(list.text(OriginatingStation), "STATION");
    EXPECT_EQ(list.text(BandRepresentation), "2");
    // The file holds red FF, green 00 and blue 80. The pixel has alpha in its top byte and red in
    // its lowest.
    EXPECT_EQ(list.color(BackgroundColor), 0xFF8000FF);
    EXPECT_EQ(list.property(PropertyId::Color), nullptr);
    EXPECT_EQ(list.find<NITFExclusivePropertySet>(Category)->selection(), 11);
    // The text 20031215093000 splits into century 20 and year 3, not into the year 2003.
    const auto [century, year, month, day, hour, minute, second] =
        list.find<NITFDateTimeProperty>(FileDateTime)->record();
    EXPECT_THAT((std::array{century, year, month, day, hour, minute, second}),
                ElementsAre(20, 3, 12, 15, 9, 30, 0));
    double x = 0, y = 0;
    list.find<NITFPointProperty>(Location)->getPoint2d(x, y);
    EXPECT_EQ(std::pair(x, y), std::pair(9.0, 7.0));
}

TEST(NITFProperties, ListColorsExtensionsAndTexts) {
    // The paddings put each value at its fixed place in a record. In ICHIPB, for example, the
    // scale factor 2.5 follows a flag of two digits, the row 7.5 starts at byte 112 and the 1024
    // columns fill the last eight bytes. The tag use00a is in lower case on purpose of the lookup,
    // which ignores case.
    const NitfImage image{
        .representation = "RGB/LUT",
        .comment = "Cloudy",
        .lookupTables = "300002\1\2\3\4\5\6",
        .bits = 1,
        .userData = tre("STDIDC", padded("20031215093000SAT 1", 54) + padded("00042DE", 35)) +
                    tre("ICHIPB", padded("000002.5", 112) + padded("00000007.500", 104) + "00001024"),
        .extendedData = linearRpc() + tre("use00a", padded("270012.5", 102) + "133.5")};
    Listed list(NitfFile{.images = {image}, .texts = {"One", "Two"}}.bytes());
    const std::vector<int> codes = list.codes();
    // The two zeros are the palette entries, which have no code of their own, and 44 appears once
    // for each text.
    EXPECT_THAT(std::vector(codes.end() - 10, codes.end()),
                ElementsAre(0, 0, 42, 34, 35, 36, 44, 44, 33, 41));
    EXPECT_EQ(list.text(Comments), padded("Cloudy", 80));
    // The lookup tables lie one after the other: red 1 2, green 3 4, blue 5 6. Entry 0 is
    // therefore red 1, green 3 and blue 5.
    EXPECT_EQ(list.color(None), 0xFF050301);
    EXPECT_EQ(list.text(Text), "NOTE\r\nTitle\r\nOne");
    EXPECT_EQ(list.find<NITFStringProperty>(Text)->lastCode(), 1);
    const NITFStdidc& acquisition = list.find<NITFSTDIDCProperty>(Stdidc)->record();
    EXPECT_EQ(std::tie(acquisition.mission, acquisition.endRow, acquisition.country),
              std::tuple("SAT 1", 42, "DE"));
    const NITFUse00a& use = list.find<NITFUSE00AProperty>(Use00a)->record();
    EXPECT_EQ(std::tie(use.angleToNorth, use.meanGroundSampleDistance, use.sunAzimuth),
              std::tuple(270, 12.5, 133.5));
    const NITFChip& chip = list.find<NITFICHIPBProperty>(Ichipb)->record();
    EXPECT_EQ(std::tie(chip.scaleFactor, chip.fullImageCorners[0].row, chip.fullImageColumns),
              std::tuple(2.5, 7.5, 1024));
    EXPECT_EQ(list.find<NITFRPC00BProperty>(Rpc00b)->record().randomError, 2.5);
}

TEST(NITFProperties, GiveThePadValueInTheTypeOfTheSamples) {
    // The bytes are big endian and read as one sample. At 12 bits 0F FE is FFE, whose sign bit is
    // bit 11, so the value is -2. Three bytes cannot fill a sample of 32 bits, and neither they
    // nor a pad value for one bit samples give a number.
    const struct {
        const char* valueType;
        int bits;
        Bytes pad;
        std::optional<double> value;
    } cases[] = {
        {"INT", 8, {200}, 200},
        {"SI", 12, {0x0F, 0xFE}, -2},
        {"SI", 16, {0x80, 0x01}, -32767},
        {"SI", 32, {0xFF, 0xFF, 0xFF, 0xFB}, -5},
        {"R", 32, {0xC6, 0xFF, 0xFE, 0x00}, -32767},
        {"R", 64, {0xBF, 0xF8, 0, 0, 0, 0, 0, 0}, -1.5},
        {"INT", 32, {1, 2, 3}, {}},
        {"B", 1, {1}, {}},
    };
    for (const auto& test : cases) {
        Listed list(fileWith({.valueType = test.valueType,
                              .compression = "NM",
                              .bits = test.bits,
                              .data = maskTable({}, test.pad)}));
        // Stays empty if there is no property or if no getter accepts its type. The expected
        // numbers are exact in each type, so they can be compared as doubles without a tolerance.
        std::optional<double> value;
        if (const auto* const pad = list.find<NITFVoidData>(PadValue)) {
            if (std::int16_t number; pad->getInt16(number)) value = number;
            if (std::int32_t number; pad->getInt32(number)) value = number;
            if (float number; pad->getFloat(number)) value = number;
            if (double number; pad->getDouble(number)) value = number;
        }
        EXPECT_EQ(value, test.value) << test.valueType << test.bits;
    }
}

TEST(NITFProperties, PlaceTheLowerLeftCorner) {
    using enum GroundUnits;
    // The corners take 15 characters each and the lower left one comes last, so these 45 fill the
    // places of the first three. Read as UTM they are zone 33, easting 500000 and northing 1000.
    const std::string north = "335000000001000", others = north + north + north;
    // The pixel size is the inverse of the magnification: "2.0 " gives 0.5 and "/4  " gives 4,
    // while "/0  " falls back to 1. UTM systems are 32600 plus the zone in the north and 32700
    // plus the zone in the south. A northing of 9999000 beside others of 1000 means a corner just
    // south of the equator, hence 32733. A geocentric latitude of 45 degrees becomes 45.1924232 on
    // the ellipsoid. The model gives 6.02 at sample 0.5, as 10 + 2 * (0.5 - 100) / 50.
    const struct {
        const char* name;
        NitfImage image;
        std::vector<double> numbers = {}; // empty: no placement
        GeoCodes codes = {};
    } cases[] = {
        {"degrees, minutes, seconds",
         {.coordinates = "G" + others + "351500s1490036E", .magnification = "2.0 "},
         {149.01, -35.25, 0.5, 0.5, 0},
         {.units = Degree, .system = 4326}},
        {"geocentric",
         {.coordinates = "C" + others + "450000N0100000W", .magnification = "/4  "},
         {-10, 45.1924232, 4, 4, 0},
         {.units = Degree, .system = 4326}},
        {"decimal",
         {.coordinates = "D" + others + "-35.250+149.000", .magnification = "/0  "},
         {149, -35.25, 1, 1, 0},
         {.units = Degree, .system = 4326}},
        {"north",
         {.coordinates = "N" + others + "334000000000500"},
         {400000, 500, 1, 1, 0},
         {.units = Metre, .system = 32633}},
        {"across the equator",
         {.coordinates = "N" + others + "334000009999000"},
         {400000, 9999000, 1, 1, 0},
         {.units = Metre, .system = 32733}},
        {"south",
         {.coordinates = "S" + others + "564000000000500"},
         {400000, 500, 1, 1, 0},
         {.units = Metre, .system = 32756}},
        {"MGRS",
         {.coordinates = "U" + others + "33UXP0500444993"},
         {605004, 5344993, 1, 1, 0},
         {.units = Metre, .system = 32633}},
        {"polar", {.coordinates = "U" + others + "  ZAH0500444993"}},
        {"blank", {.coordinates = padded("G", 61)}},
        {"model alone", {.userData = linearRpc()}, {6.02, 50, 1, 1, 0}, {.units = Degree, .system = 4326}},
        {"model before corners",
         {.coordinates = "G" + others + "100000N0200000E", .userData = linearRpc()},
         {6.02, 50, 1, 1, 0},
         {.units = Degree, .system = 4326}},
        {"model of scale 0",
         {.coordinates = "G" + others + "100000N0200000E", .userData = linearRpc("1", "+000.0000")},
         {20, 10, 1, 1, 0},
         {.units = Degree, .system = 4326}},
        {"model without values", {.userData = linearRpc("0")}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        const Listed list(fileWith(test.image));
        const auto property = list.property(PropertyId::Correlation);
        const FormatCodecCorrelation* const placement = validCorrelation(property.get());
        // Pointwise also compares the sizes, so a case without numbers fails as soon as there is a
        // valid placement.
        EXPECT_THAT(placement ? numbersOf(*placement) : std::vector<double>(),
                    Pointwise(DoubleNear(1e-6), test.numbers));
        EXPECT_EQ(geoCodesOf(list), test.codes);
        // A model and geographic corners do not form a set: the model is used, and the corners
        // serve only when it is unusable, as with a scale of 0.
        EXPECT_EQ(list.property(PropertyId::CorrelationSet), nullptr);
    }
}

TEST(NITFProperties, ListAModelAndUtmCornersAsASet) {
    Listed list(
        fileWith({.coordinates = "N" + std::string(45, '0') + "334000000000500", .userData = linearRpc()}));
    const std::vector<int> codes = list.codes();
    // The set closes the list and has no NITF code, which codes() reports as -1.
    EXPECT_THAT(std::vector(codes.end() - 2, codes.end()), ElementsAre(int(RpcCorrelation), -1));
    const auto property = list.property(PropertyId::CorrelationSet);
    const auto& set = dynamic_cast<const NITFCorrelationSet&>(*property);
    ASSERT_EQ(set.count(), 2);
    // Index 1 is the placement by corners, recognized by its easting of 400000.
    EXPECT_EQ(numbersOf(*set.correlation(1))[0], 400000);
}

TEST(NITFProperties, AreKnownToTheCodecByName) {
    const TextsById texts;
    const NITFFormatCodec codec;
    // The band name 24258 is the one that code 10 gives below, yet the codec does not count it
    // among the properties it supports.
    const StringBuffer version(u"24104"), band(u"24258"), rate(u"24242");
    EXPECT_TRUE(codec.supportsProperty(PropertyId::CodecSpecific, &version));
    EXPECT_FALSE(codec.supportsProperty(PropertyId::CodecSpecific, &band));
    EXPECT_FALSE(codec.supportsProperty(PropertyId::CodecSpecific, &rate));
    StringBuffer name;
    // A code can be in use and still have no name: 9, 11 and 42 are listed for the plain image
    // above.
    for (const int code : {0, 9, 11, 22, 33, 42, 45})
        EXPECT_FALSE(codec.getAuxiliaryText(code, name)) << code;
    EXPECT_TRUE(codec.getAuxiliaryText(10, name));
    EXPECT_EQ(name.utf8(), "24258");
}

} // namespace
} // namespace Pictor
