#include "Bedrock/Storage/Fonts/StockFont.h"

#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Options/Languages/National.h"
#include "Bedrock/Storage/Fonts/FontUtil.h"

namespace {

// By WhichFontRole. A name is cleared once its role has been reported.
constinit const char* g_unreportedRoles[] = {"FontRole_Drawing", "FontRole_DefaultGUI", "FontRole_Icon",
                                             "FontRole_System", "FontRole_Var"};

bool isVerbose() { return FYI::g_FyiFilter & FYI::VerboseNotes; }

} // namespace

constinit bool StockFont::s_bStockDrawingFontIsDefaultGuiFont = false;

int StockFont::getLogFont(LOGFONTW* description) const {
    return GetObjectW(m_hObject, sizeof *description, description);
}

bool StockFont::createStockFont(WhichFontRole role) {
    if (role < FontRole_Drawing || role > FontRole_Var) return false;
    const bool isMade = createForRole(role);
    report(role, isMade);
    return isMade;
}

bool StockFont::createForRole(WhichFontRole role) {
    switch (role) {
    case FontRole_Drawing:
        return createDrawingFont();
    case FontRole_DefaultGUI:
        return Attach(GetStockObject(DEFAULT_GUI_FONT)) || createStockFont(FontRole_System);
    case FontRole_Icon:
        return createStockFontByIconTitleLogFont();
    case FontRole_System:
        return Attach(GetStockObject(SYSTEM_FONT)) || createStockFont(FontRole_Var);
    case FontRole_Var:
        return Attach(GetStockObject(ANSI_VAR_FONT));
    }
    return false;
}

bool StockFont::createDrawingFont() {
    const AString name = getStockDrawingFontFaceName();
    if (s_bStockDrawingFontIsDefaultGuiFont) return createStockFont(FontRole_DefaultGUI);
    StockFont model;
    LOGFONTW description;
    if (!model.createStockFont(FontRole_DefaultGUI) || !model.getLogFont(&description)) return false;
    if (name.getLength() < LF_FACESIZE) wcscpy_s(description.lfFaceName, LF_FACESIZE, name);
    return createFontIndirect(&description);
}

void StockFont::report(WhichFontRole role, bool isMade) const {
    const char* const roleName = std::exchange(g_unreportedRoles[role], nullptr);
    if (!roleName || !isVerbose()) return;
    LOGFONTW font;
    const bool isKnown = isMade && getLogFont(&font);
    FYI::fyiComment(AString().format("StockFont: %s = %s %d", roleName,
                                     isKnown ? font.lfFaceName : u"unavailable",
                                     isKnown ? font.lfHeight : -1));
}

bool StockFont::createStockFontByIconTitleLogFont() {
    LOGFONTW description;
    return SystemParametersInfoW(SPI_GETICONTITLELOGFONT, sizeof description, &description) &&
           createFontIndirect(&description);
}

bool StockFont::createStockFontByNonClientMetrics(WhichNonClientFontRole role) {
    NONCLIENTMETRICSW metrics = {};
    metrics.cbSize = sizeof metrics;
    if (!SystemParametersInfoW(SPI_GETNONCLIENTMETRICS, sizeof metrics, &metrics)) return false;
    switch (role) {
    case NonClientFontRole_Caption:
        return createFontIndirect(&metrics.lfCaptionFont);
    case NonClientFontRole_SmallCaption:
        return createFontIndirect(&metrics.lfSmCaptionFont);
    case NonClientFontRole_Message:
        return createFontIndirect(&metrics.lfMessageFont);
    case NonClientFontRole_Status:
        return createFontIndirect(&metrics.lfStatusFont);
    case NonClientFontRole_Menu:
        return createFontIndirect(&metrics.lfMenuFont);
    }
    return false;
}

AString StockFont::getStockFontFaceName(WhichFontRole role) {
    if (role == FontRole_Drawing) return getStockDrawingFontFaceName();
    StockFont font;
    LOGFONTW description;
    return font.createStockFont(role) && font.getLogFont(&description) ? description.lfFaceName : u"";
}

AString StockFont::getStockDrawingFontFaceName() {
    Latch<AString>& chosen = National::getDrawingFontFaceName();
    if (chosen.isLatched()) return chosen.get();
    AString name = getStockFontFaceName(FontRole_DefaultGUI);
    s_bStockDrawingFontIsDefaultGuiFont = true;
    for (const AString& candidate : {National::getLocalizedDrawingFontFaceName(), chosen.get()}) {
        if (candidate.isEmpty() || candidate.compareNoCase(name) == 0 ||
            !FontUtil::isFontAvailable(candidate))
            continue;
        name = candidate;
        s_bStockDrawingFontIsDefaultGuiFont = false;
        break;
    }
    if (isVerbose()) FYI::fyiComment(AString().format("StockFont: DrawingFontFaceName = %s", name));
    chosen.latch(name);
    return name;
}
