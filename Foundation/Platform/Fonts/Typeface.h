// The font files of the system, as fontconfig finds and FreeType reads them; both are loaded at the first
// call. Lengths are in the font's own units. Thread-safe. Callers use Font.h.
#pragma once

#include "Platform/Base/Text.h"

#include <optional>
#include <string>
#include <vector>

struct FT_FaceRec_;
struct _FcCharSet;

namespace platform {

class Typeface {
public:
    enum class Format { TrueType, OtherOutlines, Bitmaps };

    struct Metrics {
        int unitsPerEm = 0;
        int cellAscent = 0, cellDescent = 0; // all glyphs fit between them; both are positive
        int externalLeading = 0;
        int typographicAscent = 0, typographicDescent = 0; // the descent is negative
        POINT subscriptSize = {}, subscriptOffset = {}, superscriptSize = {}, superscriptOffset = {};
    };

    struct Glyph {
        int advance;
        RECT box; // from the origin, with y upwards
    };

    // The faces live as long as the process.
    static const std::vector<const Typeface*>& installed();
    // Returns the best substitute for a family that is not installed; null only when there are no fonts. With
    // a character, faces that have it are better than all others.
    static const Typeface* match(const TCHAR* family, int weight, bool isItalic, TCHAR character = 0);

    // Returns the face's own spelling, or null when the family is none of its names.
    const CString* findFamilyName(const TCHAR* family) const;
    bool hasCharacter(TCHAR character) const;
    std::vector<BYTE> characterSets() const;
    std::optional<Metrics> metrics() const;                  // none without outlines
    std::optional<std::vector<BYTE>> table(DWORD tag) const; // the tag's first letter in its highest byte
    unsigned glyphIndex(TCHAR character) const;              // 0 when it is missing
    std::optional<Glyph> glyph(TCHAR character) const;

    std::vector<CString> families;       // at least one
    std::vector<CString> listedFamilies; // without those that are translations
    int weight = 400;
    bool isItalic = false;
    Format format = Format::TrueType;

private:
    friend class TypefaceCatalog;
    FT_FaceRec_* open() const;

    std::string m_path;
    int m_index = 0;
    const _FcCharSet* m_characters = nullptr;
    mutable std::optional<FT_FaceRec_*> m_face;
};

} // namespace platform
