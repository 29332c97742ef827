// What pictures are drawn on. Whoever draws implements it: its state (colours, pens, clipping) is saved under
// numbers from 1 and restored by them.
#pragma once

#include "Platform/Base/Types.h"

namespace platform {

class DeviceContext {
public:
    virtual ~DeviceContext() = default;
    virtual int save() = 0; // 0 when the state cannot be saved
    virtual bool restore(int state) = 0;
};

} // namespace platform

using HDC = platform::DeviceContext*;

inline int SaveDC(HDC dc) { return dc ? dc->save() : 0; }
inline BOOL RestoreDC(HDC dc, int state) { return dc && dc->restore(state); }

struct CDC {
    HDC m_hDC = nullptr;
};
