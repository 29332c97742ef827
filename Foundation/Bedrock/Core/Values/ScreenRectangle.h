// A rectangle in pixels of the screen, as add-ins are given it. Nothing keeps its sides in order but the
// caller.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"

class ScreenRectangle {
public:
    ScreenRectangle() = default;
    ScreenRectangle(int left, int top, int right, int bottom)
        : m_left(left), m_top(top), m_right(right), m_bottom(bottom) {}

    int getLeft() const { return m_left; }
    int getTop() const { return m_top; }
    int getRight() const { return m_right; }
    int getBottom() const { return m_bottom; }
    void setLeft(int left) { m_left = left; }
    void setTop(int top) { m_top = top; }
    void setRight(int right) { m_right = right; }
    void setBottom(int bottom) { m_bottom = bottom; }

    bool isNormalized() const { return m_left < m_right && m_top < m_bottom; }
    Owner<ScreenRectangle> copy() const { return Owner<ScreenRectangle>(new ScreenRectangle(*this)); }

private:
    int m_left = 0;
    int m_top = 0;
    int m_right = 0;
    int m_bottom = 0;
};
