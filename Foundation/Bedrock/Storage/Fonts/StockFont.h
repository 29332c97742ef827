// A font for one of the roles of the user interface, or the font that new drawings use. For the main thread
// only.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Platform/Fonts/Font.h"

enum WhichFontRole : int {
    FontRole_Drawing = 0,
    FontRole_DefaultGUI = 1,
    FontRole_Icon = 2,
    FontRole_System = 3,
    FontRole_Var = 4
};

enum WhichNonClientFontRole : int {
    NonClientFontRole_Caption = 0,
    NonClientFontRole_SmallCaption = 1,
    NonClientFontRole_Message = 2,
    NonClientFontRole_Status = 3,
    NonClientFontRole_Menu = 4,
};

class StockFont : public CFont {
public:
    CFont* getGdiObject() { return this; }
    int getLogFont(LOGFONTW* description) const; // returns the bytes written, 0 without a font

    // Each returns whether a font was made; it takes the place of the one held before.
    bool createFontIndirect(const LOGFONTW* description) { return CreateFontIndirect(description); }
    bool createStockFont(WhichFontRole role);
    bool createStockFontByIconTitleLogFont();
    bool createStockFontByNonClientMetrics(WhichNonClientFontRole role);

    static AString getStockFontFaceName(WhichFontRole role);
    // The product language's font if that is installed, else the default one of the user interface. It is
    // chosen once.
    static AString getStockDrawingFontFaceName();

    static bool s_bStockDrawingFontIsDefaultGuiFont;

private:
    bool createDrawingFont();
    bool createForRole(WhichFontRole role);
    void report(WhichFontRole role, bool isMade) const;
};
