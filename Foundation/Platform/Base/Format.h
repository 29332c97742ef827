// printf-style formatting over typed arguments. A function that formats takes
// `Fmt<std::type_identity_t<A>...>` and `const A&...`: literals are then checked against their arguments by
// the compiler, other texts while formatting, and no argument can be read as what it is not.
//
// "%s" takes text of either width. The argument's own type gives its size, so "%d", "%ld", "%I64d" and "%Iu"
// all print it right; "%p" prints sixteen capital digits. "%n" is refused.
#pragma once

#include "Platform/Base/Text.h"

#include <initializer_list>
#include <type_traits>

struct FmtArg {
    enum Kind : char { None = 0, Integer = 'i', Real = 'f', Wide = 'w', Narrow = 'n', Pointer = 'p' };
    Kind kind = None;
    bool isSigned = false;
    unsigned char size = 0; // bytes of an integer
    union {
        UInt64 integer = 0;
        double real;
        const TCHAR* wide;
        const char* narrow;
        const void* pointer;
    };
};

// The typed replacement for a `va_list`.
struct FmtArgs {
    const FmtArg* items = nullptr;
    int count = 0;
};

namespace platform {

template <class A> constexpr FmtArg::Kind kindOf() {
    using T = std::decay_t<A>;
    if constexpr (std::is_integral_v<T> || std::is_enum_v<T>)
        return FmtArg::Integer;
    else if constexpr (std::is_floating_point_v<T>)
        return FmtArg::Real;
    else if constexpr (std::is_convertible_v<const T&, const TCHAR*> && !std::is_null_pointer_v<T>)
        return FmtArg::Wide;
    else if constexpr (std::is_convertible_v<const T&, const char*> && !std::is_null_pointer_v<T>)
        return FmtArg::Narrow;
    else {
        static_assert(std::is_pointer_v<T> || std::is_null_pointer_v<T>, "this type cannot be formatted");
        return FmtArg::Pointer;
    }
}

template <class A> constexpr FmtArg fmtArg(const A& value) {
    constexpr FmtArg::Kind kind = kindOf<A>();
    FmtArg arg;
    arg.kind = kind;
    if constexpr (kind == FmtArg::Integer) {
        arg.isSigned = A(-1) < A(0);
        arg.size = sizeof(A);
        arg.integer = UInt64(value);
    } else if constexpr (kind == FmtArg::Real)
        arg.real = double(value);
    else if constexpr (kind == FmtArg::Wide)
        arg.wide = value;
    else if constexpr (kind == FmtArg::Narrow)
        arg.narrow = value;
    else
        arg.pointer = reinterpret_cast<const void*>(value);
    return arg;
}

template <int N> struct FmtArgArray {
    FmtArg items[N + 1];
    operator FmtArgs() const { return {items, N}; }
};

// One "%..." of a format, without its "%".
struct FormatField {
    bool left = false, plus = false, blank = false, alternate = false, zero = false;
    bool starWidth = false, starPrecision = false;
    int width = 0;
    int precision = -1;
    int shortness = 0;   // number of "h"
    char conversion = 0; // 0: not a conversion
};

// The kind of argument that each conversion takes.
struct Conversions {
    constexpr Conversions() {
        for (const unsigned char c : {'d', 'i', 'u', 'x', 'X', 'o', 'c', 'C'}) kinds[c] = FmtArg::Integer;
        for (const unsigned char c : {'f', 'F', 'e', 'E', 'g', 'G', 'a', 'A'}) kinds[c] = FmtArg::Real;
        for (const unsigned char c : {'s', 'S'}) kinds[c] = FmtArg::Wide;
        kinds[std::size_t('p')] = FmtArg::Pointer;
    }
    constexpr FmtArg::Kind operator[](char32_t unit) const { return unit < 128 ? kinds[unit] : FmtArg::None; }

    FmtArg::Kind kinds[128] = {};
};
inline constexpr Conversions conversions;

// Reads the field after a "%" and returns what follows it.
template <class C> constexpr const C* readField(const C* at, FormatField& field) {
    const auto number = [&at](int& value) {
        for (; *at >= '0' && *at <= '9'; ++at)
            if (value < 100'000) value = value * 10 + int(*at - '0');
    };
    for (;; ++at) {
        if (*at == '-')
            field.left = true;
        else if (*at == '+')
            field.plus = true;
        else if (*at == ' ')
            field.blank = true;
        else if (*at == '#')
            field.alternate = true;
        else if (*at == '0')
            field.zero = true;
        else
            break;
    }
    if (*at == '*')
        field.starWidth = true, ++at;
    else
        number(field.width);
    if (*at == '.') {
        field.precision = 0;
        if (*++at == '*')
            field.starPrecision = true, ++at;
        else
            number(field.precision);
    }
    for (;; ++at) { // sizes: only "h" says something that the argument's type does not
        if (*at == 'h')
            ++field.shortness;
        else if (*at == 'I' && ((at[1] == '6' && at[2] == '4') || (at[1] == '3' && at[2] == '2')))
            at += 2;
        else if (*at != 'l' && *at != 'I' && *at != 'L' && *at != 'w' && *at != 'T' && *at != 'z' &&
                 *at != 'j' && *at != 't')
            break;
    }
    if (conversions[char32_t(*at)]) field.conversion = char(*at++);
    return at;
}

constexpr bool takes(char conversion, FmtArg::Kind kind) {
    const FmtArg::Kind wanted = conversions[char32_t(conversion)];
    return kind == wanted || (wanted == FmtArg::Wide && kind == FmtArg::Narrow) ||
           (wanted == FmtArg::Pointer && kind != FmtArg::Real && kind != FmtArg::None);
}

// Not constant: the compiler names it when a literal and its arguments do not match.
void format_argument_mismatch();

template <class C> constexpr void checkFormat(const C* format, const FmtArg::Kind* kinds) {
    while (*format) {
        if (*format++ != '%') continue;
        if (*format == '%') {
            ++format;
            continue;
        }
        FormatField field;
        format = readField(format, field);
        if (field.starWidth && *kinds++ != FmtArg::Integer) format_argument_mismatch();
        if (field.starPrecision && *kinds++ != FmtArg::Integer) format_argument_mismatch();
        if (!field.conversion || !takes(field.conversion, *kinds++)) format_argument_mismatch();
    }
    if (*kinds != FmtArg::None) format_argument_mismatch();
}

template <class P>
concept RunTimeText = !std::is_array_v<P> && (std::is_convertible_v<const P&, const TCHAR*> ||
                                              std::is_convertible_v<const P&, const char*>);

} // namespace platform

// The text of a format of either width.
struct FormatText {
    const TCHAR* wide = nullptr;
    const char* narrow = nullptr;
    bool isChecked = false; // by the compiler
};

// Has the members of a FormatText itself: clang 14 cannot compile constants that derive from one or hold one.
template <class... A> struct Fmt {
    template <std::size_t N> consteval Fmt(const TCHAR (&literal)[N]) : m_wide(literal), m_isChecked(true) {
        check(literal);
    }
    template <std::size_t N> consteval Fmt(const char (&literal)[N]) : m_narrow(literal), m_isChecked(true) {
        check(literal);
    }
    template <std::size_t N> Fmt(TCHAR (&text)[N]) : m_wide(text) {}
    template <std::size_t N> Fmt(char (&text)[N]) : m_narrow(text) {}
    template <platform::RunTimeText P> Fmt(const P& text) {
        if constexpr (std::is_convertible_v<const P&, const TCHAR*>)
            m_wide = text;
        else
            m_narrow = text;
    }
    operator FormatText() const { return {m_wide, m_narrow, m_isChecked}; }

private:
    template <class C> static consteval void check(const C* format) {
        const FmtArg::Kind kinds[] = {platform::kindOf<A>()..., FmtArg::None};
        platform::checkFormat(format, kinds);
    }

    const TCHAR* m_wide = nullptr;
    const char* m_narrow = nullptr;
    bool m_isChecked = false; // by the compiler
};

template <class... A> platform::FmtArgArray<sizeof...(A)> fmtArgs(const A&... values) {
    return {{platform::fmtArg(values)..., FmtArg()}};
}

// The one engine behind every formatting function. Where a run-time format does not fit its arguments it
// writes "(?)" and clears `matches`.
CString vformat(const FormatText& format, FmtArgs args, bool* matches = nullptr);

template <class... A> CString formatText(Fmt<std::type_identity_t<A>...> format, const A&... values) {
    return vformat(format, fmtArgs(values...));
}

// Formats a message with numbered inserts: %1 to %99 are strings, %1!5d! is formatted as "%5d"; %% is a
// percent sign, %n a line break, %0 ends the message. Returns false, and leaves `message` unchanged, if the
// inserts do not match the arguments.
bool formatMessage(const TCHAR* format, FmtArgs args, CString& message);

// Returns the message for a system error code, or an empty string if it has none.
CString systemMessage(DWORD error);
