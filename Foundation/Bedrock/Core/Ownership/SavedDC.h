// Restores the state of a device context at the end of the scope. One that is assigned from another restores
// the same state as that one.
#pragma once

#include "Platform/Graphics/DeviceContext.h"

class SavedDC {
public:
    explicit SavedDC(HDC dc);
    explicit SavedDC(CDC* dc);
    ~SavedDC() {
        if (m_state) RestoreDC(m_dc, m_state);
    }

private:
    void save();

    HDC m_dc = nullptr;
    int m_state = 0; // 0 when none was saved
};
