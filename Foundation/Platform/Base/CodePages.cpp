/*
 * Converts text between 8-bit code pages and UTF-16 with the calling rules of the Windows
 * functions. UTF-8, which also stands for the default code pages, is handled by loops in this
 * code, and the other pages go through ICU. Both ways share one contract: a size of 0 asks for the
 * length needed, and a failure returns 0 with the reason in the last error. A target that is too
 * small may already be partly written when the call fails.
 */
#include "Platform/Base/Text.h"

#include <cstdio>
#include <cstring>
#include <memory>
#include <unicode/ucnv.h>
#include <unicode/ucnv_cb.h>

namespace {

constexpr TCHAR replacement = 0xFFFD;

// Takes what a conversion gives, counting also what no longer fits.
template <class T> struct Target {
    T* at;
    int size;
    Int64 count = 0;
    void put(T unit) {
        // Counting goes on after the target is full, so the same loop serves for measuring and for
        // writing.
        if (count < size) at[count] = unit;
        ++count;
    }
    int finish() const {
        // With size 0 the count is the answer; one too large for an int falls through to the
        // error.
        if (size == 0 && count <= INT32_MAX) return int(count);
        if (count <= size) return int(count);
        SetLastError(ERROR_INSUFFICIENT_BUFFER);
        return 0;
    }
};

// The code point of the UTF-8 sequence at `at`, and its length; a length of 0 when it is no valid one.
char32_t decodeUtf8(const unsigned char* at, const unsigned char* end, int& length) {
    const unsigned char lead = *at;
    // Continuation bytes and C0 and C1, which could only begin overlong forms, get 0. Leads from
    // F5 get 3 here and are put right on the next line.
    length = lead < 0x80 ? 1 : lead >= 0xF0 && lead < 0xF5 ? 4 : lead >= 0xE0 ? 3 : lead >= 0xC2 ? 2 : 0;
    if (lead >= 0xF5 || end - at < length) length = 0;
    if (length <= 1) return lead;
    // Keeps the payload bits of the lead: the mask is 1F, 0F or 07 for lengths 2, 3 and 4. E2 82
    // AC gives 2, then 82, then 20AC in hex.
    char32_t point = lead & (0x7F >> length);
    for (int i = 1; i < length; ++i) {
        if ((at[i] & 0xC0) != 0x80) {
            length = 0;
            return lead;
        }
        point = point << 6 | (at[i] & 0x3F);
    }
    // Rejects overlong forms, such as E0 80 80, whose value 0 is below 0x800. Surrogates and
    // values above 0x10FFFF are refused as well.
    const char32_t lowest = length == 4 ? 0x10000 : length == 3 ? 0x800 : 0x80;
    if (point < lowest || point > 0x10FFFF || (point >= 0xD800 && point < 0xE000)) length = 0;
    return point;
}

TCHAR fromWindows1252(unsigned char byte) {
    static constexpr TCHAR high[] =
        u"\u20AC\x81\u201A\u0192\u201E\u2026\u2020\u2021\u02C6\u2030\u0160\u2039\u0152\x8D\u017D\x8F"
        u"\x90\u2018\u2019\u201C\u201D\u2022\u2013\u2014\u02DC\u2122\u0161\u203A\u0153\x9D\u017E\u0178";
    // Outside 0x80 to 0x9F the character has the same number as the byte.
    return byte >= 0x80 && byte < 0xA0 ? high[byte - 0x80] : byte;
}

bool isUtf8(UINT codePage) { return codePage == CP_ACP || codePage == CP_THREAD_ACP || codePage == CP_UTF8; }

using Converter = std::unique_ptr<UConverter, decltype(&ucnv_close)>;

Converter openConverter(UINT codePage) {
    Converter converter(nullptr, ucnv_close);
    for (const char* pattern : {"windows-%u", "cp%u", "ISO-8859-%u"}) {
        char name[32];
        // ISO pages are numbered from 28591, so that one becomes "ISO-8859-1". For a number below
        // 28590 the subtraction wraps to a huge one, for which no converter is found.
        std::snprintf(name, sizeof name, pattern, pattern[0] == 'I' ? codePage - 28590 : codePage);
        // Reset for each name, because ICU does nothing when it is handed an error from before.
        UErrorCode error = U_ZERO_ERROR;
        converter.reset(ucnv_open(name, &error));
        if (converter) return converter;
    }
    SetLastError(ERROR_INVALID_PARAMETER);
    return converter;
}

int answer(int count, int size, UErrorCode error) {
    // Tested before the size, so that bad input fails a measuring call too.
    if (error == U_INVALID_CHAR_FOUND || error == U_ILLEGAL_CHAR_FOUND || error == U_TRUNCATED_CHAR_FOUND) {
        SetLastError(ERROR_NO_UNICODE_TRANSLATION);
        return 0;
    }
    // When measuring, ICU reports an overflow along with the right count, so success is not
    // required for size 0.
    if (size == 0 || (U_SUCCESS(error) && count <= size)) return count;
    SetLastError(ERROR_INSUFFICIENT_BUFFER);
    return 0;
}

// Carries the substitute into the ICU callback and brings back whether it was needed.
struct DefaultChar {
    const char* text;
    bool isUsed = false;
};

void writeDefaultChar(const void* context, UConverterFromUnicodeArgs* args, const UChar*, std::int32_t,
                      UChar32, UConverterCallbackReason reason, UErrorCode* error) {
    // The later reasons are reset, close and clone. Closing happens after the caller's
    // `DefaultChar` is gone, so the context must not be touched then.
    if (reason > UCNV_IRREGULAR) return;
    auto* const defaultChar = static_cast<DefaultChar*>(const_cast<void*>(context));
    defaultChar->isUsed = true;
    *error = U_ZERO_ERROR;
    ucnv_cbFromUWriteBytes(args, defaultChar->text, std::int32_t(std::strlen(defaultChar->text)), 0, error);
}

} // namespace

int MultiByteToWideChar(UINT codePage, DWORD flags, const char* text, int length, TCHAR* target, int size) {
    // The terminating NUL is converted and counted: "ab" with length -1 gives 3.
    if (length < 0) length = int(std::strlen(text)) + 1;
    if (!isUtf8(codePage)) {
        const Converter converter = openConverter(codePage);
        if (!converter) return 0;
        UErrorCode error = U_ZERO_ERROR;
        if (flags & MB_ERR_INVALID_CHARS)
            ucnv_setToUCallBack(converter.get(), UCNV_TO_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &error);
        const int count = ucnv_toUChars(converter.get(), target, size, text, length, &error);
        return answer(count, size, error);
    }
    Target<TCHAR> out{target, size};
    auto* at = reinterpret_cast<const unsigned char*>(text);
    for (auto* const end = at + length; at < end;) {
        int bytes;
        const char32_t point = decodeUtf8(at, end, bytes);
        if (bytes == 0) {
            if (flags & MB_ERR_INVALID_CHARS) {
                SetLastError(ERROR_NO_UNICODE_TRANSLATION);
                return 0;
            }
            // Only the one bad byte is consumed, and reading resumes at the next. For E2 41 under
            // CP_UTF8 this gives U+FFFD and 'A'; under the default pages the E2 is read as
            // Windows-1252.
            out.put(codePage == CP_UTF8 ? replacement : fromWindows1252(*at));
            ++at;
        } else if (point < 0x10000)
            out.put(TCHAR(point)), at += bytes;
        else {
            // 0xD7C0 is 0xD800 less 0x10000 >> 10. U+1F600 gives D7C0 + 7D = D83D, then DC00 + 200
            // = DE00.
            out.put(TCHAR(0xD7C0 + (point >> 10)));
            out.put(TCHAR(0xDC00 + (point & 0x3FF)));
            at += bytes;
        }
    }
    return out.finish();
}

int WideCharToMultiByte(UINT codePage, DWORD flags, const TCHAR* text, int length, char* target, int size,
                        const char* defaultChar, BOOL* usedDefaultChar) {
    if (length < 0) length = int(wcslen(text)) + 1;
    // Cleared before anything can fail, so the caller finds a value on the early return too.
    if (usedDefaultChar) *usedDefaultChar = 0;
    if (!isUtf8(codePage)) {
        const Converter converter = openConverter(codePage);
        if (!converter) return 0;
        DefaultChar standIn{defaultChar ? defaultChar : "?"};
        UErrorCode error = U_ZERO_ERROR;
        ucnv_setFallback(converter.get(), !(flags & WC_NO_BEST_FIT_CHARS));
        ucnv_setFromUCallBack(converter.get(), writeDefaultChar, &standIn, nullptr, nullptr, &error);
        const int count = ucnv_fromUChars(converter.get(), target, size, text, length, &error);
        if (usedDefaultChar) *usedDefaultChar = standIn.isUsed;
        return answer(count, size, error);
    }
    Target<char> out{target, size};
    for (int i = 0; i < length; ++i) {
        char32_t point = text[i];
        if (point < 0x80) {
            out.put(char(point));
            continue;
        }
        // The length is checked before the next unit is read, so a high half at the very end
        // counts as unpaired.
        const bool isPair = (point & 0xFC00) == 0xD800 && i + 1 < length && (text[i + 1] & 0xFC00) == 0xDC00;
        if (isPair)
            point = 0x10000 + ((point & 0x3FF) << 10) + (text[++i] & 0x3FF);
        else if ((point & 0xF800) == 0xD800) { // half a pair has no 8-bit form
            if (usedDefaultChar) *usedDefaultChar = 1;
            // The caller's substitute is copied byte for byte; without one, U+FFFD is written as
            // three bytes. The flag is set in both cases.
            if (defaultChar) {
                for (const char* at = defaultChar; *at; ++at) out.put(*at);
                continue;
            }
            point = replacement;
        }
        // Each range writes its own lead, and the longer forms share the trailing bytes. U+20AC
        // gives E0 | 2, 80 | 2 and 80 | 2C, which is E2 82 AC.
        if (point < 0x800)
            out.put(char(0xC0 | point >> 6));
        else {
            if (point < 0x10000)
                out.put(char(0xE0 | point >> 12));
            else {
                out.put(char(0xF0 | point >> 18));
                out.put(char(0x80 | (point >> 12 & 0x3F)));
            }
            out.put(char(0x80 | (point >> 6 & 0x3F)));
        }
        out.put(char(0x80 | (point & 0x3F)));
    }
    return out.finish();
}
