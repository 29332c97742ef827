// Fonts: which are installed, and how their text measures. Nothing is drawn, and nothing is hinted. A family
// that is not installed is replaced by a similar one, whose name GetTextFaceW returns. A context in which no
// font was selected has the stock SYSTEM_FONT. Measurements fail when the system has no font with outlines.
#pragma once

#include "Platform/Base/Text.h"
#include "Platform/Graphics/DeviceContext.h"

#include <functional>
#include <optional>
#include <vector>

inline constexpr int LF_FACESIZE = 32; // with the terminating zero
enum : LONG { FW_NORMAL = 400, FW_BOLD = 700 };
enum : BYTE { ANSI_CHARSET = 0, DEFAULT_CHARSET = 1, SYMBOL_CHARSET = 2 };
inline constexpr BYTE OUT_TT_ONLY_PRECIS = 7;
inline constexpr BYTE NONANTIALIASED_QUALITY = 3;

struct LOGFONTW {
    LONG lfHeight; // of the cell; negative: of the characters; 0: a usual size
    LONG lfWidth, lfEscapement, lfOrientation, lfWeight;
    BYTE lfItalic, lfUnderline, lfStrikeOut, lfCharSet, lfOutPrecision, lfClipPrecision, lfQuality,
        lfPitchAndFamily;
    TCHAR lfFaceName[LF_FACESIZE]; // begins with '@' for vertical writing
};
static_assert(sizeof(LOGFONTW) == 92);

// Fonts with other outlines have the type 0.
enum : DWORD { RASTER_FONTTYPE = 1, TRUETYPE_FONTTYPE = 4 };
// Reports each family once, or each style of the family that the filter names, in each of its character sets
// (DEFAULT_CHARSET) or in the one named. It stops when `report` returns false.
void EnumFontFamiliesExW(const LOGFONTW& filter,
                         const std::function<bool(const LOGFONTW& font, DWORD type)>& report);

namespace platform {
// Returns `family` if it is installed, or if the font that replaces it has the character. Otherwise returns
// an installed family that has it, if there is one.
CString familyWith(TCHAR character, const CString& family);
} // namespace platform

using HFONT = HGDIOBJ;
HFONT CreateFontIndirectW(const LOGFONTW* description);        // end it with DeleteObject
int GetObjectW(HGDIOBJ font, int size, LOGFONTW* description); // returns the bytes written, 0 on failure

enum : int { ANSI_VAR_FONT = 12, SYSTEM_FONT = 13, DEFAULT_GUI_FONT = 17 };
HGDIOBJ GetStockObject(int which); // null for any other

class CFont : public CGdiObject {
public:
    BOOL CreateFontIndirect(const LOGFONTW* description) { return Attach(CreateFontIndirectW(description)); }
};

struct NONCLIENTMETRICSW {
    UINT cbSize;
    int iBorderWidth, iScrollWidth, iScrollHeight, iCaptionWidth, iCaptionHeight;
    LOGFONTW lfCaptionFont;
    int iSmCaptionWidth, iSmCaptionHeight;
    LOGFONTW lfSmCaptionFont;
    int iMenuWidth, iMenuHeight;
    LOGFONTW lfMenuFont, lfStatusFont, lfMessageFont;
    int iPaddedBorderWidth;
};
static_assert(sizeof(NONCLIENTMETRICSW) == 504);

// Fills a LOGFONTW, or the fonts of a NONCLIENTMETRICSW, whose size is `size`.
enum : UINT { SPI_GETICONTITLELOGFONT = 0x1F, SPI_GETNONCLIENTMETRICS = 0x29 };
BOOL SystemParametersInfoW(UINT action, UINT size, void* record);

// The language and country of the system, from the environment; 1033 (American English) when it names none.
DWORD GetSystemDefaultLCID();

// All that follow are about the font that is selected in the context, in logical units.

struct TEXTMETRICW {
    LONG tmHeight, tmAscent, tmDescent;
    LONG tmInternalLeading; // the part of the height beyond that of the characters
    LONG tmExternalLeading;
};

struct OUTLINETEXTMETRICW {
    TEXTMETRICW otmTextMetrics;
    int otmAscent, otmDescent; // typographic; the descent is negative
    POINT otmptSubscriptSize, otmptSubscriptOffset, otmptSuperscriptSize, otmptSuperscriptOffset;
};

struct GLYPHMETRICS {
    UINT gmBlackBoxX, gmBlackBoxY;
    POINT gmptGlyphOrigin; // the box's upper left corner, with y upwards from the baseline
    int gmCellIncX;
};

CString GetTextFaceW(HDC dc); // empty on failure
BOOL GetTextMetricsW(HDC dc, TEXTMETRICW* metrics);
BOOL GetOutlineTextMetricsW(HDC dc, OUTLINETEXTMETRICW* metrics);
BOOL GetGlyphOutlineW(HDC dc, TCHAR character, GLYPHMETRICS* metrics);
BOOL GetTextExtentPoint32W(HDC dc, const TCHAR* text, int length, SIZE* size);
inline constexpr WORD MissingGlyph = 0xFFFF;
std::vector<WORD> GetGlyphIndicesW(HDC dc, const TCHAR* text, int length); // one for each unit
// A table of the font's file; `tag` has its first letter in the lowest byte.
std::optional<std::vector<BYTE>> GetFontData(HDC dc, DWORD tag);
