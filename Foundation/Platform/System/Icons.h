// Icons and cursors. Nothing is drawn here: a handle points to the resource, an ICO or CUR file, and stays
// valid while its module is loaded.
#pragma once

#include "Platform/System/Resources.h"

#include <utility>

using HICON = const Resource*;
using HCURSOR = const Resource*;

// Null when the module has no such resource.
inline HICON LoadIconW(HMODULE module, UINT id) { return FindResourceW(module, id, RT_GROUP_ICON); }
inline HCURSOR LoadCursorW(HMODULE module, UINT id) { return FindResourceW(module, id, RT_GROUP_CURSOR); }

class CButton {
public:
    HICON SetIcon(HICON icon) { return std::exchange(m_icon, icon); } // returns the previous one
    HICON GetIcon() const { return m_icon; }

private:
    HICON m_icon = nullptr;
};
