// What points and vectors of any dimension have in common. V is the derived class. An object is its
// coordinates and nothing else, so arrays of either may stand for each other.
#pragma once

#include "Bedrock/Core/Containers/Allor.h"
#include "Bedrock/Core/Values/Err.h"

#include <cmath>

template <class V, int N> class CoordinateVector {
public:
    BEDROCK_CLASS_ALLOCATION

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

    // Gives the vector the length 1. One without a length becomes zero, and that is an error.
    Err unit() {
        const double square = squareOfLength();
        if (square < 1e-18) {
            self() = V();
            return Err::ZeroVector;
        }
        if (std::fabs(square - 1) > 1e-9) *this /= std::sqrt(square);
        return Err::Success;
    }
    Err makeUnit() { return unit(); }

protected:
    constexpr CoordinateVector() = default;
    constexpr double squareOfLength() const {
        double sum = 0;
        for (const double coordinate : m_coordinates) sum += coordinate * coordinate;
        return sum;
    }

private:
    constexpr V& self() { return static_cast<V&>(*this); }

    double m_coordinates[N] = {};
};
