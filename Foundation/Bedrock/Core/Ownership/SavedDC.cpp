/*
 * Saves the state on construction; a null handle or a failed save only warns and leaves `m_state`
 * at 0, so the destructor restores nothing.
 */
#include "Bedrock/Core/Ownership/SavedDC.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

namespace {}

SavedDC::SavedDC(HDC dc) : m_dc(dc) { save(); }

SavedDC::SavedDC(CDC* dc) {
    if (dc) {
        m_dc = dc->m_hDC;
        save();
    } else
        dbgWarn("Invalid pointer");
}

void SavedDC::save() {
    if (!m_dc) return dbgWarn("Invalid DC");
    m_state = SaveDC(m_dc);
    if (!m_state) dbgWarn("Invalid DC Saved State");
}
