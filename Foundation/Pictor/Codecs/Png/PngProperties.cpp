#include "Pictor/Codecs/Png/PngProperties.h"

#include "Pictor/Codecs/Png/PngReader.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <png.h>
#include <span>
#include <string>

namespace Pictor {

namespace {

constexpr const char* textKeywords[] = {
    "Author",     "Description", "Copyright", "Creation Time", "Software",
    "Disclaimer", "Warning",     "Source",    "Comment",       "Title",
};

constexpr double largestNumber = std::numeric_limits<double>::max();

FormatCodecExclusivePropertySetInterface unitChoice(std::initializer_list<int> nameTexts, int unit) {
    FormatCodecExclusivePropertySetInterface choice;
    addChoices(choice, nameTexts, unit);
    return choice;
}

int valueOf(const FormatCodecIntProperty& property) { return property.value(); }
double valueOf(const FormatCodecDoubleProperty& property) {
    double value;
    property.getValue(value);
    return value;
}

// The members of a set of (x, y, unit).
template <class Property, class Number>
void getMembers(const FormatCodecInclusivePropertySetInterface& set, Number& x, Number& y, int& unit) {
    const auto* const first = dynamic_cast<const Property*>(set.member(0));
    const auto* const second = dynamic_cast<const Property*>(set.member(1));
    const auto* const choice = dynamic_cast<const FormatCodecExclusivePropertySetInterface*>(set.member(2));
    x = first ? valueOf(*first) : 0;
    y = second ? valueOf(*second) : 0;
    unit = choice ? choice->selection() : 0;
}

// The texts of the format are Latin-1, those of the library UTF-8.
std::string fromLatin1(const char* text, std::size_t length) {
    std::string result;
    for (const char* const end = text + length; text < end; ++text) {
        const unsigned char unit = static_cast<unsigned char>(*text);
        if (unit < 0x80) {
            result += char(unit);
        } else {
            result += {char(0xC0 | unit >> 6), char(0x80 | (unit & 0x3F))};
        }
    }
    return result;
}

bool toLatin1(const std::u16string& text, std::string& result) {
    result.clear();
    for (char16_t unit : text) {
        if (unit > 0xFF) return false;
        result += char(unit);
    }
    return true;
}

std::uint8_t highestBits(png_uint_16 sample, int bitDepth) {
    return std::uint8_t(bitDepth == 16 ? sample >> 8 : sample);
}

// A gray sample as the delivered rows have it.
std::uint8_t deliveredGray(png_uint_16 sample, int bitDepth) {
    const int scale = bitDepth == 2 ? 85 : bitDepth == 4 ? 17 : 1;
    return std::uint8_t(highestBits(sample, bitDepth) * scale);
}

PngDensity densityOf(png_structp png, png_infop info) {
    png_uint_32 x = 0, y = 0;
    int unit = PNG_RESOLUTION_UNKNOWN;
    png_get_pHYs(png, info, &x, &y, &unit);
    if (unit != PNG_RESOLUTION_METER) return PngDensity(x, y, DensityUnits::None);
    return PngDensity(x / 100.0, y / 100.0, DensityUnits::PerCentimetre);
}

// Two colours are delivered with black as the second, whatever their order in the file, and what names them
// by their index follows.
bool hasBlackFirst(png_structp png, png_infop info) {
    png_colorp colors = nullptr;
    int count = 0;
    return png_get_bit_depth(png, info) == 1 && png_get_PLTE(png, info, &colors, &count) &&
           colors->red == 0 && colors->green == 0 && colors->blue == 0;
}

PngTransparency transparencyOf(png_structp png, png_infop info) {
    png_bytep alpha = nullptr;
    png_color_16p color = nullptr;
    int count = 0;
    if (!png_get_tRNS(png, info, &alpha, &count, &color))
        return PngTransparency(TransparencyKind::AlphaChannel);

    const int colorType = png_get_color_type(png, info);
    const int bitDepth = png_get_bit_depth(png, info);
    PngTransparency transparency(PngTransparency::kindOf(colorType));
    std::uint8_t table[256];
    std::fill_n(table, 256, 255);
    if (colorType == PNG_COLOR_TYPE_PALETTE) {
        std::copy_n(alpha, count, table);
        if (hasBlackFirst(png, info)) std::swap(table[0], table[1]);
        transparency.setPaletteAlpha(table);
    } else if (colorType == PNG_COLOR_TYPE_GRAY) {
        table[deliveredGray(color->gray, bitDepth)] = 0;
        transparency.setGrayTable(table);
    } else {
        const std::uint8_t rgb[] = {highestBits(color->red, bitDepth), highestBits(color->green, bitDepth),
                                    highestBits(color->blue, bitDepth)};
        transparency.setColors24(1, rgb);
    }
    return transparency;
}

PngBackground backgroundOf(png_structp png, png_infop info) {
    PngBackground background;
    png_color_16p color = nullptr;
    png_get_bKGD(png, info, &color);
    const int bitDepth = png_get_bit_depth(png, info);
    ImagePixel pixel;
    switch (png_get_color_type(png, info)) {
    case PNG_COLOR_TYPE_PALETTE:
        pixel.dataType = PixelType::Palette;
        pixel.value[0] = hasBlackFirst(png, info) ? !color->index : color->index;
        background.setColor(pixel, ColorCode::PaletteIndex);
        break;
    case PNG_COLOR_TYPE_GRAY:
        pixel.dataType = bitDepth == 1 ? PixelType::Bitonal : PixelType::Gray;
        pixel.value[0] = deliveredGray(color->gray, bitDepth);
        background.setColor(pixel, bitDepth == 1 ? ColorCode::Bitonal : ColorCode::Gray);
        break;
    case PNG_COLOR_TYPE_RGB:
        pixel.dataType = PixelType::Rgba;
        pixel.value[0] = highestBits(color->red, bitDepth);
        pixel.value[1] = highestBits(color->green, bitDepth);
        pixel.value[2] = highestBits(color->blue, bitDepth);
        pixel.value[3] = 255;
        background.setColor(pixel, ColorCode::Rgb);
    }
    return background;
}

void addTexts(FormatCodecPropertySetIterator& list, png_structp png, png_infop info, PngTexts texts) {
    png_textp entries = nullptr;
    int count = 0;
    png_get_text(png, info, &entries, &count);
    for (const png_text& entry : std::span(entries, std::size_t(count))) {
        const bool isInternational = entry.compression >= PNG_ITXT_COMPRESSION_NONE;
        const auto known =
            std::find_if(std::begin(textKeywords), std::end(textKeywords),
                         [&](const char* keyword) { return std::strcmp(keyword, entry.key) == 0; });
        const bool isKnown = known != std::end(textKeywords);
        if (texts == PngTexts::Listed ? isInternational : !isKnown) continue;
        const std::string text = isInternational ? std::string(entry.text, entry.itxt_length)
                                                 : fromLatin1(entry.text, entry.text_length);
        const unsigned index = isKnown ? PngPropertyIndex::FirstText + unsigned(known - textKeywords)
                                       : unsigned(PngPropertyIndex::LastText);
        const PngText property(index, AsciiStringBuffer(text.c_str()));
        list.add(&property);
    }
}

void writeDensity(const FormatCodecDensity& density, png_structp png, png_infop info) {
    double x, y;
    DensityUnits units;
    density.getDensity(x, y);
    density.getUnits(units);
    if (!(x > 0 && y > 0)) return;
    int pngUnit = PNG_RESOLUTION_METER;
    if (units == DensityUnits::PerInch) {
        x /= 0.0254;
        y /= 0.0254;
    } else if (units == DensityUnits::PerCentimetre) {
        x *= 100;
        y *= 100;
    } else {
        pngUnit = PNG_RESOLUTION_UNKNOWN;
        // Readers take larger whole numbers for a resolution, such as 72 x 72.
        if (x != std::floor(x) || y != std::floor(y) || std::max(x, y) < 10) {
            while (x < 1000) x *= 10;
            while (y < 1000) y *= 10;
        }
    }
    // The hundredth keeps a density that was read from losing one with every save.
    const auto whole = [](double value) {
        return png_uint_32(std::min(value + 0.01, double(PNG_UINT_31_MAX)));
    };
    png_set_pHYs(png, info, whole(x), whole(y), pngUnit);
}

void writeTransparency(const FormatCodecTransparency& transparency, png_structp png, png_infop info) {
    std::uint8_t table[256];
    png_color_16 color = {};
    switch (png_get_color_type(png, info)) {
    case PNG_COLOR_TYPE_GRAY:
        if (!transparency.getGrayTable(table)) return;
        if (const std::uint8_t* const gray = std::find(table, table + 256, 0); gray != table + 256) {
            color.gray = png_uint_16(gray - table);
            png_set_tRNS(png, info, nullptr, 0, &color);
        }
        return;
    case PNG_COLOR_TYPE_RGB: {
        std::vector<std::uint8_t> colors(std::size_t(3 * transparency.entryCount()));
        if (!transparency.getColors24(colors.data())) return;
        color.red = colors[0];
        color.green = colors[1];
        color.blue = colors[2];
        png_set_tRNS(png, info, nullptr, 0, &color);
        return;
    }
    case PNG_COLOR_TYPE_PALETTE: {
        png_colorp colors = nullptr;
        int count = 0;
        // libpng drops a table that is longer than the palette.
        if (transparency.getPaletteAlpha(table) && png_get_PLTE(png, info, &colors, &count))
            png_set_tRNS(png, info, table, count, nullptr);
    }
    }
}

void writeBackground(const FormatCodecColorProperty& background, png_structp png, png_infop info) {
    ImagePixel pixel;
    background.getColor(pixel);
    const int code = background.colorCode();
    png_color_16 color = {};
    switch (png_get_color_type(png, info)) {
    case PNG_COLOR_TYPE_GRAY:
        if (code != ColorCode::Bitonal && code != ColorCode::Gray) return;
        color.gray = pixel.value[0];
        break;
    case PNG_COLOR_TYPE_RGB:
        if (code != ColorCode::Rgb) return;
        color.red = pixel.value[0];
        color.green = pixel.value[1];
        color.blue = pixel.value[2];
        break;
    case PNG_COLOR_TYPE_PALETTE:
        if (code != ColorCode::PaletteIndex) return;
        color.index = pixel.value[0];
        break;
    default:
        return;
    }
    png_set_bKGD(png, info, &color);
}

} // namespace

PngGamma::PngGamma(double gamma)
    : ClonedProperty(1e-7, largestNumber, gamma), PngCustomProperty(PngPropertyIndex::Gamma, 1) {
    giveName(*this, {.name = pngPropertyNameTexts[PngPropertyIndex::Gamma], .flagB = 1});
}

void PngGamma::writeToPng(png_structp png, png_infop info) const { png_set_gAMA(png, info, valueOf(*this)); }

PngScale::PngScale(double width, double height, int unit) : PngCustomProperty(PngPropertyIndex::Scale, 0) {
    giveName(*this, {.name = pngPropertyNameTexts[PngPropertyIndex::Scale]});
    addMember(*this, {.name = 11113}, FormatCodecDoubleProperty(1e-6, largestNumber, width));
    addMember(*this, {.name = 11115}, FormatCodecDoubleProperty(1e-6, largestNumber, height));
    addMember(*this, {.name = 11121}, unitChoice({11171, 11117, 11119}, unit));
}

void PngScale::writeToPng(png_structp png, png_infop info) const {
    double width, height;
    int unit;
    getMembers<FormatCodecDoubleProperty>(*this, width, height, unit);
    // A file may bring a number that libpng reads as infinite, and then refuses to write.
    if (unit != 0 && std::isfinite(width) && std::isfinite(height))
        png_set_sCAL(png, info, unit, width, height);
}

PngPageOffset::PngPageOffset(int x, int y, int unit) : PngCustomProperty(PngPropertyIndex::PageOffset, 0) {
    giveName(*this, {.name = pngPropertyNameTexts[PngPropertyIndex::PageOffset]});
    addMember(*this, {.name = 11125}, FormatCodecIntProperty(0, INT32_MAX, x));
    addMember(*this, {.name = 11127}, FormatCodecIntProperty(0, INT32_MAX, y));
    addMember(*this, {.name = 11129}, unitChoice({11131, 11133}, unit));
}

void PngPageOffset::writeToPng(png_structp png, png_infop info) const {
    int x, y, unit;
    getMembers<FormatCodecIntProperty>(*this, x, y, unit);
    png_set_oFFs(png, info, x, y, unit);
}

PngSRGB::PngSRGB(int intent) : PngCustomProperty(PngPropertyIndex::SRgb, 1) {
    giveName(*this, {.name = pngPropertyNameTexts[PngPropertyIndex::SRgb], .flagB = 1});
    addChoices(*this, {11159, 11161, 11163, 11165}, intent);
}

void PngSRGB::writeToPng(png_structp png, png_infop info) const {
    png_set_sRGB_gAMA_and_cHRM(png, info, selection());
}

PngHistogram::PngHistogram()
    : ClonedProperty(PropertyId::CodecSpecific, PropertyValue::None),
      PngCustomProperty(PngPropertyIndex::Histogram, 0) {
    giveName(*this, {.name = pngPropertyNameTexts[PngPropertyIndex::Histogram], .flagB = 1});
}

PngGraySignificantBits::PngGraySignificantBits(int bits)
    : ClonedProperty(0, 16, bits), PngCustomProperty(PngPropertyIndex::GraySignificantBits, 1) {
    giveName(*this, {.name = pngPropertyNameTexts[PngPropertyIndex::GraySignificantBits], .flagB = 1});
}

void PngGraySignificantBits::writeToPng(png_structp png, png_infop info) const {
    png_color_8 bits = {};
    bits.gray = png_byte(value());
    png_set_sBIT(png, info, &bits);
}

PngText::PngText(unsigned index, const StringBuffer& text)
    : ClonedProperty(text, 4096), PngCustomProperty(index, 0) {
    giveName(*this, {.name = pngPropertyNameTexts[index]});
}

void PngText::writeToPng(png_structp png, png_infop info) const {
    StringBuffer text;
    getValue(text);
    if (text.isEmpty() || text.encoding() > utf8Text) return;
    png_text entry = {};
    std::string keyword = textKeywords[index() - PngPropertyIndex::FirstText];
    std::string bytes;
    const bool isLatin1 = toLatin1(text.wide(), bytes);
    if (!isLatin1) bytes = text.utf8();
    entry.compression = isLatin1 ? PNG_TEXT_COMPRESSION_zTXt : PNG_ITXT_COMPRESSION_zTXt;
    entry.key = keyword.data();
    entry.text = bytes.data();
    (isLatin1 ? entry.text_length : entry.itxt_length) = bytes.size();
    png_set_text(png, info, &entry, 1);
}

PngInterlacing::PngInterlacing(bool isOn)
    : ClonedProperty(isOn), PngCustomProperty(PngPropertyIndex::Interlacing, 0) {
    giveName(*this, {.name = pngPropertyNameTexts[PngPropertyIndex::Interlacing], .flagB = 1});
}

void PngInterlacing::writeToPng(png_structp png, png_infop info) const {
    png_set_IHDR(png, info, png_get_image_width(png, info), png_get_image_height(png, info),
                 png_get_bit_depth(png, info), png_get_color_type(png, info),
                 value() ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_BASE,
                 PNG_FILTER_TYPE_BASE);
}

PngDensity::PngDensity(double x, double y, DensityUnits units) : ClonedProperty(x, y, units) {
    giveName(*this, {.name = 11107});
}

PngTransparency::PngTransparency(TransparencyKind kind) : ClonedProperty(kind) {
    giveName(*this, {.name = 11103, .flagB = 1});
}

TransparencyKind PngTransparency::kindOf(int colorType) {
    switch (colorType) {
    case PNG_COLOR_TYPE_GRAY:
        return TransparencyKind::GrayTable;
    case PNG_COLOR_TYPE_RGB:
        return TransparencyKind::Colors;
    case PNG_COLOR_TYPE_PALETTE:
        return TransparencyKind::PaletteAlpha;
    default:
        return TransparencyKind::AlphaChannel;
    }
}

PngBackground::PngBackground() : ClonedProperty(ColorCode::Background) {
    giveName(*this, {.name = 11135, .flagB = 1});
}

PngCompressionType::PngCompressionType(int level, int nameText)
    : ClonedProperty(PropertyId::CodecSpecific, PropertyValue::Choice), m_level(level) {
    giveName(*this, {.name = nameText, .usage = PropertyUsage::Encoding});
}

PngCompression::PngCompression(int level) : ClonedProperty(PropertyId::Compression) {
    giveName(*this, {.name = 11173, .usage = PropertyUsage::Encoding});
    int nameText = 11175;
    for (int choice : {0, 1, 3, 6, 9}) {
        const PngCompressionType type(choice, nameText);
        add(&type);
        nameText += 2;
    }
    selectLevel(6);
    selectLevel(level);
}

void PngCompression::selectLevel(int level) {
    for (int i = 0; i < count(); ++i)
        if (const auto* const type = dynamic_cast<const PngCompressionType*>(member(i));
            type && type->level() == level)
            setSelection(i);
}

int PngCompression::level() const {
    const auto* const type = dynamic_cast<const PngCompressionType*>(member(selection()));
    return type ? type->level() : 6;
}

void pngFileProperties(FormatCodecPropertySetIterator& list, const PngReader& reader, PngTexts texts) {
    png_structp const png = reader.png();
    png_infop const info = reader.info();
    const int colorType = png_get_color_type(png, info);
    const int bitDepth = png_get_bit_depth(png, info);
    const auto has = [&](png_uint_32 chunk) { return png_get_valid(png, info, chunk) != 0; };

    if (colorType & PNG_COLOR_MASK_ALPHA || has(PNG_INFO_tRNS)) list.add(transparencyOf(png, info));
    if (double gamma; png_get_gAMA(png, info, &gamma)) list.add(PngGamma(gamma));
    if (const PngDensity density = densityOf(png, info); density.isKnown()) list.add(density);
    if (has(PNG_INFO_bKGD)) list.add(backgroundOf(png, info));
    if (int intent; png_get_sRGB(png, info, &intent)) list.add(PngSRGB(intent));
    int unit;
    if (double width, height; png_get_sCAL(png, info, &unit, &width, &height))
        list.add(PngScale(width, height, unit));
    if (png_int_32 x, y; png_get_oFFs(png, info, &x, &y, &unit)) list.add(PngPageOffset(x, y, unit));
    if (has(PNG_INFO_hIST)) list.add(PngHistogram());
    if (!(colorType & PNG_COLOR_MASK_COLOR) && (has(PNG_INFO_sBIT) || bitDepth < 8)) {
        png_color_8p bits = nullptr;
        list.add(PngGraySignificantBits(png_get_sBIT(png, info, &bits) ? bits->gray : bitDepth));
    }
    if (png_get_interlace_type(png, info) != PNG_INTERLACE_NONE) list.add(PngInterlacing(true));
    addTexts(list, png, info, texts);
}

void pngWritableProperties(FormatCodecPropertySetIterator& list, int colorType) {
    list.add(PngTransparency(PngTransparency::kindOf(colorType)));
    list.add(PngCompression());
    list.add(PngGamma());
    list.add(PngDensity());
    list.add(PngScale());
    list.add(PngPageOffset());
    list.add(PngText(PngPropertyIndex::LastText, AsciiStringBuffer()));
    for (unsigned index = PngPropertyIndex::FirstText; index < PngPropertyIndex::LastText; ++index)
        list.add(PngText(index, AsciiStringBuffer()));
    list.add(PngBackground());
    list.add(PngSRGB());
    if (colorType == PNG_COLOR_TYPE_GRAY) list.add(PngGraySignificantBits());
    list.add(PngInterlacing());
}

void pngWriteProperty(const FormatCodecPropertyInterface& property, png_structp png, png_infop info) {
    if (const auto* const custom = dynamic_cast<const PngCustomProperty*>(&property)) {
        custom->writeToPng(png, info);
    } else if (const auto* const compression = dynamic_cast<const PngCompression*>(&property)) {
        png_set_compression_level(png, compression->level());
    } else if (const auto* const density = dynamic_cast<const FormatCodecDensity*>(&property)) {
        writeDensity(*density, png, info);
    } else if (const auto* const transparency = dynamic_cast<const FormatCodecTransparency*>(&property)) {
        writeTransparency(*transparency, png, info);
    } else if (const auto* const background = dynamic_cast<const FormatCodecColorProperty*>(&property)) {
        writeBackground(*background, png, info);
    }
}

} // namespace Pictor
