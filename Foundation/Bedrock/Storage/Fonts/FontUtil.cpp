#include "Bedrock/Storage/Fonts/FontUtil.h"

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Storage/Fonts/FontMeasuringDC.h"
#include "Bedrock/Storage/Fonts/FontNameTable.h"

#include <algorithm>

namespace {

struct Substitute {
    TCHAR last;
    const TCHAR* font;
};

constexpr Substitute substitutes[] = {
#define SUBSTITUTE(last, font) {last, font},
#include "Bedrock/Storage/Fonts/FontSubstitutes.def"
#undef SUBSTITUTE
};
static_assert(std::ranges::is_sorted(substitutes, {}, &Substitute::last) &&
              std::end(substitutes)[-1].last == 0xFFFF);

struct CharsetInfo {
    bool isSymbol = false;
    FontFamilyNames names;
};

struct FontFacts {
    vmk::Map<AString, CharsetInfo> charsetInfos;
    vmk::Map<AString, FontRatio> ratios;
};

CharsetInfo examine(const AString& name) {
    CharsetInfo info;
    LOGFONTW filter;
    if (!FontUtil::initLogFont(&filter, name, 0)) return info;
    FontUtil::enumSupportedFonts(
        &filter, [&](const LOGFONTW& font, bool*) { info.isSymbol |= font.lfCharSet == SYMBOL_CHARSET; });
    if (name.isEmpty()) return info;
    FontMeasuringDC dc;
    dc.selectFont(name);
    if (const auto table = GetFontData(dc, FontNameTable::Tag))
        info.names =
            FontNameTable::readFamilyNames(*table, GetSystemDefaultLCID(), name[0] == u'@' ? u"@" : u"");
    return info;
}

template <class Fact>
const Fact& cached(vmk::Map<AString, Fact>& cache, const AString& name, Fact (*find)(const AString&)) {
    if (cache.find(name) == cache.end()) cache.insert({name, find(name)});
    return cache.find(name)->second;
}

const CharsetInfo& charsetInfoOf(const AString& name) {
    return cached(sharedInstance<FontFacts>().charsetInfos, name, examine);
}

bool isWithin(TCHAR unit, TCHAR first, TCHAR last) { return unit >= first && unit <= last; }

} // namespace

void FontUtil::enumSupportedFonts(const LOGFONTW* filter, const FontCallback& callback) {
    if (!filter || !callback) return;
    const bool allowsOpenType = DebugModes::New2016Text_AllowOTF.isSet();
    EnumFontFamiliesExW(*filter, [&](const LOGFONTW& font, DWORD type) {
        bool stop = false;
        if (allowsOpenType ? !(type & RASTER_FONTTYPE) : type == TRUETYPE_FONTTYPE) callback(font, &stop);
        return !stop;
    });
}

void FontUtil::enumAllFonts(Arr<AString>* fonts, BYTE charSet) {
    if (!fonts) return dbgWarn("Missing pAllFonts argument");
    LOGFONTW filter = {};
    filter.lfCharSet = charSet;
    vmk::Set<AString> names;
    enumSupportedFonts(&filter, [&](const LOGFONTW& font, bool*) { names.insert(font.lfFaceName); });
    fonts->clear();
    for (const AString& name : names) fonts->appendOne(name);
}

bool FontUtil::isFontAvailable(const AString& name) {
    LOGFONTW filter;
    bool isAvailable = false;
    if (initLogFont(&filter, name, 0))
        enumSupportedFonts(&filter, [&](const LOGFONTW&, bool* stop) { *stop = isAvailable = true; });
    return isAvailable;
}

const AString& FontUtil::getEnglishNameOfFont(const AString& name) {
    return charsetInfoOf(name).names.english;
}
const AString& FontUtil::getNameOfFontInCurrentLocale(const AString& name) {
    return charsetInfoOf(name).names.local;
}
const Arr<AString>& FontUtil::getAllNamesOfFont(const AString& name) { return charsetInfoOf(name).names.all; }
bool FontUtil::isFontASymbolFont(const AString& name) { return charsetInfoOf(name).isSymbol; }

const FontRatio& FontUtil::getFontRatio(const AString& name) {
    return cached(sharedInstance<FontFacts>().ratios, name, FontRatio::measure);
}

AString FontUtil::getSubstituteFontName(TCHAR character) {
    return std::ranges::lower_bound(substitutes, character, {}, &Substitute::last)->font;
}

void FontUtil::findCharactersMissingInFont(const AString& font, BYTE charSet, const AString& text,
                                           const SubstituteCallback& callback) {
    if (text.isEmpty()) return;
    FontMeasuringDC dc;
    const std::vector<WORD> glyphs = dc.selectFont(font)
                                         ? GetGlyphIndicesW(dc, text, text.getLength())
                                         : std::vector(std::size_t(text.getLength()), MissingGlyph);
    for (int i = 0; i < text.getLength(); ++i) {
        const TCHAR unit = text[i];
        const bool isExtendedLatin = isWithin(unit, 0x0080, 0x024F);
        const BYTE ownCharSet = isExtendedLatin ? BYTE(ANSI_CHARSET) : charSet;
        if (glyphs[std::size_t(i)] != MissingGlyph) {
            if (ownCharSet != charSet) callback(i, font, ownCharSet);
        } else if (isWithin(unit, 0xE000, 0xF8FF)) {
            dbgWarn("Private Use Area character, not able to substitute.");
        } else if (isWithin(unit, 0xD800, 0xDFFF)) {
            dbgWarn("Non-BMP character, not implemented.");
        } else if (unit >= u' ') {
            callback(i, platform::familyWith(unit, getSubstituteFontName(unit).astr()), ownCharSet);
        }
    }
}

bool FontUtil::initLogFont(LOGFONTW* description, const AString& faceName, LONG height, bool bold,
                           bool italic, bool underline) {
    *description = {};
    description->lfHeight = height;
    description->lfWeight = bold ? FW_BOLD : FW_NORMAL;
    description->lfItalic = italic;
    description->lfUnderline = underline;
    description->lfCharSet = DEFAULT_CHARSET;
    description->lfOutPrecision = OUT_TT_ONLY_PRECIS;
    if (faceName.getLength() < LF_FACESIZE)
        return wcscpy_s(description->lfFaceName, LF_FACESIZE, faceName) == 0;
    dbgWarn("Font name too long");
    return false;
}

bool useMTextHeight_DEBUG_MODE() {
    return DebugModes::New2016Text_MTextHeight.isSet() || !DebugModes::New2016Text_NOT_MTextHeight.isSet();
}
