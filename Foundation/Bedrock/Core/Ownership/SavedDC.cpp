#include "Bedrock/Core/Ownership/SavedDC.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

namespace {
const TCHAR* const s_file = u"SavedDC";
}

SavedDC::SavedDC(HDC dc) : m_dc(dc) { save(); }

SavedDC::SavedDC(CDC* dc) {
    if (dc) {
        m_dc = dc->m_hDC;
        save();
    } else
        dbgWarn(__LINE__, s_file, "Invalid pointer");
}

void SavedDC::save() {
    if (!m_dc) return dbgWarn(__LINE__, s_file, "Invalid DC");
    m_state = SaveDC(m_dc);
    if (!m_state) dbgWarn(__LINE__, s_file, "Invalid DC Saved State");
}
