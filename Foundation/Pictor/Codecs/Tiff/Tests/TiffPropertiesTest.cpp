#include "Pictor/Codecs/Georeference/NoData.h"
#include "Pictor/Codecs/Tiff/Tests/TiffFiles.h"
#include "Pictor/Codecs/Tiff/TiffIstCorrelation.h"
#include "Pictor/Codecs/Tiff/TiffPrivateTag.h"

#include <cmath>

namespace Pictor {
namespace {

using TiffProperties = CodecTest;

TiffPrivateTag privateTag(std::uint16_t tag, TIFFDataType type, const void* values, std::size_t count) {
    TiffPrivateTag property(tag, type);
    property.setData(values, std::uint32_t(count));
    return property;
}

TEST_F(TiffProperties, ADirectoryListsWhatItHas) {
    const auto tags = [](TIFF* tiff) {
        TIFFSetField(tiff, TIFFTAG_XRESOLUTION, 300.0); // not without the other
        TIFFSetField(tiff, TIFFTAG_PAGENUMBER, 2, 5);
        TIFFSetField(tiff, TIFFTAG_SUBFILETYPE, FILETYPE_REDUCEDIMAGE);
    };
    const FileReadDescriptor file(
        tiffFile({.bits = 1, .compression = COMPRESSION_CCITTFAX3, .moreTags = tags}));
    EXPECT_FALSE(listed<TiffDensity>(file));
    EXPECT_TRUE(listed<TiffFillOrder>(file));
    EXPECT_EQ(listed<TiffPhotometricInterpretation>(file)->selection(), 1);
    EXPECT_EQ(listed<TiffAssociation>(file)->firstCode(), TiffAssociation::Reduced);
    std::uint32_t page;
    StringBuffer name;
    EXPECT_TRUE(listed<TiffPageInformation>(file)->getPageNumber(page) && page == 2);
    EXPECT_FALSE(listed<TiffPageInformation>(file)->getDocumentName(name));

    using enum TiffCompressionCode;
    const auto compression = listed<TiffCompression>(file);
    std::vector<TiffCompressionCode> codes;
    for (int i = 0; i < compression->count(); ++i)
        codes.push_back(dynamic_cast<TiffCompressionType&>(*compression->member(i)).compressionCode());
    EXPECT_EQ(codes, (std::vector{None, Lzw, Group4, Group3, ModifiedHuffman, ModifiedHuffmanWords, PackBits,
                                  Deflate}));
    EXPECT_EQ(codes[compression->selection()], Group3);
}

TEST_F(TiffProperties, OneByOneWithoutAUnitIsNoDensity) {
    for (const int unit : {RESUNIT_NONE, RESUNIT_INCH}) {
        const auto density = [unit](TIFF* tiff) {
            TIFFSetField(tiff, TIFFTAG_XRESOLUTION, 1.0);
            TIFFSetField(tiff, TIFFTAG_YRESOLUTION, 1.0);
            TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, unit);
        };
        const FileReadDescriptor file(tiffFile({.moreTags = density}));
        EXPECT_EQ(listed<TiffDensity>(file).has_value(), unit == RESUNIT_INCH);
    }
}

TEST_F(TiffProperties, NoDataMustFitTheSamples) {
    const struct {
        std::string text;
        int bits = 16;
        int format = SAMPLEFORMAT_INT;
        std::optional<double> expected = {};
    } cases[] = {
        {.text = "-9999.7", .expected = -9999},
        {.text = "-99999"},
        {.text = "-99999", .bits = 32, .expected = -99999},
        {.text = "0", .format = SAMPLEFORMAT_UINT},
        {.text = "none"},
        {.text = "-inf", .bits = 32, .format = SAMPLEFORMAT_IEEEFP, .expected = -INFINITY},
        {.text = "-1e300", .bits = 32, .format = SAMPLEFORMAT_IEEEFP},
    };
    for (const auto& [text, bits, format, expected] : cases) {
        const TiffPrivateTag tag =
            privateTag(TiffVoidDataProperty::tag, TIFF_ASCII, text.c_str(), text.size() + 1);
        const auto noData = listed<TiffVoidDataProperty>(FileReadDescriptor(tiffFile(
            {.bits = bits, .format = format, .moreTags = [&](TIFF* tiff) { tag.applyToTiff(tiff); }})));
        EXPECT_EQ(noData ? noData->value() : std::nullopt, expected) << text;
    }
    const auto tiny = [](TIFF* tiff) { withNoData(TiffVoidDataProperty(), 1e-30f).applyToTiff(tiff); };
    const FileReadDescriptor file(tiffFile({.bits = 32, .format = SAMPLEFORMAT_IEEEFP, .moreTags = tiny}));
    EXPECT_EQ(listed<TiffVoidDataProperty>(file)->value(), 1e-30f);
}

TEST_F(TiffProperties, PrivateTagsOfEveryFormComeFromTheFirstDirectory) {
    const float ratios[] = {0.5f, 4};
    const auto tags = [&](TIFF* tiff) {
        TIFFSetField(tiff, TIFFTAG_UNIQUECAMERAMODEL, "eye");    // a text without a count
        TIFFSetField(tiff, TIFFTAG_ANALOGBALANCE, 2, ratios);    // rationals with one
        TIFFSetField(tiff, TIFFTAG_PIXAR_IMAGEFULLWIDTH, 70000); // a single value
        TIFFSetField(tiff, TIFFTAG_WHITEPOINT, ratios);          // a fixed count
        EXPECT_FALSE(privateTag(TIFFTAG_PAGENUMBER, TIFF_SHORT, ratios, 2).applyToTiff(tiff));
    };
    FileReadDescriptor file(tiffFileOfPages({TiffPage{.moreTags = tags}, TiffPage()}, "wb"));
    file.selectFrame(1);
    const auto valuesOf = [&](const char* name) -> std::optional<Bytes> {
        const auto property = file.property(AsciiStringBuffer(name));
        if (!property) return {};
        const auto& tag = dynamic_cast<const TiffPrivateTag&>(*property);
        Bytes values(tag.byteSize());
        tag.copyData(values.data());
        return values;
    };
    EXPECT_EQ(valuesOf("$TIFF_Private_Tag#50708"), (Bytes{'e', 'y', 'e', 0}));
    EXPECT_EQ(valuesOf("$TIFF_Private_Tag#50727"), bytesOf({0.5f, 4.0f}));
    EXPECT_EQ(valuesOf("$TIFF_Private_Tag#33300x"), bytesOf({70000}));
    EXPECT_EQ(valuesOf("$TIFF_Private_Tag#00318"), bytesOf({0.5f, 4.0f}));
    for (const char* name : {"$TIFF_Private_Tag#00007", "$TIFF_Private_Tag#00256", "$TIFF_Private_Tag#0318"})
        EXPECT_EQ(valuesOf(name), std::nullopt) << name;
    EXPECT_EQ(privateTagNumber(AsciiStringBuffer("$TIFF_Private_Tag#99999")), 34463);
    EXPECT_FALSE(isPrivateTagName(u"$TIFF_Private_Tag#50708"));
}

TEST_F(TiffProperties, AScannersPlacementIsFoundThroughItsOwnDirectory) {
    constexpr std::uint32_t directory = 3000, block = 3100;
    tiffFile({.moreTags = [=](TIFF* tiff) {
        const std::uint32_t offset = directory;
        privateTag(33535, TIFF_LONG, &offset, 1).applyToTiff(tiff);
    }});
    Bytes bytes = bytesOf("a.tif");
    bytes.resize(block + 264);
    // The first entry points past the end of the file.
    std::ranges::copy(bytesOf<std::uint16_t>({2, 18, 1, 0, 0, 60000, 0, 14, 1, 0, 0, block, 0}),
                      &bytes[directory]);
    std::ranges::copy(bytesOf({10.0, 20.0, 3.0, 200.0}), &bytes[block + 8]);
    const auto placement = listed<TiffIstCorrelation>(FileReadDescriptor(fileOf("a.tif", bytes)));
    ASSERT_TRUE(placement);
    EXPECT_THAT(numbersOf(*placement),
                testing::Pointwise(testing::DoubleEq(), {10.0, 20.0, 0.015, 0.015, 0.0}));
}

} // namespace
} // namespace Pictor
