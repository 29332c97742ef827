/*
 * Answers questions about fonts and text measurements from the installed typefaces. A LOGFONTW
 * becomes a `Font`, whose constructor looks up the typeface once and fixes the factor from font
 * units to logical units. The functions that take a context fetch its font through `selectedFont`,
 * or through `measurableFont` where metrics are needed, and scale what the typeface reports. Stock
 * fonts are made on first use and shared. `familyWith` needs no context and keeps its own table of
 * substitutes behind a mutex.
 */
#include "Platform/Fonts/Font.h"

#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Fonts/Typeface.h"
#include "Platform/System/Locales.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>
#include <set>

using platform::Typeface;

namespace {

// Negative, so it is the height of the characters and not of the cell. It also replaces a height
// of 0.
constexpr LONG usualHeight = -12;

void setFaceName(LOGFONTW& description, const CString& name) {
    // Cut to 31 units, which leaves room for the terminating zero; wcscpy_s does not accept a
    // longer text.
    wcscpy_s(description.lfFaceName, LF_FACESIZE, name.Left(LF_FACESIZE - 1));
}

CString faceNameOf(const LOGFONTW& description) {
    const TCHAR* const name = description.lfFaceName;
    // The search stops at the end of the array, so a name that fills all 32 units without a zero
    // is read correctly.
    return CString(name, int(std::find(name, name + LF_FACESIZE, 0) - name));
}

struct Font final : platform::GdiObject {
    explicit Font(const LOGFONTW& given) : description(given) {
        const CString wanted = faceNameOf(given);
        // The '@' for vertical writing is not part of the family name. It is left out of the
        // lookup and put back in front of the name found.
        const int familyStart = wanted[0] == u'@' ? 1 : 0;
        face = Typeface::match(wanted.Mid(familyStart), given.lfWeight, given.lfItalic);
        if (!face) return;
        // Null means that the typeface only stands in for the wanted family, and then its own
        // first family name is reported.
        const CString* const family = face->findFamilyName(wanted.Mid(familyStart));
        name = wanted.Left(familyStart) + (family ? *family : face->families.front());
        units = face->metrics();
        // Without metrics the font still has a name and glyph indices, but `measurableFont`
        // refuses it.
        if (!units) return;
        const double height = given.lfHeight ? given.lfHeight : usualHeight;
        // A positive height covers ascent and descent, a negative one the em square. With 1860 +
        // 460 units in the cell and 2048 per em, a height of 23.2 would give a factor of 0.01, and
        // -12 gives about 0.0059.
        scale = height > 0 ? height / (units->cellAscent + units->cellDescent) : -height / units->unitsPerEm;
    }

    // A quarter of the range, so that sums of lengths fit.
    LONG scaled(double length) const {
        // Clamped before the cast, because converting a double beyond the range of the integer is
        // undefined.
        return LONG(std::clamp<double>(std::round(length * scale), INT32_MIN / 4, INT32_MAX / 4));
    }
    POINT scaled(POINT point) const { return {scaled(point.x), scaled(point.y)}; }

    const LOGFONTW description;
    const Typeface* face = nullptr;
    CString name;
    std::optional<Typeface::Metrics> units;
    double scale = 0;
};

LOGFONTW interfaceFont(LONG height, LONG weight) {
    LOGFONTW description = {};
    description.lfHeight = height;
    description.lfWeight = weight;
    description.lfCharSet = DEFAULT_CHARSET;
    // Stores the name of an installed family instead of the generic one. If nothing matches, the
    // name stays empty.
    if (const Typeface* const face = Typeface::match(u"sans-serif", FW_NORMAL, /*isItalic=*/false))
        setFaceName(description, face->families.front());
    return description;
}

struct StockFonts {
    static std::shared_ptr<Font> make(LONG height, LONG weight) {
        const auto font = std::make_shared<Font>(interfaceFont(height, weight));
        platform::registerGdiObject(font, platform::GdiLifetime::Stock);
        return font;
    }

    const std::shared_ptr<Font> variable = make(12, FW_NORMAL), system = make(16, FW_BOLD),
                                gui = make(-11, FW_NORMAL);
};

const StockFonts& stockFonts() {
    // Built by the first caller; the language makes other threads wait until the fonts are
    // complete.
    static const NeverDestroyed<StockFonts> fonts;
    return *fonts;
}

// Null for no context, for a selected object that is not a `Font`, and for a font without a
// typeface. Callers need to check only this one result.
const Font* selectedFont(HDC dc) {
    if (!dc) return nullptr;
    const Font* const font =
        dc->state.font ? dynamic_cast<const Font*>(dc->state.font.get()) : stockFonts().system.get();
    return font && font->face ? font : nullptr;
}

const Font* measurableFont(HDC dc) {
    const Font* const font = selectedFont(dc);
    return font && font->units ? font : nullptr;
}

DWORD typeOf(const Typeface& face) {
    switch (face.format) {
    case Typeface::Format::TrueType:
        return TRUETYPE_FONTTYPE;
    case Typeface::Format::Bitmaps:
        return RASTER_FONTTYPE;
    default:
        return 0;
    }
}

} // namespace

void EnumFontFamiliesExW(const LOGFONTW& filter, const std::function<bool(const LOGFONTW&, DWORD)>& report) {
    const CString wanted = faceNameOf(filter);
    const int familyStart = wanted[0] == u'@' ? 1 : 0;
    // Used only when no family is named. Regular and bold faces then share one report, but a
    // family that has both outline and bitmap faces is reported once for each type. With a named
    // family each face is reported as a style of its own.
    std::set<std::tuple<CString, BYTE, DWORD>> reported;
    for (const Typeface* const face : Typeface::installed()) {
        std::vector<CString> families;
        if (wanted.IsEmpty())
            families = face->listedFamilies;
        else if (const CString* const family = face->findFamilyName(wanted.Mid(familyStart)))
            families = {*family};
        for (const CString& family : families) {
            if (family.GetLength() >= LF_FACESIZE) continue; // nobody could ask for it
            LOGFONTW font = {};
            setFaceName(font, wanted.Left(familyStart) + family);
            // Without a named family the entry stands for the whole family, so it gets normal
            // weight and is upright.
            font.lfWeight = wanted.IsEmpty() ? FW_NORMAL : face->weight;
            font.lfItalic = !wanted.IsEmpty() && face->isItalic;
            for (const BYTE characterSet : face->characterSets()) {
                if (filter.lfCharSet != DEFAULT_CHARSET && filter.lfCharSet != characterSet) continue;
                if (wanted.IsEmpty() && !reported.emplace(family, characterSet, typeOf(*face)).second)
                    continue;
                font.lfCharSet = characterSet;
                if (!report(font, typeOf(*face))) return;
            }
        }
    }
}

CString platform::familyWith(TCHAR character, const CString& family) {
    struct Substitutes {
        const Typeface* usual = nullptr;
        const Typeface* last = nullptr; // has most of the other characters, too
    };
    static NeverDestroyed<std::map<CString, Substitutes>> known;
    // Guards the table and the pointers in it, and stays locked during the search for a
    // substitute.
    static constinit std::mutex mutex;

    const std::lock_guard lock(mutex);
    auto& [usual, last] = (*known)[family];
    if (!usual) usual = Typeface::match(family, FW_NORMAL, /*isItalic=*/false);
    const auto hasCharacter = [character](const Typeface* face) { return face->hasCharacter(character); };
    // The name is kept if nothing matches at all, if the family is installed, or if its usual
    // replacement has the character.
    if (!usual || usual->findFamilyName(family) || hasCharacter(usual)) return family;
    // If no installed typeface has the character, the remembered substitute is not given up for
    // it.
    if (std::ranges::none_of(Typeface::installed(), hasCharacter)) return family;
    // The last substitute is kept as long as it has the character, so neighbouring characters tend
    // to share one family and a new search is rare.
    if (!last || !hasCharacter(last))
        last = Typeface::match(family, FW_NORMAL, /*isItalic=*/false, character);
    return last->families.front();
}

HFONT CreateFontIndirectW(const LOGFONTW* description) {
    if (!description) return nullptr;
    const auto font = std::make_shared<Font>(*description);
    // The handle is a bare pointer that owns nothing; the registration has to hold the font once
    // the local pointer is gone.
    platform::registerGdiObject(font);
    return font.get();
}

int GetObjectW(HGDIOBJ handle, int size, LOGFONTW* description) {
    // A handle of another kind gives null here and so a result of 0. The description returned is
    // the one given at creation, not that of a substitute.
    const auto font = std::dynamic_pointer_cast<Font>(platform::findGdiObject(handle));
    if (!font || !description || size < int(sizeof *description)) return 0;
    *description = font->description;
    return sizeof *description;
}

HGDIOBJ GetStockObject(int which) {
    switch (which) {
    case ANSI_VAR_FONT:
        return stockFonts().variable.get();
    case SYSTEM_FONT:
        return stockFonts().system.get();
    case DEFAULT_GUI_FONT:
        return stockFonts().gui.get();
    default:
        return nullptr;
    }
}

BOOL SystemParametersInfoW(UINT action, UINT size, void* record) {
    const LOGFONTW font = interfaceFont(usualHeight, FW_NORMAL);
    // The size has to match the structure exactly; otherwise the call ends in
    // ERROR_INVALID_PARAMETER.
    if (action == SPI_GETICONTITLELOGFONT && size == sizeof font) {
        *static_cast<LOGFONTW*>(record) = font;
        return true;
    }
    if (action == SPI_GETNONCLIENTMETRICS && size == sizeof(NONCLIENTMETRICSW)) {
        NONCLIENTMETRICSW& metrics = *static_cast<NONCLIENTMETRICSW*>(record);
        // Only the five fonts are written. The other fields keep what the caller put there.
        metrics.lfCaptionFont = metrics.lfSmCaptionFont = metrics.lfMenuFont = metrics.lfStatusFont =
            metrics.lfMessageFont = font;
        return true;
    }
    SetLastError(ERROR_INVALID_PARAMETER);
    return false;
}

DWORD GetSystemDefaultLCID() { return platform::userLocale().id; }

CString GetTextFaceW(HDC dc) {
    const Font* const font = selectedFont(dc);
    return font ? font->name : CString();
}

BOOL GetTextMetricsW(HDC dc, TEXTMETRICW* metrics) {
    const Font* const font = measurableFont(dc);
    if (!font) return false;
    const Typeface::Metrics& units = *font->units;
    metrics->tmHeight = font->scaled(units.cellAscent + units.cellDescent);
    metrics->tmAscent = font->scaled(units.cellAscent);
    // Taken as a difference so that ascent and descent add up to the height. At a factor of 0.01,
    // 1860 and 460 units would round to 19 and 5, but the height of 2320 rounds to 23, so the
    // descent becomes 4.
    metrics->tmDescent = metrics->tmHeight - metrics->tmAscent;
    metrics->tmInternalLeading = metrics->tmHeight - font->scaled(units.unitsPerEm);
    metrics->tmExternalLeading = font->scaled(units.externalLeading);
    return true;
}

BOOL GetOutlineTextMetricsW(HDC dc, OUTLINETEXTMETRICW* metrics) {
    if (!GetTextMetricsW(dc, &metrics->otmTextMetrics)) return false;
    // Cannot be null, since GetTextMetricsW has just succeeded with the same font.
    const Font& font = *measurableFont(dc);
    metrics->otmAscent = font.scaled(font.units->typographicAscent);
    metrics->otmDescent = font.scaled(font.units->typographicDescent);
    metrics->otmptSubscriptSize = font.scaled(font.units->subscriptSize);
    metrics->otmptSubscriptOffset = font.scaled(font.units->subscriptOffset);
    metrics->otmptSuperscriptSize = font.scaled(font.units->superscriptSize);
    metrics->otmptSuperscriptOffset = font.scaled(font.units->superscriptOffset);
    return true;
}

BOOL GetGlyphOutlineW(HDC dc, TCHAR character, GLYPHMETRICS* metrics) {
    const Font* const font = measurableFont(dc);
    const std::optional<Typeface::Glyph> glyph = font ? font->face->glyph(character) : std::nullopt;
    if (!glyph) return false;
    // Its y axis points upwards, so the height is top minus bottom. Subtracting as doubles avoids
    // integer overflow.
    const RECT& box = glyph->box;
    *metrics = {UINT(font->scaled(double(box.right) - box.left)),
                UINT(font->scaled(double(box.top) - box.bottom)), font->scaled(POINT{box.left, box.top}),
                font->scaled(glyph->advance)};
    return true;
}

BOOL GetTextExtentPoint32W(HDC dc, const TCHAR* text, int length, SIZE* size) {
    TEXTMETRICW metrics;
    if (!GetTextMetricsW(dc, &metrics)) return false;
    const Font& font = *measurableFont(dc);
    // Advances are added in font units and rounded once. At a factor of 0.01, three advances of
    // 1234 give 37; rounded one by one they would give 36. Characters without a glyph add nothing.
    double width = 0;
    for (int i = 0; i < length; ++i)
        if (const std::optional<Typeface::Glyph> glyph = font.face->glyph(text[i])) width += glyph->advance;
    *size = {font.scaled(width), metrics.tmHeight};
    return true;
}

std::vector<WORD> GetGlyphIndicesW(HDC dc, const TCHAR* text, int length) {
    const Font* const font = selectedFont(dc);
    std::vector<WORD> indices;
    for (int i = 0; i < length; ++i) {
        // Index 0 stands for a missing glyph and becomes `MissingGlyph`. Without a font all
        // entries do, so the result still has one entry per unit.
        const unsigned index = font ? font->face->glyphIndex(text[i]) : 0;
        indices.push_back(index ? WORD(index) : MissingGlyph);
    }
    return indices;
}

std::optional<std::vector<BYTE>> GetFontData(HDC dc, DWORD tag) {
    const Font* const font = selectedFont(dc);
    // The bytes are reversed to put the first letter highest: "head" arrives as 0x64616568 and is
    // looked up as 0x68656164.
    return font ? font->face->table(__builtin_bswap32(tag)) : std::nullopt;
}
