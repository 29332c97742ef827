// The bounds of the number types, and the checked conversion into a narrower one.
#pragma once

#include "Platform/Base/Types.h"

#include <limits>
#include <type_traits>
#include <utility>

namespace Limits {

// The highest and the lowest finite value of whatever type is wanted: `int most = Limits::maximum`.
struct Maximum {
    template <class T> constexpr operator T() const { return std::numeric_limits<T>::max(); }
};
struct Minimum {
    template <class T> constexpr operator T() const { return std::numeric_limits<T>::lowest(); }
};
inline constexpr Maximum maximum;
inline constexpr Minimum minimum;

// The same bounds as doubles. The highest 64-bit integers have none: theirs is the next one up.
struct Extrema {
    template <class T> static constexpr double themax() { return double(std::numeric_limits<T>::max()); }
    template <class T> static constexpr double themin() { return double(std::numeric_limits<T>::lowest()); }
};

template <class T> constexpr const char* nameOf() {
    if constexpr (std::is_same_v<T, float>)
        return "float";
    else if constexpr (std::is_floating_point_v<T>)
        return "double";
    else if constexpr (sizeof(T) == 1)
        return std::is_signed_v<T> ? "char" : "unsigned char";
    else if constexpr (sizeof(T) == 2)
        return std::is_signed_v<T> ? "short" : "unsigned short";
    else if constexpr (sizeof(T) == 4)
        return std::is_signed_v<T> ? "int" : "unsigned int";
    else
        return std::is_signed_v<T> ? "__int64" : "unsigned __int64";
}

} // namespace Limits

void limit_cast_warning(double value, bool upper, const char* typeName, const char* file, int line);

// The value as a T. One that does not fit is warned of, as are values that are no number, and becomes 0.
// `file` is the name of the calling source without its ending.
template <class T, class V> T limit_cast(V value, const char* file, int line) {
    bool tooHigh, tooLow;
    if constexpr (std::is_integral_v<V> && std::is_integral_v<T>) {
        tooHigh = std::cmp_greater(value, std::numeric_limits<T>::max());
        tooLow = std::cmp_less(value, std::numeric_limits<T>::lowest());
    } else {
        constexpr double highest = Limits::Extrema::themax<T>();
        constexpr bool isExact = std::numeric_limits<T>::digits <= 53;
        tooHigh = isExact ? !(double(value) <= highest) : !(double(value) < highest);
        tooLow = double(value) < Limits::Extrema::themin<T>();
    }
    if (!tooHigh && !tooLow) return T(value);
    limit_cast_warning(double(value), tooHigh, Limits::nameOf<T>(), file, line);
    return 0;
}

// Where x lies between a (0) and b (1); 1 when they coincide.
double scaleTo01(double a, double b, double x);
double scaleFrom01(double a, double b, double t);
double linearScale(double a, double b, double c, double d, double x); // takes a to c and b to d
