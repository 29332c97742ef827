// A rectangle of pixels: the left and top sides are inside it, the right and bottom ones are not.
#pragma once

#include "Platform/Base/Types.h"

class CRect : public RECT {
public:
    constexpr CRect() : RECT{} {}
    constexpr CRect(int left, int top, int right, int bottom) : RECT{left, top, right, bottom} {}
    constexpr CRect(const RECT& rectangle) : RECT(rectangle) {}

    // Negative for a mirrored rectangle.
    constexpr int Width() const { return int(DWORD(right) - DWORD(left)); }
    constexpr int Height() const { return int(DWORD(bottom) - DWORD(top)); }
    constexpr BOOL IsRectEmpty() const { return right <= left || bottom <= top; }

    friend constexpr bool operator==(const CRect& a, const CRect& b) {
        return a.left == b.left && a.top == b.top && a.right == b.right && a.bottom == b.bottom;
    }
};
