/*
 * Turns a printf-style format and an array of typed arguments into a CString. vformat picks the
 * width of the format and runs formatInto, which copies the literal runs, has readField parse each
 * "%" field and takes its arguments in order: star width, star precision, value. writeArgument
 * then hands the value to writeInteger, writeReal or writeText, which pad it and append it to one
 * shared Output. A mismatch does not stop the run: it clears the returned flag, and the text goes
 * on with a converted value, "(?)" or the field as written.
 */
#include "Platform/Base/Format.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <string>

using namespace platform;

namespace {

// The largest number that readField can read: it adds digits only while the value is below
// 100'000, so 99'999 can still become 999'999. Star values are clamped to the same range.
constexpr int highestWidth = 999'999;

// Collects the result: on the stack while it is short, as most are.
class Output {
public:
    void append(const TCHAR* text, std::size_t length) {
        std::memcpy(extend(length), text, length * sizeof(TCHAR));
    }
    void append(const char* text, std::size_t length) { std::copy_n(text, length, extend(length)); } // ASCII
    void fill(TCHAR unit, std::size_t count) { std::fill_n(extend(count), count, unit); }
    CString take() const { return CString(m_text, int(m_length)); }

private:
    // Makes room for more units and returns where they start. The caller must fill them at once,
    // since the next call may move the text.
    TCHAR* extend(std::size_t count) {
        const std::size_t old = m_length;
        m_length += count;
        if (m_length > m_capacity) {
            m_capacity = m_length * 2;
            std::u16string grown;
            grown.reserve(m_capacity);
            grown.assign(m_text, old);
            grown.resize(m_capacity);
            // The text had to be copied before this swap, because m_text may point into m_heap.
            // The old block is freed with `grown`.
            m_heap.swap(grown);
            m_text = m_heap.data();
        }
        return m_text + old;
    }

    TCHAR m_local[400];
    std::u16string m_heap;
    // Points into this object while the text is short, so a copied Output would still point at the
    // buffer of its source.
    TCHAR* m_text = m_local;
    std::size_t m_length = 0;
    std::size_t m_capacity = std::size(m_local);
};

void capitalize(char* text, char* end) {
    std::transform(text, end, text, [](char c) { return c >= 'a' && c <= 'z' ? char(c - 32) : c; });
}

// A number is its sign or prefix, zeros, and digits; blanks stand before or after all of it.
void writeNumber(Output& out, const FormatField& field, const char* prefix, std::size_t zeros,
                 const char* digits, std::size_t count, bool mayFillWithZeros) {
    const std::size_t prefixLength = std::strlen(prefix);
    const std::size_t length = prefixLength + zeros + count;
    std::size_t padding = std::size_t(field.width) > length ? std::size_t(field.width) - length : 0;
    // Zeros go between the prefix and the digits: width 8 with "-" and "42" gives "-0000042". Left
    // alignment overrides the zero flag.
    if (padding && !field.left && field.zero && mayFillWithZeros) zeros += padding, padding = 0;
    if (padding && !field.left) out.fill(u' ', padding);
    if (prefixLength) out.append(prefix, prefixLength);
    if (zeros) out.fill(u'0', zeros);
    out.append(digits, count);
    if (padding && field.left) out.fill(u' ', padding);
}

const char* signOf(const FormatField& field, bool isNegative) {
    return isNegative ? "-" : field.plus ? "+" : field.blank ? " " : "";
}

void writeInteger(Output& out, const FormatField& field, const FmtArg& arg) {
    const bool isSigned = field.conversion == 'd' || field.conversion == 'i';
    UInt64 value = arg.integer;
    // fmtArg has widened the value to 64 bits, so it is first cut back to its own size or that of
    // the "h". An int of -1 arrives with all 64 bits set, and "%u" must print it as 4294967295.
    if (field.shortness == 1)
        value = isSigned ? UInt64(Int64(std::int16_t(value))) : std::uint16_t(value);
    else if (field.shortness > 1)
        value = isSigned ? UInt64(Int64(std::int8_t(value))) : std::uint8_t(value);
    else if (arg.size <= 4)
        value = isSigned ? UInt64(Int64(std::int32_t(value))) : std::uint32_t(value);
    const bool isNegative = isSigned && Int64(value) < 0;
    // Negating as unsigned also works for the lowest Int64, whose magnitude no Int64 can hold.
    if (isNegative) value = 0 - value;

    const bool isHex = field.conversion == 'x' || field.conversion == 'X';
    char digits[24];
    // The longest result is a 64-bit value in octal, 22 digits, so it fits.
    char* const end = std::to_chars(digits, digits + sizeof digits, value,
                                    isHex                     ? 16
                                    : field.conversion == 'o' ? 8
                                                              : 10)
                          .ptr;
    if (field.conversion == 'X') capitalize(digits, end);
    std::size_t count = std::size_t(end - digits);
    // A zero with precision 0 prints no digits. Otherwise the precision is a minimum: "%.5d" of 42
    // gets three zeros in front.
    if (value == 0 && field.precision == 0) count = 0;
    std::size_t zeros = field.precision > int(count) ? std::size_t(field.precision) - count : 0;
    const char* prefix = isSigned ? signOf(field, isNegative) : "";
    if (field.alternate && isHex && value) prefix = field.conversion == 'x' ? "0x" : "0X";
    // The octal "#" adds a leading zero only where none stands yet: 8 gives "010" and 0 stays "0".
    // "%#.0o" of 0, which has just lost its digit, gets one back.
    if (field.alternate && field.conversion == 'o' && zeros == 0 && (value || count == 0)) zeros = 1;
    // An explicit precision turns zero filling off: "%05.3d" of 7 gives two blanks and "007".
    writeNumber(out, field, prefix, zeros, digits, count, field.precision < 0);
}

void writeReal(Output& out, const FormatField& field, double value) {
    const bool isCapital = field.conversion < 'a';
    const char kind = isCapital ? char(field.conversion + 32) : field.conversion;
    const double magnitude = std::fabs(value);
    int precision = field.precision < 0 ? 6 : field.precision;
    std::string heap;
    char local[400];
    char* text = local;
    char* end = local + sizeof local;
    // The largest double has 309 digits before the point. With the point and 60 decimals that
    // makes 370 characters, which the local buffer holds; a higher precision needs the heap.
    if (precision > 60) {
        heap.resize(std::size_t(precision) + sizeof local);
        text = heap.data();
        end = text + heap.size();
    }
    char* last = text;
    if (!std::isfinite(value))
        last = std::copy_n(std::isnan(value) ? "nan" : "inf", 3, text);
    else if (kind == 'a')
        last = field.precision < 0
                   ? std::to_chars(text, end, magnitude, std::chars_format::hex).ptr
                   : std::to_chars(text, end, magnitude, std::chars_format::hex, precision).ptr;
    else {
        auto format = kind == 'f'   ? std::chars_format::fixed
                      : kind == 'e' ? std::chars_format::scientific
                                    : std::chars_format::general;
        // The general format drops trailing zeros, so the choice of "%g" between fixed and
        // scientific is made here. A trial in scientific form gives the exponent after rounding.
        // For 100.0 with precision 6 it is 2, which leaves 6 - 3 = 3 decimals in fixed form:
        // "100.000".
        if (kind == 'g' && field.alternate) { // keeps the zeros at the end
            precision = std::max(precision, 1);
            last = std::to_chars(text, end, magnitude, std::chars_format::scientific, precision - 1).ptr;
            int exponent = 0;
            const char* const mark = std::find(text, last, 'e');
            // from_chars accepts a minus but no plus, so the plus is skipped.
            std::from_chars(mark + (mark[1] == '+' ? 2 : 1), last, exponent);
            const bool isFixed = exponent >= -4 && exponent < precision;
            format = isFixed ? std::chars_format::fixed : std::chars_format::scientific;
            precision -= isFixed ? exponent + 1 : 1;
        }
        last = std::to_chars(text, end, magnitude, format, precision).ptr;
    }
    // "#" demands a point even without decimals: "3" becomes "3." and "3e+00" becomes "3.e+00".
    if (field.alternate && std::isfinite(value) && std::find(text, last, '.') == last) {
        char* const point = std::find_if(text, last, [](char c) { return c == 'e' || c == 'p'; });
        std::move_backward(point, last, last + 1);
        *point = '.';
        ++last;
    }
    if (isCapital) capitalize(text, last);
    char prefix[4] = "";
    // signbit also sees the sign of -0.0, which a comparison with zero would miss. The array just
    // holds a sign, "0x" and the final zero. With "0x" in the prefix, filling zeros follow it:
    // "%010a" of 1.0 gives "0x00001p+0".
    std::strcpy(prefix, signOf(field, std::signbit(value)));
    if (kind == 'a' && std::isfinite(value)) std::strcat(prefix, isCapital ? "0X" : "0x");
    writeNumber(out, field, prefix, 0, text, std::size_t(last - text), std::isfinite(value));
}

void writeText(Output& out, const FormatField& field, const TCHAR* text, std::size_t length) {
    const std::size_t padding = std::size_t(field.width) > length ? std::size_t(field.width) - length : 0;
    if (padding && !field.left) out.fill(u' ', padding);
    out.append(text, length);
    if (padding && field.left) out.fill(u' ', padding);
}

// The length up to the zero or the precision: a text with a precision need not end in a zero.
template <class C> std::size_t lengthOf(const C* text, int precision) {
    if (precision < 0) return std::char_traits<C>::length(text);
    const C* const zero = std::char_traits<C>::find(text, std::size_t(precision), C());
    return zero ? std::size_t(zero - text) : std::size_t(precision);
}

void writeArgument(Output& out, FormatField& field, FmtArg arg) {
    switch (field.conversion) {
    case 's':
    case 'S':
        // The precision counts units of the narrow source, the width those of the converted text.
        // A null narrow text falls through to "(null)", since both pointers share the union.
        if (arg.kind == FmtArg::Narrow && arg.narrow) {
            const CString wide(arg.narrow, int(lengthOf(arg.narrow, field.precision)));
            return writeText(out, field, wide, std::size_t(wide.GetLength()));
        }
        if (!arg.wide) arg.wide = u"(null)";
        return writeText(out, field, arg.wide, lengthOf(arg.wide, field.precision));
    case 'c':
    case 'C': {
        // A negative char was sign-extended by fmtArg. Going through BYTE turns 0xE9 into the unit
        // 0x00E9 instead of 0xFFE9.
        const TCHAR unit = arg.size == 1 ? BYTE(arg.integer) : TCHAR(arg.integer);
        return writeText(out, field, &unit, 1);
    }
    case 'p':
        // A precision of 16 gives leading zeros at any width, and size 8 keeps writeInteger from
        // cutting the address to 32 bits.
        field.precision = 16;
        field.conversion = 'X';
        arg.size = 8;
        return writeInteger(out, field, arg);
    case 'd':
    case 'i':
    case 'u':
    case 'x':
    case 'X':
    case 'o':
        return writeInteger(out, field, arg);
    default:
        return writeReal(out, field, arg.real);
    }
}

// A number of the other kind is converted, as a cast would.
bool convert(FmtArg& arg, char conversion) {
    if (arg.kind == FmtArg::Integer && takes(conversion, FmtArg::Real) && conversion != 'p') {
        arg.real = arg.isSigned ? double(Int64(arg.integer)) : double(arg.integer);
        return true;
    }
    // The bound lies just below 2^63, beyond which the cast is undefined. It also turns away
    // infinity and nan, which then print as "(?)".
    if (arg.kind == FmtArg::Real && takes(conversion, FmtArg::Integer) && std::fabs(arg.real) < 9.2e18) {
        arg.integer = UInt64(Int64(arg.real));
        arg.size = 8;
        return true;
    }
    return false;
}

void appendLiteral(Output& out, const TCHAR* text, std::size_t length) { out.append(text, length); }

void appendLiteral(Output& out, const char* text, std::size_t length) {
    // Widening unit by unit is right for ASCII only; a run with any other char is converted as a
    // whole.
    if (std::none_of(text, text + length, [](char c) { return c & 0x80; })) return out.append(text, length);
    const CString wide(text, int(length));
    out.append(wide.GetString(), std::size_t(wide.GetLength()));
}

// Whether the size in a field, such as "%I64d", "%llu" or "%zu", is that of a 64-bit integer.
template <class C> bool has64BitSize(const C* percent, const C* end) {
    // `end` must lie just behind a conversion, so conversion[-1] is at the least the "%". The size
    // matters for narrower arguments: "%llx" of an int -1 prints 16 digits, "%x" only 8.
    const C* const conversion = end - 1;
    if (conversion - percent >= 3 && conversion[-1] == 'l' && conversion[-2] == 'l') return true;
    if (conversion - percent >= 4 && conversion[-3] == 'I' && conversion[-2] == '6') return true;
    return conversion[-1] == 'I' || conversion[-1] == 'z' || conversion[-1] == 'j' || conversion[-1] == 't';
}

template <class C> bool formatInto(Output& out, const C* format, FmtArgs args) {
    bool matches = true;
    const FmtArg* next = args.items;
    const FmtArg* const end = args.items + args.count;
    const auto takeStar = [&](int& value) {
        // An argument that does not fit is not consumed; it is left for the value.
        if (next == end || next->kind != FmtArg::Integer) {
            matches = false;
            return;
        }
        value = std::clamp(int((next++)->integer), -highestWidth, highestWidth);
    };
    while (*format) {
        const C* const literal = format;
        while (*format && *format != '%') ++format;
        if (format != literal) appendLiteral(out, literal, std::size_t(format - literal));
        if (!*format) break;
        const C* const percent = format++;
        if (*format == '%') {
            appendLiteral(out, format++, 1);
            continue;
        }
        FormatField field;
        format = readField(format, field);
        if (field.starWidth) takeStar(field.width);
        if (field.starPrecision) takeStar(field.precision);
        // A negative star width means left alignment. The clamp in takeStar makes the negation
        // safe from overflow.
        if (field.width < 0) field.left = true, field.width = -field.width;
        if (!field.conversion) { // not a field at all: it stands as it is
            matches = false;
            // The unit that readField stopped at is not part of this copy; the next round handles
            // it, so "%y" comes out whole.
            appendLiteral(out, percent, std::size_t(format - percent));
            continue;
        }
        // A missing argument has the kind None, which no conversion takes, so it ends as "(?)".
        FmtArg arg = next == end ? FmtArg() : *next++;
        if (!takes(field.conversion, arg.kind)) {
            matches = false;
            if (!convert(arg, field.conversion)) {
                out.append("(?)", 3);
                continue;
            }
        }
        if (arg.kind == FmtArg::Integer && has64BitSize(percent, format)) arg.size = 8;
        writeArgument(out, field, arg);
    }
    // Arguments left over do not count as a mismatch here, unlike in checkFormat. formatMessage
    // relies on this.
    return matches;
}

} // namespace

CString vformat(const FormatText& format, FmtArgs args, bool* matches) {
    Output out;
    // A format with neither text gives an empty result that counts as matching.
    const bool fits = format.wide     ? formatInto(out, format.wide, args)
                      : format.narrow ? formatInto(out, format.narrow, args)
                                      : true;
    if (matches) *matches = fits;
    return out.take();
}
