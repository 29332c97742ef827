/*
 * Writes a GUID as 26 digits of five bits each and reads such a text back. Both directions go
 * through one 128-bit number, so the digits follow the order of the GUID's usual text. As 26
 * digits hold 130 bits, the first digit written is at most 7.
 */
#include "Bedrock/Core/Values/GUIDradix32.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"

namespace {

__extension__ using UInt128 = unsigned __int128;
constexpr int digitCount = 26;

// The number whose hexadecimal digits are those of the GUID's text.
UInt128 numberOf(const GUID& guid) {
    // Data2 must be widened to an unsigned type before the shift: as a promoted int, 0x8000 would
    // turn negative and its sign bits would spread over Data1.
    UInt128 number = UInt64(guid.Data1) << 32 | DWORD(guid.Data2) << 16 | guid.Data3;
    for (const BYTE byte : guid.Data4) number = number << 8 | byte;
    return number;
}

GUID guidOf(UInt128 number) {
    GUID guid = {DWORD(number >> 96), WORD(number >> 80), WORD(number >> 64), {}};
    for (int i = 0; i < 8; ++i) guid.Data4[i] = BYTE(number >> (56 - 8 * i));
    return guid;
}

} // namespace

CString ConversionBetweenGUIDandRadix32::guidAsRadix32(const GUIDvalue& guid) {
    CString text;
    TCHAR* const digits = text.GetBufferSetLength(digitCount);
    UInt128 number = numberOf(guid.asGUID());
    // The lowest five bits are the last digit, so the text is filled from its end.
    for (int i = digitCount - 1; i >= 0; --i, number >>= 5)
        digits[i] = u"0123456789ABCDEFGHIJKLMNOPQRSTUV"[number & 31];
    return text;
}

GUIDvalue ConversionBetweenGUIDandRadix32::radix32AsGuid(const AString& text) {
    UInt128 number = 0;
    bool isNumber = text.getLength() == digitCount;
    for (int i = 0; isNumber && i < digitCount; ++i) {
        const TCHAR digit = foldCase(text[i]);
        isNumber = iswdigit(digit) || (digit >= u'a' && digit <= u'v');
        number = number << 5 | unsigned(iswdigit(digit) ? digit - u'0' : digit - u'a' + 10);
    }
    const GUIDvalue guid = isNumber ? guidOf(number) : GUID();
    if (guid.isNull()) dbgWarn(formatText("This string %s is not a valid GUID string", text));
    return guid;
}

CString ConversionBetweenGUIDandRadix32::createARadix32String() {
    return guidAsRadix32(GUIDvalue(GUIDconstructNew));
}
