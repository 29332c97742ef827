/*
 * Builds the properties that describe a TIFF image and writes them to the tags of a libtiff
 * handle. Constructors attach labels in the wording of a dialect, the read functions fill
 * properties from an open directory, and applyToTiff returns false when a property does not suit
 * the handle or libtiff refuses it. In the sets, the position of a member carries meaning, so the
 * order of adding is part of the contract. Some writers look at tags already in the handle: the
 * layout needs the image length and compression, and transparency and interpretation need the
 * photometric tag, so those must be set first.
 */
#include "Pictor/Codecs/Tiff/TiffProperties.h"

#include "Pictor/Codecs/Georeference/NoData.h"
#include "Pictor/Codecs/Properties/LocalizedText.h"
#include "Pictor/Codecs/Streams/FieldText.h"
#include "Pictor/Codecs/Tiff/TiffDirectory.h"
#include "Pictor/Codecs/Tiff/TiffPrivateTag.h"

#include <cfloat>
#include <charconv>
#include <cmath>

namespace Pictor {

namespace {

using Index = TiffPropertyIndex;

int nameTextOf(Index index) { return tiffNameTexts[int(index)]; }

// By TiffCompressionCode.
constexpr struct {
    // `read` is recognised in files and `written` is what gets stored. Where they differ, an image
    // changes its form when saved: the older Deflate number becomes the Adobe one.
    std::uint16_t read, written;
    int nameText;
} compressions[] = {
    {COMPRESSION_NONE, COMPRESSION_NONE, 14107},
    {COMPRESSION_CCITTRLE, COMPRESSION_CCITTRLE, 14109},
    {COMPRESSION_CCITTRLEW, COMPRESSION_CCITTRLE, 14111}, // hardly a program reads the word-aligned form
    {COMPRESSION_CCITTFAX3, COMPRESSION_CCITTFAX3, 14113},
    {COMPRESSION_CCITTFAX4, COMPRESSION_CCITTFAX4, 14115},
    {COMPRESSION_LZW, COMPRESSION_LZW, 14117},
    {COMPRESSION_PACKBITS, COMPRESSION_PACKBITS, 14119},
    {COMPRESSION_JPEG, COMPRESSION_JPEG, 14123},
    {COMPRESSION_DEFLATE, COMPRESSION_ADOBE_DEFLATE, 14182},
};

// Looks in both columns, and the first hit wins. COMPRESSION_CCITTRLE stands in two rows and so
// gives the byte-aligned code, while Adobe Deflate is found through `written`.
TiffCompressionCode compressionCodeOf(std::uint16_t tag) {
    for (std::size_t code = 0; code < std::size(compressions); ++code)
        if (compressions[code].read == tag || compressions[code].written == tag)
            return TiffCompressionCode(code);
    // A scheme outside the table counts as uncompressed.
    return TiffCompressionCode::None;
}

// The texts that have a tag of their own. The byte order is missing because it belongs to the file
// header, and textKindOf tells it apart by that.
constexpr TiffText::Kind textKinds[] = {
    {Index::Artist, TIFFTAG_ARTIST, 14163},
    {Index::Copyright, TIFFTAG_COPYRIGHT, 14164},
    {Index::HostComputer, TIFFTAG_HOSTCOMPUTER, 14165},
    {Index::ImageDescription, TIFFTAG_IMAGEDESCRIPTION, 14166},
    {Index::Make, TIFFTAG_MAKE, 14167},
    {Index::Model, TIFFTAG_MODEL, 14168},
    {Index::Software, TIFFTAG_SOFTWARE, 14169},
    {Index::DateTime, TIFFTAG_DATETIME, 14170},
};
constexpr int swappedOrderText = 14173;
constexpr int nativeOrderText = 14174;

// Null for the byte order.
const TiffText::Kind* textKindOf(Index index) {
    const TiffText::Kind* const kind = std::ranges::find(textKinds, index, &TiffText::Kind::index);
    return kind != std::end(textKinds) ? kind : nullptr;
}

int defaultTextOf(Index index) {
    return textKindOf(index) ? textKindOf(index)->defaultText : nativeOrderText;
}

PropertyLabel choiceLabel(TiffDialect dialect, int nameText) {
    return labelIn(dialect, {.name = nameText, .usage = PropertyUsage::Choice});
}

TiffVoidProperty choice(const PropertyLabel& label) { return named(TiffVoidProperty(), label); }

// Throws std::bad_cast when a caller has replaced the member by one of another class.
template <class Property> Property& memberOf(const FormatCodecInclusivePropertySetInterface& set, int index) {
    return dynamic_cast<Property&>(*set.member(index));
}

// Unlike the numbers of a header, this one may be "nan" or "inf".
std::optional<double> parseNoData(std::string_view text) {
    if (const std::optional<double> finite = takeReal(text)) return finite;
    text = trimmed(text);
    double value;
    // from_chars takes "nan" and "inf" in either case, and stops at the first character that does
    // not fit; what follows is not looked at.
    if (std::from_chars(text.data(), text.data() + text.size(), value).ec != std::errc()) return {};
    return value;
}

} // namespace

bool tiffPropertyName(unsigned index, TiffDialect dialect, StringBuffer& text) {
    if (index >= std::size(tiffNameTexts)) return false;
    // A text number of 0 marks an index without a name: `text` stays as it was, yet the result is
    // true because the index itself is valid.
    if (tiffNameTexts[index] != 0) text = localizedText(textIn(dialect, tiffNameTexts[index]));
    return true;
}

// Takes the text numbers of the plain dialect. For QB the usage given by the caller is overridden,
// whatever it was.
PropertyLabel labelIn(TiffDialect dialect, PropertyLabel label) {
    label.name = textIn(dialect, label.name);
    label.description = textIn(dialect, label.description);
    if (dialect == TiffDialect::QB) label.usage = PropertyUsage::Choice;
    return label;
}

// --- compression and layout

TiffCompressionType::TiffCompressionType(TiffCompressionCode code, TiffDialect dialect)
    : ClonedProperty(PropertyId::CodecSpecific, PropertyValue::Choice), TiffProperty(Index::Compression),
      TiffCompressionChoice(code) {
    giveName(*this, choiceLabel(dialect, compressions[int(code)].nameText));
}

// The list depends on the image, so the index of a scheme does too: Deflate is at 7 for a 1-bit
// image with LZW allowed, but at 1 for 16-bit grey without LZW. Look schemes up by code, not by a
// fixed index.
TiffCompression::TiffCompression(const TiffDirectory& directory, bool allowsLzw, TiffDialect dialect)
    : ClonedProperty(PropertyId::Compression), TiffProperty(Index::Compression) {
    using enum TiffCompressionCode;
    giveName(*this, labelIn(dialect, {.name = 14105, .flagA = 1}));
    const auto offer = [&](TiffCompressionCode code) { add(TiffCompressionType(code, dialect)); };
    const int bits = directory.pixelBits();
    offer(None);
    if (allowsLzw) offer(Lzw);
    // The fax schemes code runs of black and white, so they need pixels of one bit.
    if (bits == 1) {
        for (const TiffCompressionCode code : {Group4, Group3, ModifiedHuffman, ModifiedHuffmanWords})
            offer(code);
    } else if ((bits <= 8 && directory.photometric != PHOTOMETRIC_PALETTE) ||
               (bits <= 24 && directory.photometric == PHOTOMETRIC_RGB)) {
        // Palette images are left out because JPEG is lossy: an index that is off by one may stand
        // for a quite different colour.
        offer(Jpeg);
    }
    // PackBits shortens runs of equal bytes, so a single sample of more than 8 bits, where
    // neighbouring bytes seldom agree, does not get it.
    if (bits <= 8 || directory.samples > 1) offer(PackBits);
    offer(Deflate);
    // When the file's scheme is not on offer, such as LZW without `allowsLzw`, this finds nothing
    // and the selection stays as it was.
    selectCompressionCode(compressionCodeOf(directory.compression));
}

bool TiffCompression::selectCompressionCode(TiffCompressionCode code) {
    for (int i = 0; i < count(); ++i) {
        if (memberOf<TiffCompressionType>(*this, i).compressionCode() != code) continue;
        setSelection(i);
        return true;
    }
    return false;
}

bool TiffCompression::applyToTiff(TIFF* tiff) const {
    const TiffCompressionCode code = memberOf<TiffCompressionType>(*this, selection()).compressionCode();
    // Stores the `written` number, so the word-aligned fax form goes out as the byte-aligned one.
    // TiffDataOrganization reads this tag to round its strips.
    return TIFFSetField(tiff, TIFFTAG_COMPRESSION, compressions[int(code)].written);
}

TiffDataOrganization::TiffDataOrganization(Organization organization, TiffDialect dialect)
    : ClonedProperty(organization) {
    giveName(*this, labelIn(dialect, {.name = 14125, .flagA = 1}));
}

// The cast turns a negative number into a huge one, so one comparison guards both ends of the
// array.
bool TiffDataOrganization::setOrganization(int organization) {
    return std::size_t(organization) < m_isBarred.size() && !m_isBarred[std::size_t(organization)] &&
           FormatCodecDataOrganization::setOrganization(organization);
}

// Tiles are square: the height passed in is ignored and the width is used for both.
bool TiffDataOrganization::setTileSize(int width, int) {
    return width % tileMultiple == 0 && FormatCodecDataOrganization::setTileSize(width, width);
}

bool TiffDataOrganization::applyToTiff(TIFF* tiff) const {
    if (organization() == Tiles) {
        int width, height;
        getTileSize(width, height);
        // Tested again because a width of 0 passes the multiple test in setTileSize, and the TIFF
        // format wants positive multiples of 16.
        return width > 0 && height > 0 && width % tileMultiple == 0 && height % tileMultiple == 0 &&
               TIFFSetField(tiff, TIFFTAG_TILEWIDTH, width) && TIFFSetField(tiff, TIFFTAG_TILELENGTH, height);
    }
    // Without tiles or strips, the whole image becomes one strip of this height.
    const auto height = tagValue<std::uint32_t>(tiff, TIFFTAG_IMAGELENGTH);
    int wanted;
    getRowsPerStrip(wanted);
    // At least one row, since a strip of 0 rows would hold nothing.
    std::uint32_t rows = organization() == Strips ? std::uint32_t(std::max(wanted, 1)) : height;
    // A JPEG strip consists of whole blocks of 8 rows.
    if (tagValue<std::uint16_t>(tiff, TIFFTAG_COMPRESSION) == COMPRESSION_JPEG) rows = (rows + 7) / 8 * 8;
    // The limit comes after the rounding: with JPEG and a height of 100, a wish for 30 rows gives
    // 32, while 99 is rounded to 104 and cut back to 100.
    return TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, std::min(rows, height));
}

// --- how samples are meant

TiffTransparency::TiffTransparency(TiffDialect dialect) : ClonedProperty(TransparencyKind::AlphaChannel) {
    giveName(*this, labelIn(dialect, {.name = 14131, .flagB = 1}));
}

// The sample count has to be raised to 4 first, because libtiff refuses more extra samples than
// the pixel has samples. The fourth is then marked as alpha that is not multiplied into the
// colours.
bool TiffTransparency::applyToTiff(TIFF* tiff) const {
    const std::uint16_t type = EXTRASAMPLE_UNASSALPHA;
    return tagValue<std::uint16_t>(tiff, TIFFTAG_PHOTOMETRIC) == PHOTOMETRIC_RGB &&
           TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 4) &&
           TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &type);
}

// The index of a choice is also its tag value: 0 is PHOTOMETRIC_MINISWHITE and 1 is
// PHOTOMETRIC_MINISBLACK. Swapping the two add calls would therefore invert images.
TiffPhotometricInterpretation::TiffPhotometricInterpretation(bool isMinimumBlack, TiffDialect dialect)
    : TiffProperty(Index::PhotometricInterpretation) {
    giveName(*this, labelIn(dialect, {.name = nameTextOf(tiffPropertyIndex())}));
    add(choice(choiceLabel(dialect, 14135)));
    add(choice(choiceLabel(dialect, 14137)));
    setSelection(isMinimumBlack ? PHOTOMETRIC_MINISBLACK : PHOTOMETRIC_MINISWHITE);
}

// Refuses RGB, palette and other interpretations above 1, which a choice between black and white
// would destroy.
bool TiffPhotometricInterpretation::applyToTiff(TIFF* tiff) const {
    return tagValue<std::uint16_t>(tiff, TIFFTAG_PHOTOMETRIC) <= PHOTOMETRIC_MINISBLACK &&
           TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, selection());
}

TiffFillOrder::TiffFillOrder(TiffDialect dialect) : TiffProperty(Index::FillOrder) {
    giveName(*this, labelIn(dialect, {.name = nameTextOf(tiffPropertyIndex()), .flagB = 1}));
    PropertyLabel highestFirst = choiceLabel(dialect, 14141);
    // Set after choiceLabel has run labelIn, so this number is used as it stands.
    if (dialect == TiffDialect::QB) highestFirst.description = 23232;
    add(choice(highestFirst));
    add(choice(choiceLabel(dialect, 14143)));
}

bool TiffFillOrder::applyToTiff(TIFF* tiff) const {
    // Selection 0 gives FILLORDER_MSB2LSB, which is 1, and selection 1 gives FILLORDER_LSB2MSB,
    // which is 2.
    return TIFFSetField(tiff, TIFFTAG_FILLORDER, FILLORDER_MSB2LSB + selection());
}

// The minimum is member 0 and the maximum member 1; the getter and setter below rely on it. The
// initial range of 0 to 255 is that of 8-bit samples.
TiffSampleRange::TiffSampleRange(TiffDialect dialect) : TiffProperty(Index::SampleRange) {
    giveName(*this, labelIn(dialect, {.name = nameTextOf(tiffPropertyIndex())}));
    addMember(*this, labelIn(dialect, {.name = 14194}), TiffIntProperty(0, UINT16_MAX, /*value=*/0));
    addMember(*this, labelIn(dialect, {.name = 14196}), TiffIntProperty(0, UINT16_MAX, /*value=*/255));
}

void TiffSampleRange::getSampleRange(std::uint16_t& minimum, std::uint16_t& maximum) const {
    minimum = std::uint16_t(memberOf<TiffIntProperty>(*this, 0).value());
    maximum = std::uint16_t(memberOf<TiffIntProperty>(*this, 1).value());
}

void TiffSampleRange::setSampleRange(std::uint16_t minimum, std::uint16_t maximum) {
    memberOf<TiffIntProperty>(*this, 0).setValue(minimum);
    memberOf<TiffIntProperty>(*this, 1).setValue(maximum);
}

bool TiffSampleRange::applyToTiff(TIFF* tiff) const {
    std::uint16_t minimum, maximum;
    getSampleRange(minimum, maximum);
    return TIFFSetField(tiff, TIFFTAG_MINSAMPLEVALUE, minimum) &&
           TIFFSetField(tiff, TIFFTAG_MAXSAMPLEVALUE, maximum);
}

TiffSampleFormatProperty::TiffSampleFormatProperty(int code, TiffDialect dialect) : ClonedProperty(code) {
    giveName(*this, labelIn(dialect, {.name = 14201}));
}

bool TiffSampleFormatProperty::applyToTiff(TIFF* tiff) const {
    const bool isKnown = format() >= SampleFormatCode::Unsigned && format() <= SampleFormatCode::Float;
    // Counts on the codes from Unsigned to Float following libtiff's order of 1 for unsigned, 2
    // for signed and 3 for floating point. A code outside them is stored as undefined data.
    return TIFFSetField(tiff, TIFFTAG_SAMPLEFORMAT,
                        isKnown ? SAMPLEFORMAT_UINT + format() : SAMPLEFORMAT_VOID);
}

TiffVoidDataProperty::TiffVoidDataProperty(TiffDialect dialect) {
    giveName(*this, labelIn(dialect, {.name = 14219}));
}

// The file stores the value as text, and it is taken over just when the sample type of the
// directory can hold it. Unsigned samples and odd bit depths give nothing.
std::optional<TiffVoidDataProperty> TiffVoidDataProperty::read(TIFF* tiff, const TiffDirectory& directory) {
    const std::unique_ptr<TiffPrivateTag> stored = readPrivateTag(tiff, tag);
    const std::optional<double> number = stored ? parseNoData(stored->text()) : std::nullopt;
    if (!number) return {};
    if (directory.sampleFormat == SAMPLEFORMAT_IEEEFP) {
        // A finite number such as 1e39 would become infinity as a float and then match the wrong
        // samples. A real "inf" or "nan" passes.
        if (std::isfinite(*number) && !std::isfinite(float(*number))) return {};
        return withNoData(TiffVoidDataProperty(), float(*number));
    }
    const std::optional<std::int32_t> integer = truncatedToInt32(*number);
    if (directory.sampleFormat != SAMPLEFORMAT_INT || !integer) return {};
    if (directory.bits == 32) return withNoData(TiffVoidDataProperty(), *integer);
    // The way through 16 bits and back shows whether the number fits: 40000 returns as -25536 and
    // is refused.
    if (directory.bits != 16 || *integer != std::int16_t(*integer)) return {};
    return withNoData(TiffVoidDataProperty(), std::int16_t(*integer));
}

bool TiffVoidDataProperty::setDataType(int type) {
    return type >= Int16 && type <= Float && FormatCodecVoidDataProperty::setDataType(type);
}

// Asks for one type after another and takes the first getter that succeeds. A double holds the
// values of all three exactly.
std::optional<double> TiffVoidDataProperty::value() const {
    if (std::int16_t number; getInt16(number)) return number;
    if (std::int32_t number; getInt32(number)) return number;
    if (float number; getFloat(number)) return number;
    return {};
}

bool TiffVoidDataProperty::applyToTiff(TIFF* tiff) const {
    const std::optional<double> number = value();
    if (!number) return false;
    // Enough for the usual values: -9999 becomes "-9999.000000".
    std::string text = fixedText(*number, /*width=*/0, /*decimals=*/6);
    // Six decimals would turn a tiny value into 0, which is a height.
    constexpr int decimalsOfAnyFloat = 54;
    // Compared as floats, so that 0.1f keeps the short "0.100000" although its double has more
    // digits. 1e-10 reads back as 0 and gets the long form. NaN is kept out because it is unequal
    // even to itself.
    if (std::isfinite(*number) && float(leadingReal(text)) != float(*number))
        text = fixedText(*number, /*width=*/0, decimalsOfAnyFloat);
    TiffPrivateTag stored(tag, TIFF_ASCII);
    // The + 1 takes in the NUL. This fails when the handle already knows the tag with a type other
    // than text.
    return stored.setData(text.c_str(), std::uint32_t(text.size() + 1)) && stored.applyToTiff(tiff);
}

// --- what describes the image

TiffDensity::TiffDensity(double x, double y, DensityUnits units, TiffDialect dialect)
    : ClonedProperty(x, y, units) {
    giveName(*this, labelIn(dialect, {.name = 14127, .flagA = 1}));
}

bool TiffDensity::applyToTiff(TIFF* tiff) const {
    double x, y;
    DensityUnits units;
    getDensity(x, y);
    getUnits(units);
    // With other units the two numbers give no more than the shape of a pixel.
    int unit = RESUNIT_NONE;
    if (units == DensityUnits::PerInch) unit = RESUNIT_INCH;
    if (units == DensityUnits::PerCentimetre) unit = RESUNIT_CENTIMETER;
    return TIFFSetField(tiff, TIFFTAG_XRESOLUTION, x) && TIFFSetField(tiff, TIFFTAG_YRESOLUTION, y) &&
           TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, unit);
}

TiffAssociation::TiffAssociation(Code code, TiffDialect dialect) : ClonedProperty(code, /*second=*/0) {
    giveName(*this, labelIn(dialect, {.name = 14129, .flagB = 1}));
}

// Just the code for a reduced image has a tag value here; with another code nothing is written and
// the result is false.
bool TiffAssociation::applyToTiff(TIFF* tiff) const {
    return firstCode() == Reduced && TIFFSetField(tiff, TIFFTAG_SUBFILETYPE, FILETYPE_REDUCEDIMAGE);
}

std::span<const TiffText::Kind> TiffText::kinds() { return textKinds; }

TiffText::TiffText(TiffPropertyIndex index, TiffDialect dialect)
    : ClonedProperty(localizedText(textIn(dialect, defaultTextOf(index))), /*maxLength=*/4096),
      TiffProperty(index) {
    const int usage = index == Index::ByteOrder ? PropertyUsage::Choice : PropertyUsage::Ordinary;
    giveName(*this, labelIn(dialect, {.name = nameTextOf(index), .usage = usage}));
}

TiffText TiffText::byteOrder(bool isSwapped, TiffDialect dialect) {
    TiffText text(Index::ByteOrder, dialect);
    // Calls the base class directly, because setValue below turns UTF-16 away and a localized text
    // may come in that form.
    if (isSwapped) text.FormatCodecStringProperty::setValue(localizedText(textIn(dialect, swappedOrderText)));
    return text;
}

// A text tag is a string of bytes that ends at a NUL, which UTF-16 would contain after nearly
// every Latin letter.
bool TiffText::setValue(const StringBuffer& text) {
    return text.encoding() != utf16Text && text.encoding() != utf16TextSecond &&
           FormatCodecStringProperty::setValue(text);
}

bool TiffText::applyToTiff(TIFF* tiff) const {
    const Kind* const kind = textKindOf(tiffPropertyIndex());
    StringBuffer text;
    getValue(text);
    // The byte order has no kind, so it stops here with false; it cannot be changed through a tag.
    // The temporary string lives until libtiff has copied it.
    return kind && TIFFSetField(tiff, kind->tag, text.utf8().c_str());
}

std::optional<TiffPageInformation> TiffPageInformation::read(TIFF* tiff, TiffDialect dialect) {
    std::uint16_t number = 0, pages = 0;
    // One of the three tags is enough to make a page. Positions alone are not.
    if (!TIFFGetField(tiff, TIFFTAG_PAGENUMBER, &number, &pages) &&
        !findTag<const char*>(tiff, TIFFTAG_DOCUMENTNAME) && !findTag<const char*>(tiff, TIFFTAG_PAGENAME))
        return {};
    TiffPageInformation page;
    giveName(page, choiceLabel(dialect, 14204));
    // Takes the member by value, so the prototypes `name`, `count` and `position` below can each
    // serve twice. The calls must keep the order of the Member enumerators, which the getters use
    // as indices.
    const auto addWith = [&](int nameText, auto member, auto value) {
        member.setValue(value);
        addMember(page, labelIn(dialect, {.name = nameText}), member);
    };
    const TiffStringProperty name(AsciiStringBuffer(), /*maxLength=*/1024);
    addWith(14206, name, AsciiStringBuffer(tagText(tiff, TIFFTAG_DOCUMENTNAME).data()));
    addWith(14208, name, AsciiStringBuffer(tagText(tiff, TIFFTAG_PAGENAME).data()));
    const TiffIntProperty count(0, INT16_MAX, /*value=*/0);
    addWith(14210, count, number);
    addWith(14217, count, pages);
    const TiffDoubleProperty position(0, DBL_MAX, /*value=*/0);
    addWith(14212, position, tagValue<float>(tiff, TIFFTAG_XPOSITION));
    addWith(14214, position, tagValue<float>(tiff, TIFFTAG_YPOSITION));
    return page;
}

// `value` is overwritten even when the result is false; an empty text counts as absent.
bool TiffPageInformation::getText(Member text, StringBuffer& value) const {
    memberOf<TiffStringProperty>(*this, text).getValue(value);
    return !value.isEmpty();
}

// 0 means that no number is known, so a page numbered 0 gives false as well.
bool TiffPageInformation::getPageNumber(std::uint32_t& number) const {
    number = std::uint32_t(memberOf<TiffIntProperty>(*this, PageNumber).value());
    return number != 0;
}

// Both values are filled in either way. A page placed exactly at the origin gives the same false
// as one without positions.
bool TiffPageInformation::getPositions(double& x, double& y) const {
    memberOf<TiffDoubleProperty>(*this, XPosition).getValue(x);
    memberOf<TiffDoubleProperty>(*this, YPosition).getValue(y);
    return x != 0 || y != 0;
}

} // namespace Pictor
