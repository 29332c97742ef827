#include "Bedrock/Storage/Fonts/FontMeasuringDC.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Storage/Fonts/FontUtil.h"

FontMeasuringDC::FontMeasuringDC() : m_dc(GetDC(nullptr)), m_original(GetStockObject(SYSTEM_FONT)) {
    SelectObject(m_dc, m_original);
}

FontMeasuringDC::~FontMeasuringDC() {
    restore();
    ReleaseDC(nullptr, m_dc);
}

bool FontMeasuringDC::selectFont(const AString& name, LONG height, bool bold, bool italic, bool underline) {
    restore();
    LOGFONTW description;
    if (!FontUtil::initLogFont(&description, name, height, bold, italic, underline)) return false;
    selectFont(description);
    if (faceName() != name) dbgWarn("OSTIN-54908: Did not get the font we asked for.");
    return true;
}

void FontMeasuringDC::selectFont(const LOGFONTW& description) {
    restore();
    m_font.CreateFontIndirect(&description);
    if (SelectObject(m_dc, m_font.m_hObject) != m_original) dbgWarn("DC contained an unexpected font.");
}

void FontMeasuringDC::restore() {
    if (!m_font.m_hObject) return;
    if (SelectObject(m_dc, m_original) != m_font.m_hObject) dbgWarn("DC contained an unexpected font.");
    if (!m_font.DeleteObject()) dbgWarn("Unable to DeleteObject");
}

AString FontMeasuringDC::faceName() const {
    const CString name = GetTextFaceW(m_dc);
    return name.IsEmpty() ? AString(u"<NotFound>") : AString(name);
}
