// What points and vectors of any dimension have in common. V is the derived class. An object is its
// coordinates and nothing else, so arrays of either may stand for each other.
#pragma once

#include "Bedrock/Core/Values/Err.h"
#include "Bedrock/Geometry/Vectors/Scalars.h"

#include <cmath>

template <class V, int N> class CoordinateVector {
public:
    // The index is not checked.
    constexpr double& operator[](int i) { return m_coordinates[i]; }
    constexpr double operator[](int i) const { return m_coordinates[i]; }
    using Array = double[N];
    constexpr operator Array&() { return m_coordinates; }
    constexpr operator const Array&() const { return m_coordinates; }

    constexpr V operator-() const {
        V result;
        for (int i = 0; i < N; ++i) result[i] = -m_coordinates[i];
        return result;
    }
    constexpr V& operator+=(const V& other) {
        for (int i = 0; i < N; ++i) m_coordinates[i] += other[i];
        return self();
    }
    constexpr V& operator-=(const V& other) {
        for (int i = 0; i < N; ++i) m_coordinates[i] -= other[i];
        return self();
    }
    constexpr V& operator*=(double factor) {
        for (double& coordinate : m_coordinates) coordinate *= factor;
        return self();
    }
    constexpr V& operator/=(double divisor) {
        for (double& coordinate : m_coordinates) coordinate /= divisor;
        return self();
    }
    friend constexpr V operator+(V a, const V& b) { return a += b; }
    friend constexpr V operator-(V a, const V& b) { return a -= b; }
    friend constexpr V operator*(double factor, V a) { return a *= factor; }
    // Use almostEqual. Without these, the conversion to an array would let `==` and `<` compare addresses.
    friend bool operator==(const V&, const V&) = delete;
    friend bool operator==(const V&, const double*) = delete;
    friend auto operator<=>(const V&, const V&) = delete;
    friend auto operator<=>(const V&, const double*) = delete;

    // Copies the coordinates to a plain array, unless that is null.
    constexpr void copyTo(double* out) const {
        for (int i = 0; out && i < N; ++i) out[i] = m_coordinates[i];
    }

    bool isFinite() const {
        for (const double coordinate : m_coordinates)
            if (!std::isfinite(coordinate)) return false;
        return true;
    }

    // Scales the vector to length 1; one whose squared length is within 1e-9 of 1 stays as it is. A vector
    // shorter than 1e-9 becomes zero and yields ZeroVector. NaN or infinity yields InvalidInput.
    Err unit() { return makeUnitAbove(Tolerance::LengthSquared); }
    Err makeUnit() { return unit(); }

protected:
    constexpr CoordinateVector() = default;
    constexpr double squareOfLength() const {
        double sum = 0;
        for (const double coordinate : m_coordinates) sum += coordinate * coordinate;
        return sum;
    }
    bool isEachBelow(double bound) const {
        for (const double coordinate : m_coordinates)
            if (!(std::fabs(coordinate) < bound)) return false;
        return true;
    }
    Err makeUnitAbove(double zeroSquare) {
        if (!isFinite()) return Err::InvalidInput;
        while (!isEachBelow(0x1p500)) *this *= 0x1p-250; // exact, and keeps the square finite
        const double square = squareOfLength();
        if (square < zeroSquare) {
            self() = V();
            return Err::ZeroVector;
        }
        if (std::fabs(square - 1) > Tolerance::Relative) *this /= std::sqrt(square);
        return Err::Success;
    }

    double m_coordinates[N] = {};

private:
    constexpr V& self() { return static_cast<V&>(*this); }
};
