// The coordinates of a pixel or of a grid vertex, or a step between two of them.
#pragma once

#include "Bedrock/Core/Containers/Allor.h"

// A small value type that converts to int[2], so it can be handed directly to functions that take
// a pair of coordinates as an array.
class IntVec2d {
public:
    BEDROCK_CLASS_ALLOCATION

    using Coords = int[2];

    // The member initializer makes this (0, 0). zero() and loops that start from a default pixel
    // rely on it.
    constexpr IntVec2d() = default;
    constexpr IntVec2d(int x, int y) : m_coords{x, y} {}
    // Reads two elements, so the pointer must not be null.
    explicit constexpr IntVec2d(const int coords[2]) : m_coords{coords[0], coords[1]} {}

    static constexpr IntVec2d zero() { return {}; }
    static constexpr IntVec2d basis0() { return {1, 0}; }
    static constexpr IntVec2d basis1() { return {0, 1}; }
    static const char* hasPersistentName() { return nullptr; }

    // The axis is not checked and must be 0 or 1.
    constexpr int& operator[](int axis) { return m_coords[axis]; }
    constexpr int operator[](int axis) const { return m_coords[axis]; }
    // The array is the vector's own storage: writes through it change the vector, and it must not
    // be used after the vector is gone.
    constexpr operator Coords&() { return m_coords; }
    constexpr operator const Coords&() const { return m_coords; }
    constexpr Coords& asIntCoords() { return m_coords; }
    constexpr const Coords& asIntCoords() const { return m_coords; }
    constexpr int* asIntCoordsPtr() { return m_coords; }
    constexpr const int* asIntCoordsPtr() const { return m_coords; }

    constexpr bool isZero() const { return *this == zero(); }
    constexpr bool operator==(const IntVec2d& other) const {
        return m_coords[0] == other[0] && m_coords[1] == other[1];
    }
    // The conversion to an array would let these compare addresses.
    friend bool operator==(const IntVec2d&, const int*) = delete;
    friend auto operator<=>(const IntVec2d&, const IntVec2d&) = delete;
    friend auto operator<=>(const IntVec2d&, const int*) = delete;
    // The operators use plain int arithmetic without range checks, so callers must keep
    // coordinates small enough not to overflow.
    constexpr IntVec2d operator-() const { return {-m_coords[0], -m_coords[1]}; }
    constexpr IntVec2d operator+(const IntVec2d& other) const {
        return {m_coords[0] + other[0], m_coords[1] + other[1]};
    }
    constexpr IntVec2d operator-(const IntVec2d& other) const {
        return {m_coords[0] - other[0], m_coords[1] - other[1]};
    }
    // The sum is complete before it is assigned, so adding a vector to itself works.
    constexpr IntVec2d& operator+=(const IntVec2d& other) { return *this = *this + other; }
    constexpr IntVec2d& operator-=(const IntVec2d& other) { return *this = *this - other; }
    constexpr IntVec2d& operator*=(int factor) {
        return *this = {m_coords[0] * factor, m_coords[1] * factor};
    }

private:
    Coords m_coords = {};
};

// Two four-byte ints without padding, so the class is laid out just like the array it converts to.
static_assert(sizeof(IntVec2d) == 8);
