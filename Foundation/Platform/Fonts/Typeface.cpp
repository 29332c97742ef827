/*
 * Lists the system's faces once from fontconfig and answers detailed questions about a face
 * through FreeType, which opens it on first use. The catalog takes names, weight, slant, format
 * and characters from fontconfig's patterns, so listing and matching open no FreeType face here.
 * match() describes the wanted font in a pattern, lets fontconfig choose, and maps the choice back
 * to a catalog entry by file and index. Character sets, metrics, tables and glyphs go through
 * open(), whose cached face is shared by all callers and therefore used under g_freeType.
 */
#include "Platform/Fonts/Typeface.h"

#include "Platform/Base/LazyLibrary.h"
#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Base/Utf8.h"

#include <algorithm>
#include <fontconfig/fontconfig.h>
#include <freetype/freetype.h>
#include <freetype/tttables.h>
#include <map>
#include <memory>
#include <mutex>

namespace {

// FreeType comes along with fontconfig.
struct FontLibraries : platform::LazyLibrary {
    FontLibraries() : LazyLibrary("libfontconfig.so.1") {
        // The order matters: without the library no function may be called, and a failed step
        // leaves isReady false, which makes the catalog empty.
        isReady = isLoaded() && FcInit() && FT_Init_FreeType(&freeType) == 0;
    }
    LAZY_FUNCTION(FcInit);
    LAZY_FUNCTION(FcConfigGetFonts);
    LAZY_FUNCTION(FcConfigSubstitute);
    LAZY_FUNCTION(FcDefaultSubstitute);
    LAZY_FUNCTION(FcFontMatch);
    LAZY_FUNCTION(FcPatternCreate);
    LAZY_FUNCTION(FcPatternDestroy);
    LAZY_FUNCTION(FcCharSetCreate);
    LAZY_FUNCTION(FcCharSetAddChar);
    LAZY_FUNCTION(FcCharSetCopy);
    LAZY_FUNCTION(FcCharSetDestroy);
    LAZY_FUNCTION(FcCharSetHasChar);
    LAZY_FUNCTION(FcPatternAddBool);
    LAZY_FUNCTION(FcPatternAddCharSet);
    LAZY_FUNCTION(FcPatternAddInteger);
    LAZY_FUNCTION(FcPatternAddString);
    LAZY_FUNCTION(FcPatternGetBool);
    LAZY_FUNCTION(FcPatternGetCharSet);
    LAZY_FUNCTION(FcPatternGetInteger);
    LAZY_FUNCTION(FcPatternGetString);
    LAZY_FUNCTION(FcWeightFromOpenType);
    LAZY_FUNCTION(FcWeightToOpenType);
    LAZY_FUNCTION(FT_Init_FreeType);
    LAZY_FUNCTION(FT_New_Face);
    LAZY_FUNCTION(FT_Select_Charmap);
    LAZY_FUNCTION(FT_Get_Char_Index);
    LAZY_FUNCTION(FT_Get_Sfnt_Table);
    LAZY_FUNCTION(FT_Load_Glyph);
    LAZY_FUNCTION(FT_Load_Sfnt_Table);

    FT_Library freeType = nullptr;
    bool isReady = false;
};

// The first call loads the libraries; the language lets concurrent first callers wait until the
// constructor is done.
const FontLibraries& libraries() {
    static const FontLibraries loaded;
    return loaded;
}

constinit std::mutex g_freeType; // its faces are not thread-safe

// A property can hold several values, counted by index. Past the last one the result is null,
// which ends the family loop in add(). The text belongs to the pattern and must not outlive it.
const char* textOf(FcPattern* font, const char* property, int index = 0) {
    FcChar8* text = nullptr;
    const bool isThere = libraries().FcPatternGetString(font, property, index, &text) == FcResultMatch;
    return isThere ? reinterpret_cast<const char*>(text) : nullptr;
}

int numberOf(FcPattern* font, const char* property, int otherwise) {
    // A failed lookup leaves the variable untouched, so the caller's default comes back.
    libraries().FcPatternGetInteger(font, property, 0, &otherwise);
    return otherwise;
}

// The table belongs to the face; null when the font has none.
const TT_OS2* os2TableOf(FT_Face face) {
    return static_cast<const TT_OS2*>(libraries().FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
}

bool hasSymbolEncoding(FT_Face face) {
    return face->charmap && face->charmap->encoding == FT_ENCODING_MS_SYMBOL;
}

} // namespace

namespace platform {

// Owns one Typeface per file and index. The pointers in `all` stay valid because map nodes do not
// move and nothing is added after construction.
class TypefaceCatalog {
public:
    static const TypefaceCatalog& instance() {
        static const NeverDestroyed<TypefaceCatalog> catalog;
        return *catalog;
    }

    TypefaceCatalog() {
        // Without ready libraries the list is null, the loop does not run and the catalog stays
        // empty.
        const FcFontSet* const fonts =
            libraries().isReady ? libraries().FcConfigGetFonts(nullptr, FcSetSystem) : nullptr;
        for (int i = 0; fonts && i < fonts->nfont; ++i) add(fonts->fonts[i]);
        // Follows the map's order, by path and then index, so installed().front() does not depend
        // on fontconfig's order.
        for (const auto& [place, face] : m_faces) all.push_back(&face);
    }

    // A match is a new pattern, not one from the font list, so it is recognized by its place and
    // not by its address.
    const Typeface* find(FcPattern* font) const {
        const auto found = m_faces.find(placeOf(font));
        return found == m_faces.end() ? nullptr : &found->second;
    }

    std::vector<const Typeface*> all;

private:
    using Place = std::pair<std::string, int>; // a file, and a face in it

    static Place placeOf(FcPattern* font) {
        const char* const path = textOf(font, FC_FILE);
        return {path ? path : "", numberOf(font, FC_INDEX, 0)};
    }

    void add(FcPattern* font) {
        Typeface face;
        const auto languageOf = [font](int family) {
            const char* const language = textOf(font, FC_FAMILYLANG, family);
            return std::string_view(language ? language : "");
        };
        for (int i = 0; const char* const family = textOf(font, FC_FAMILY, i); ++i) {
            face.families.emplace_back(family);
            // A name counts as listed when its language equals that of the first name. With the
            // languages en, ja, en, families gets three names and listedFamilies the first and
            // third.
            if (languageOf(i) == languageOf(0)) face.listedFamilies.emplace_back(family);
        }
        // A face without a name is left out, which keeps the promise that families is never empty.
        if (face.families.empty()) return;
        // fontconfig has its own weight scale: its 80 is 400 in OpenType, and its 200 is 700.
        face.weight = libraries().FcWeightToOpenType(numberOf(font, FC_WEIGHT, FC_WEIGHT_REGULAR));
        // Oblique faces count as italic too.
        face.isItalic = numberOf(font, FC_SLANT, FC_SLANT_ROMAN) != FC_SLANT_ROMAN;
        FcBool hasOutlines = FcFalse;
        libraries().FcPatternGetBool(font, FC_OUTLINE, 0, &hasOutlines);
        const char* const format = textOf(font, FC_FONTFORMAT);
        if (!format || std::string_view(format) != "TrueType") face.format = Typeface::Format::OtherOutlines;
        // Comes after the test of the format, so that a TrueType file without outlines ends up as
        // Bitmaps. A missing outline property counts as no outlines.
        if (!hasOutlines) face.format = Typeface::Format::Bitmaps;
        std::tie(face.m_path, face.m_index) = placeOf(font);
        FcCharSet* characters = nullptr;
        // The pattern owns the set it returns; the copy gives the face a reference of its own.
        if (libraries().FcPatternGetCharSet(font, FC_CHARSET, 0, &characters) == FcResultMatch)
            face.m_characters = libraries().FcCharSetCopy(characters);
        // If two patterns name the same place, the first one stays.
        m_faces.emplace(placeOf(font), std::move(face));
    }

    std::map<Place, Typeface> m_faces;
};

const std::vector<const Typeface*>& Typeface::installed() { return TypefaceCatalog::instance().all; }

const Typeface* Typeface::match(const TCHAR* family, int weight, bool isItalic, TCHAR character) {
    // This also covers libraries that failed to load, since the catalog is then empty; the calls
    // below need them.
    if (installed().empty()) return nullptr;
    const FontLibraries& fc = libraries();
    using Pattern = std::unique_ptr<FcPattern, void (*)(FcPattern*)>;
    const Pattern wanted(fc.FcPatternCreate(), fc.FcPatternDestroy);
    if (!wanted) return nullptr;
    // An empty name adds no family, which leaves the choice to fontconfig's defaults. The
    // converted text lives until the end of the statement, and the pattern keeps its own copy.
    if (*family)
        fc.FcPatternAddString(wanted.get(), FC_FAMILY,
                              reinterpret_cast<const FcChar8*>(utf8(family).c_str()));
    // A weight of 0 or less means regular, 400.
    fc.FcPatternAddInteger(wanted.get(), FC_WEIGHT, fc.FcWeightFromOpenType(weight > 0 ? weight : 400));
    fc.FcPatternAddInteger(wanted.get(), FC_SLANT, isItalic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    // A preference and not a filter: a bitmap font can still be the result.
    fc.FcPatternAddBool(wanted.get(), FC_OUTLINE, FcTrue);
    if (character) {
        const std::unique_ptr<FcCharSet, void (*)(FcCharSet*)> characters(fc.FcCharSetCreate(),
                                                                          fc.FcCharSetDestroy);
        fc.FcCharSetAddChar(characters.get(), character);
        fc.FcPatternAddCharSet(wanted.get(), FC_CHARSET, characters.get()); // which copies it
    }
    // fontconfig requires both substitutions before a match: first the configured rules, such as
    // family aliases, then defaults for whatever is still unset.
    fc.FcConfigSubstitute(nullptr, wanted.get(), FcMatchPattern);
    fc.FcDefaultSubstitute(wanted.get());
    FcResult result = FcResultNoMatch;
    const Pattern best(fc.FcFontMatch(nullptr, wanted.get(), &result), fc.FcPatternDestroy);
    const Typeface* const face = best ? TypefaceCatalog::instance().find(best.get()) : nullptr;
    // The choice may be missing from the catalog, which holds the system set alone. The first
    // installed face then stands in, so the result is not null.
    return face ? face : installed().front();
}

// Searches the translated names too, ignoring case. The result points into families and lives as
// long as the face.
const CString* Typeface::findFamilyName(const TCHAR* family) const {
    const auto found =
        std::ranges::find_if(families, [&](const CString& name) { return name.CompareNoCase(family) == 0; });
    return found == families.end() ? nullptr : &*found;
}

// Asks the catalog's character set and not the FreeType face, so it neither opens the file nor
// takes the lock.
bool Typeface::hasCharacter(TCHAR character) const {
    return m_characters && libraries().FcCharSetHasChar(m_characters, character);
}

// Called with g_freeType locked. Null for a file that cannot be read.
FT_Face Typeface::open() const {
    // An empty optional means not tried yet, a null inside it means that opening failed. The
    // failure is kept, so a broken file is not opened again on each call.
    if (!m_face) {
        FT_Face face = nullptr;
        if (libraries().FT_New_Face(libraries().freeType, m_path.c_str(), m_index, &face) != 0)
            face = nullptr;
        // FreeType selects a Unicode character map by itself. A symbol font may have none, and
        // without this step its glyphs could not be looked up.
        if (face && !face->charmap) libraries().FT_Select_Charmap(face, FT_ENCODING_MS_SYMBOL);
        m_face = face;
    }
    return *m_face;
}

std::vector<BYTE> Typeface::characterSets() const {
    constexpr BYTE ansi = 0, symbol = 2;
    // The code pages of the OS/2 table.
    constexpr struct {
        int bit;
        BYTE characterSet;
    } codePages[] = {{0, ansi}, {1, 238},  {2, 204},  {3, 161},    {4, 162},  {5, 177},
                     {6, 178},  {7, 186},  {8, 163},  {16, 222},   {17, 128}, {18, 134},
                     {19, 129}, {20, 136}, {21, 130}, {31, symbol}};
    const std::lock_guard lock(g_freeType);
    const FT_Face face = open();
    if (!face) return {};
    // A symbol font reports this set alone, whatever its code page bits say.
    if (hasSymbolEncoding(face)) return {symbol};
    std::vector<BYTE> sets;
    // Each set bit adds its character set, in the order of the list. A range of 0x5 has bits 0 and
    // 2 set and gives 0 and 204.
    if (const TT_OS2* const os2 = os2TableOf(face))
        for (const auto& [bit, characterSet] : codePages)
            if (os2->ulCodePageRange1 >> bit & 1) sets.push_back(characterSet);
    // A font without the table, or with none of these bits, still gets one set.
    if (sets.empty()) sets.push_back(ansi);
    return sets;
}

std::optional<Typeface::Metrics> Typeface::metrics() const {
    const std::lock_guard lock(g_freeType);
    const FT_Face face = open();
    if (!face || !FT_IS_SCALABLE(face) || face->units_per_EM == 0) return std::nullopt;
    // Starts from the face's general values. FreeType's descender is negative below the baseline,
    // while cellDescent is positive, hence the sign change.
    Metrics metrics = {.unitsPerEm = face->units_per_EM,
                       .cellAscent = face->ascender,
                       .cellDescent = -face->descender,
                       .typographicAscent = face->ascender,
                       .typographicDescent = face->descender};
    // The OS/2 values replace the general ones together, and only if they describe a cell with
    // some height.
    if (const TT_OS2* const os2 = os2TableOf(face); os2 && os2->usWinAscent + os2->usWinDescent > 0) {
        metrics.cellAscent = os2->usWinAscent;
        metrics.cellDescent = os2->usWinDescent;
        metrics.typographicAscent = os2->sTypoAscender;
        metrics.typographicDescent = os2->sTypoDescender;
        metrics.subscriptSize = {os2->ySubscriptXSize, os2->ySubscriptYSize};
        metrics.subscriptOffset = {os2->ySubscriptXOffset, os2->ySubscriptYOffset};
        metrics.superscriptSize = {os2->ySuperscriptXSize, os2->ySuperscriptYSize};
        metrics.superscriptOffset = {os2->ySuperscriptXOffset, os2->ySuperscriptYOffset};
    }
    const int cellHeight = metrics.cellAscent + metrics.cellDescent;
    if (cellHeight <= 0) return std::nullopt;
    // The leading is what the line height has beyond the cell: a height of 2500 with a cell of
    // 1900 + 500 gives 100, and a height of 2300 gives 0.
    metrics.externalLeading = std::max(0, face->height - cellHeight);
    return metrics;
}

std::optional<std::vector<BYTE>> Typeface::table(DWORD tag) const {
    const std::lock_guard lock(g_freeType);
    const FT_Face face = open();
    FT_ULong size = 0;
    // Without a buffer and with a size of 0, FreeType reports the table's length and copies
    // nothing.
    if (!face || libraries().FT_Load_Sfnt_Table(face, tag, 0, nullptr, &size) != 0) return std::nullopt;
    std::vector<BYTE> bytes(size); // FreeType has compared it with the size of the file
    // An empty table needs no second call and is returned as an empty vector, unlike a missing
    // one.
    if (size > 0 && libraries().FT_Load_Sfnt_Table(face, tag, 0, bytes.data(), &size) != 0)
        return std::nullopt;
    return bytes;
}

unsigned Typeface::glyphIndex(TCHAR character) const {
    const std::lock_guard lock(g_freeType);
    const FT_Face face = open();
    if (!face) return 0;
    constexpr unsigned firstSymbol = 0xF000; // where symbol fonts keep the characters below 256
    const unsigned index = libraries().FT_Get_Char_Index(face, character);
    // The second lookup is for symbol fonts: 0x41 is tried as it is, then as 0xF041. Characters
    // above 0xFF are not shifted.
    if (index != 0 || !hasSymbolEncoding(face) || character > 0xFF) return index;
    return libraries().FT_Get_Char_Index(face, firstSymbol + character);
}

std::optional<Typeface::Glyph> Typeface::glyph(TCHAR character) const {
    // Must come before the lock: glyphIndex() takes the same mutex, which is not recursive. A
    // missing character gives index 0, so the font's replacement glyph is measured.
    const unsigned index = glyphIndex(character);
    const std::lock_guard lock(g_freeType);
    const FT_Face face = open();
    if (!face || libraries().FT_Load_Glyph(face, index, FT_LOAD_NO_SCALE) != 0) return std::nullopt;
    // The slot belongs to the face and the next load overwrites it, so the values are copied out
    // while the lock is held.
    const FT_Glyph_Metrics& found = face->glyph->metrics;
    // The box is left, top, right, bottom. Bearings of 50 and 700 with a size of 600 by 710 give
    // 50, 700, 650, -10.
    return Glyph{int(found.horiAdvance),
                 {LONG(found.horiBearingX), LONG(found.horiBearingY), LONG(found.horiBearingX + found.width),
                  LONG(found.horiBearingY - found.height)}};
}

} // namespace platform
