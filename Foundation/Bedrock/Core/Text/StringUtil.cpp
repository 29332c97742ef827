/*
 * Rewrites texts for other uses, joins them, takes them apart and compares them, with no state
 * kept between calls. Quoting for actions and for Visual Basic shares `forEachUnit`, which settles
 * what counts as one line break; the length-limited joins share `joinBounded`. The natural order
 * of names cuts both texts into runs with `takeRun` and compares them pair by pair. The functions
 * for files come last and turn file exceptions into `Err`.
 */
#include "Bedrock/Core/Text/StringUtil.h"

#include "Bedrock/Core/Text/AStringLists.h"
#include "Bedrock/Core/Values/Err.h"
#include "Bedrock/Core/Values/GUIDvalue.h"
#include "Bedrock/Core/Values/ResourceId.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/Base/Utf8.h"
#include "Platform/Files/CStdioFile.h"
#include "Platform/Values/Com.h"

#include <algorithm>
#include <cctype>
#include <climits>
#include <string_view>
#include <zlib.h>

namespace {

// The view borrows the units of `text`, so it must not outlive it.
std::u16string_view viewOf(const AString& text) { return {text.astr(), std::size_t(text.getLength())}; }

// Goes through a text, giving each line break (CR LF, CR or LF) to `lineBreak` and each other unit to
// `other`.
template <class LineBreak, class Other>
void forEachUnit(const AString& text, LineBreak lineBreak, Other other) {
    for (const TCHAR* at = text; *at; ++at) {
        // Reading `at[1]` is in bounds because the text ends in a zero. CR LF is tested first, or
        // it would count as two breaks. `lineBreak` also gets a pointer to what follows the break,
        // so it can tell whether the text goes on.
        if (at[0] == u'\r' && at[1] == u'\n')
            lineBreak(u"\r\n", ++at + 1);
        else if (*at == u'\r' || *at == u'\n')
            lineBreak(*at == u'\r' ? u"\r" : u"\n", at + 1);
        else
            other(*at);
    }
}

AString joinBounded(const Arr<AString>& items, const TCHAR* separator, int maxLength) {
    AString result;
    int total = 0;
    for (int i = 0; i < items.size(); ++i) {
        if (i) result.append(separator);
        // Each item counts with 3 units on top of its length, whatever the separator. With a
        // `maxLength` of 10, "abc" makes 6 and "def" makes 12, so the result is "abc, ...": the
        // separator is already there when the limit is noticed.
        total += items[i].getLength() + 3;
        if (maxLength && total > maxLength) return result.append(u"...");
        result.append(items[i]);
    }
    return result;
}

int sign(int value) { return (value > 0) - (value < 0); }

} // namespace

AString StringUtil::enquoteForActions(const AString& text) {
    AString result;
    forEachUnit(
        text, [&](const TCHAR*, const TCHAR*) { result.append(u"\\n"); },
        [&](TCHAR unit) {
            if (unit == u'\\')
                result.append(u"\\\\");
            else if (unit == u'"')
                result.append(u"\\q");
            else
                result.append(unit);
        });
    return result;
}

AString StringUtil::dequoteFromActions(const AString& text) {
    AString result;
    for (const TCHAR* at = text; *at; ++at) {
        if (*at != u'\\') {
            result.append(*at);
            continue;
        }
        // A backslash at the very end is dropped. Without the break, the loop would step past the
        // closing zero. A backslash before a unit not handled below is dropped together with that
        // unit.
        if (!*++at) break;
        if (*at == u'\\')
            result.append(u'\\');
        else if (*at == u'q')
            result.append(u'"');
        else if (*at == u'n')
            result.append(u"\r\n");
    }
    return result;
}

AString StringUtil::enquoteForVB(const AString& text) {
    AString result;
    forEachUnit(
        text,
        [&](const TCHAR* lineBreak, const TCHAR*) {
            // Closes the literal, joins the constant and opens a new literal: a, CR LF, b becomes
            // a" & vbCrLf & "b. Only CR LF has a second unit, so `lineBreak[1]` tells it from the
            // single breaks.
            result.append(u"\" & ").append(lineBreak[1]          ? u"vbCrLf"
                                           : *lineBreak == u'\r' ? u"vbCr"
                                                                 : u"vbLf");
            result.append(u" & \"");
        },
        [&](TCHAR unit) {
            // A quote inside a literal is written twice.
            if (unit == u'"') result.append(unit);
            result.append(unit);
        });
    return result;
}

AString StringUtil::encommentForVB(const AString& text, bool lfOnly) {
    AString result;
    forEachUnit(
        text,
        [&](const TCHAR*, const TCHAR* rest) {
            result.append(lfOnly ? u"\n" : u"\r\n");
            // A break at the very end gets no mark, so no empty comment line follows the text.
            if (*rest) result.append(u'\'');
        },
        [&](TCHAR unit) { result.append(unit); });
    return result;
}

AString StringUtil::enquoteDelimited(const AString& text, TCHAR delimiter) {
    const AString mark(delimiter, 1);
    AString inner = text;
    // Inner delimiters are doubled before the outer ones are added, which must stay single: a'b
    // becomes 'a''b'.
    inner.replace(mark, mark + mark);
    return mark + inner + mark;
}

AString StringUtil::convertNumbersToWildcards(const AString& text) {
    // The first character does not start a run even if it is a digit: "12 A" becomes "1* A".
    AString result = text.left(1);
    bool isNumber = false;
    for (int i = 1; i < text.getLength(); ++i) {
        const TCHAR unit = text[i];
        const TCHAR folded = foldCase(unit);
        if (iswdigit(unit)) {
            if (!isNumber) result.append(u'*');
            isNumber = true;
        } else if (!isNumber || folded < u'a' || folded > u'f') {
            // Letters a to f vanish only while a run lasts; any other unit ends it. "Room 5bed"
            // becomes "Room *", but "Door 3rd" becomes "Door *rd", because the r ends the run
            // before the d.
            result.append(unit);
            isNumber = false;
        }
    }
    return result;
}

AString StringUtil::urlEncode(const AString& text) {
    AString result = text;
    result.replace(u" ", u"%20");
    return result;
}

AString StringUtil::urlDecode(const AString& text) {
    const std::string bytes = toUtf8(text);
    std::string result;
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        const auto isHex = [&](std::size_t at) {
            return at < bytes.size() && std::isxdigit(BYTE(bytes[at]));
        };
        // A percent sign without two hex digits behind it stays as it is, so "5%" is unchanged
        // while "%41" becomes "A". The check also ensures that `std::stoi` gets digits it can
        // convert.
        if (bytes[i] == '%' && isHex(i + 1) && isHex(i + 2)) {
            result += char(std::stoi(bytes.substr(i + 1, 2), nullptr, 16));
            i += 2;
        } else
            result += bytes[i];
    }
    return result.c_str();
}

AString StringUtil::stringArrToCommaSep(const Arr<AString>& items, int maxLength) {
    return joinBounded(items, u", ", maxLength);
}

void StringUtil::combineArrayToStrings(const Arr<AString>& items, AString& out, TCHAR separator,
                                       int maxLength) {
    out = joinBounded(items, AString(separator, 1), maxLength);
}

void StringUtil::combineSetToStrings(const std::set<AString, AStringLessWithCase>& items, AString& out) {
    AString result;
    for (const AString& item : items) {
        // Comparing addresses finds the first item without a counter.
        if (&item != &*items.begin()) result.append(u',');
        result.append(item);
    }
    out = result;
}

AString StringUtil::createAndXMoreString(int maxLines, const vmk::Set<AString>& first,
                                         const vmk::Set<AString>& second, const ResourceId& andMoreFormat) {
    if (maxLines <= 0) {
        dbgWarn("The and-X-more function was called with a non-positive maxLines");
        return {};
    }
    // An item that is in both sets counts twice. The sum is formed in 64 bits so that it cannot
    // overflow.
    const Int64 total = Int64(first.size()) + second.size();
    // With `maxLines` 3 and four items, listing three would leave just one over. So `most` becomes
    // 2, and the last line reports 2 omitted.
    const int most = total == Int64(maxLines) + 1 ? maxLines - 1 : maxLines;
    Arr<AString> lines;
    for (const auto* items : {&first, &second})
        for (const AString& item : *items)
            if (lines.size() < most) lines.appendOne(item);
    if (total > lines.size()) lines.appendOne(AString().formatRes(andMoreFormat, total - lines.size()));
    return joinStrings(u'\n', lines);
}

void StringUtil::extractStringsToArray(const AString& text, Arr<AString>& out, TCHAR separator) {
    // The copy is taken before `out` is cleared, so `text` may be one of the items of `out`.
    AString trimmed = text;
    trimmed.trim();
    out.clear();
    for (int start = 0; start < trimmed.getLength();) {
        int end = trimmed.find(separator, start);
        // An empty part is skipped, not added: in "a,,b" the second comma is found at `start`
        // itself, and the result is "a" and "b".
        if (end == start) {
            ++start;
            continue;
        }
        if (end < 0) end = trimmed.getLength();
        out.appendOne(trimmed.mid(start, end - start).trimRight());
        start = end + 1;
        while (start < trimmed.getLength() && iswspace(trimmed[start])) ++start;
    }
}

void StringUtil::extractStringsToSet(const AString& text, std::set<AString, AStringLessWithCase>& out) {
    Arr<AString> parts;
    extractStringsToArray(text, parts, u',');
    // What `out` already holds stays, unlike in `extractStringsToArray`.
    out.insert(parts.begin(), parts.end());
}

void StringUtil::split(const AString& text, TCHAR separator, Arr<AString>& out) {
    Arr<AString> parts = splitString(text, separator);
    if (parts.last().isEmpty()) parts.remove(-1);
    out.concat(parts);
}

void StringUtil::makeStringListFromBufferOfFileNames(Arr<AString>& list, const TCHAR* buffer,
                                                     int bufferLength) {
    std::u16string_view rest(buffer, std::size_t(std::max(bufferLength, 0)));
    // Takes the units up to the next zero, or all that are left if there is none, and never reads
    // beyond `bufferLength`. Each call shortens `rest` until it is empty.
    const auto next = [&rest] {
        const std::u16string_view name = rest.substr(0, rest.find(u'\0'));
        rest.remove_prefix(std::min(name.size() + 1, rest.size()));
        return AString(CString(name.data(), int(name.size())));
    };
    const AString folder = next();
    if (folder.isEmpty()) return;
    while (!rest.empty()) {
        const AString name = next();
        if (name.isEmpty()) {
            // An empty name ends the buffer. If no file came before it, the first entry was not a
            // folder but the one chosen path. This test relies on `list` being empty at the call.
            if (list.empty()) list.appendOne(folder);
            return;
        }
        list.appendOne(folder + u"\\" + name);
    }
}

int StringUtil::findInArr(const Arr<AString>& items, const AString& text, int start, bool caseSensitive) {
    if (start < 0) return -1;
    return items.find(
        [&](const AString& item) {
            return (caseSensitive ? item.compare(text) : item.compareNoCase(text)) == 0;
        },
        start);
}

namespace {

// Takes the next stretch of digits, or of anything else, from the front of a text.
std::u16string_view takeRun(std::u16string_view& text) {
    // The text must not be empty. The run then has at least one unit, so a loop over the runs
    // always ends: "file10b" gives "file", "10" and "b".
    const bool isNumber = iswdigit(text.front());
    const auto end = std::ranges::find_if(text, [&](TCHAR unit) { return iswdigit(unit) != isNumber; });
    const std::u16string_view run = text.substr(0, std::size_t(end - text.begin()));
    text.remove_prefix(run.size());
    return run;
}

// Compares digits without converting them, so numbers of any length work. Once leading zeros are
// gone the longer number is the greater, and equal lengths compare digit by digit: "007" and "12"
// become "7" and "12", which gives -1. A run of zeros becomes empty and equals any other such run.
int compareNumbers(std::u16string_view a, std::u16string_view b) {
    a.remove_prefix(std::min(a.find_first_not_of(u'0'), a.size()));
    b.remove_prefix(std::min(b.find_first_not_of(u'0'), b.size()));
    return a.size() == b.size() ? sign(a.compare(b)) : a.size() < b.size() ? -1 : 1;
}

} // namespace

int StringUtil::compareAlphaNumericNames(const AString& a, const AString& b) {
    std::u16string_view restA = viewOf(a), restB = viewOf(b);
    // Holds the first difference in leading zeros or case, which decides only if nothing else
    // differs. "file01" comes after "file1", but "file01a" comes before "file1b" because the
    // letters decide first.
    int tieBreak = 0;
    while (!restA.empty() && !restB.empty()) {
        const std::u16string_view runA = takeRun(restA), runB = takeRun(restB);
        const int lengths = sign(int(runA.size()) - int(runB.size()));
        if (iswdigit(runA.front()) && iswdigit(runB.front())) {
            if (const int order = compareNumbers(runA, runB)) return order;
            if (!tieBreak) tieBreak = lengths;
            continue;
        }
        // The runs are not closed by a zero, so the comparison is limited to the shorter one. If
        // that part is equal, the shorter run comes first.
        if (const int order = _wcsnicmp(runA.data(), runB.data(), std::min(runA.size(), runB.size())))
            return order;
        if (lengths) return lengths;
        // Equal but for case: the unit values decide, so "Wall" comes before "wall".
        if (!tieBreak) tieBreak = sign(runA.compare(runB));
    }
    // The text that ends first comes first.
    if (restA.empty()) return restB.empty() ? tieBreak : -1;
    return 1;
}

int StringUtil::compareFuzzily(const TCHAR* a, const TCHAR* b) {
    AString fuzzyA(a), fuzzyB(b);
    makeFuzzy(&fuzzyA);
    makeFuzzy(&fuzzyB);
    return fuzzyA.compare(fuzzyB);
}

void StringUtil::makeFuzzy(AString* text) {
    // Changes the text in place: "My 'Wall'" becomes "MYWALL".
    for (const TCHAR* unit : {u"\"", u"'", u"\n", u"\r", u"\t", u" "}) text->replace(unit, u"");
    text->toUpper();
}

int StringUtil::compareStringSpecial(const AString& a, const AString& b) {
    // Different lengths give -1 whichever text comes first, so the result tests for equality and
    // cannot serve as a sort order.
    if (a.getLength() != b.getLength()) return -1;
    for (int i = 0; i < a.getLength(); ++i)
        if (a[i] != b[i] && a[i] < 127 && b[i] < 127) return a[i] - b[i];
    return 0;
}

bool StringUtil::findNoCase(const AString& text, const AString& part) {
    const std::u16string_view all = viewOf(text), wanted = viewOf(part);
    const auto equal = [](TCHAR a, TCHAR b) { return foldCase(a) == foldCase(b); };
    // An empty part is never found. Without this test, `std::search` would find it in every text
    // that is not empty.
    return !part.isEmpty() &&
           std::search(all.begin(), all.end(), wanted.begin(), wanted.end(), equal) != all.end();
}

int StringUtil::countChars(const AString& text, TCHAR unit) {
    return int(std::ranges::count(viewOf(text), unit));
}

DWORD StringUtil::getCRC(const AString& text) {
    // The length is given in bytes, two for each unit. Case matters, since the raw units are
    // summed.
    return DWORD(
        crc32_z(0, reinterpret_cast<const Bytef*>(text.astr()), viewOf(text).size() * sizeof(TCHAR)));
}

void StringUtil::addBrackets(AString* text) {
    if (text->find(u' ') < 0) return;
    AString left, right;
    left.loadString(ResourceId(u"IDS_LEFT_BRACKET", 395));
    right.loadString(ResourceId(u"IDS_RIGHT_BRACKET", 396));
    *text = left + *text + right;
}

void StringUtil::appendSentence(AString* text, const AString& sentence) {
    if (sentence.isEmpty()) return;
    if (!text->isEmpty()) {
        AString end;
        end.loadString(ResourceId(u"IDS_END_OF_SENTENCE", 33787));
        // Trims an end that is already there before adding one, so that it does not appear twice.
        text->trimRight(end.astr()).append(end);
    }
    text->append(sentence);
}

void StringUtil::addTextLineIfNotEmpty(AString* text, const ResourceId& format, const AString& value) {
    if (value.isEmpty()) return;
    if (!text->isEmpty()) text->append(u"\r\n");
    text->append(AString().formatRes(format, value));
}

void StringUtil::convertGeoLocationName(const AString& name, AString* out, vmk::Set<AString>* used) {
    AString result = name;
    for (const TCHAR* unit = u"<>/\\\"':?*|,="; *unit; ++unit) result.replace(*unit, u'-');
    // The insertion is both the test and the entry: it fails while the name is taken. If "A-B" is
    // in use, "A/B" first becomes "A-B" and then "A-B(2)".
    for (int number = 2; !used->insert(result).second; ++number) result.format("%s(%d)", result, number);
    *out = result;
}

AString StringUtil::generateGuidString() {
    GUID guid;
    // Gives an empty text when no GUID can be created.
    return CoCreateGuid(&guid) == S_OK ? AString(StringFromCLSID(guid)) : AString();
}

AString StringUtil::makeGuidNamePair(const GUIDvalue& guid, const AString& name) {
    return u"{" + guid.asAString() + u"}" + name;
}

bool StringUtil::splitGuidNamePair(const AString& text, GUIDvalue* guid, AString* name) {
    const int open = text.find(u'{');
    const int close = text.find(u'}');
    // The second test also covers a missing "}", since -1 is less than any valid `open`. The first
    // braces count, so the name may contain others.
    if (open < 0 || close < open) return false;
    *guid = GUIDvalue(text.mid(open + 1, close - open - 1));
    *name = text.mid(close + 1);
    return true;
}

bool StringUtil::splitParenthesizedNumberFromString(const AString& text, AString* base, int* number) {
    AString trimmed = text;
    trimmed.trimRight();
    // The last "(" counts: "Wall (a) (3)" gives "Wall (a)" and 3. Blanks after the ")" have been
    // trimmed, so the text must end in it.
    const int open = trimmed.reverseFind(u'(');
    const int close = trimmed.getLength() - 1;
    if (open < 0 || trimmed[close] != u')') return false;
    int value;
    // The number is parsed before any output is set, which keeps both outputs untouched on
    // failure. Blanks around it are allowed, as in "( 3 )".
    if (!trimmed.mid(open + 1, close - open - 1).trim().toInt(&value)) return false;
    if (base) *base = trimmed.left(open).trim();
    if (number) *number = value;
    return true;
}

bool StringUtil::splitTrailingNumberFromString(AString& text, int& number) {
    // Unlike the function above, this one sets `number` even when it fails.
    number = 0;
    int first = text.getLength();
    while (first > 0 && iswdigit(text[first - 1])) --first;
    // Fails without trailing digits or above the range of an int. `_wcstoui64` yields its greatest
    // value on overflow, so longer numbers are refused as well. For "Level 12", `first` is 6.
    if (first == text.getLength() || _wcstoui64(text.astr() + first, nullptr, 10) > INT32_MAX) return false;
    number = _wtoi(text.astr() + first);
    const AString base = text.left(first).trimRight();
    if (!base.isEmpty()) text = base;
    return true;
}

void StringUtil::convertMultiByteCString(CString* text, UINT codePage) {
    std::string bytes;
    // Keeps the low byte of each unit, so 0xFFE9, a byte widened with its sign, gives 0xE9 again.
    // All bytes are collected before decoding because one character may take several: 0xC3 and
    // 0xA9 in UTF-8 make the single unit 0xE9.
    for (const TCHAR unit : std::u16string_view(*text, std::size_t(text->GetLength()))) bytes += char(unit);
    *text = CString(bytes.data(), int(bytes.size()), codePage);
}

void StringUtil::convertMultiByteAString(AString* text, UINT codePage) {
    CString units(text->astr());
    convertMultiByteCString(&units, codePage);
    *text = units;
}

std::string StringUtil::toUtf8(const AString& text) { return platform::utf8(viewOf(text)); }

AString StringUtil::fromUtf8(const std::string& text) {
    if (text.size() > INT_MAX) throw std::bad_alloc(); // as for all texts that are too long
    return CString(text.data(), int(text.size()), CP_UTF8);
}

Err StringUtil::readString(CStdioFile& file, bool multiByte, AString* out, bool* gotLine) {
    if (!out || !gotLine) {
        dbgWarn("Invalid call of readMultiByteString.");
        return Err::Failure;
    }
    CString line;
    try {
        *gotLine = multiByte ? file.ReadMultiByteString(line) : file.ReadString(line);
    } catch (CFileException* exception) {
        // MFC throws a pointer that the catcher has to release. `out` is unchanged on this path.
        const OwnedException owned(exception);
        return Err::Failure;
    }
    *out = line;
    // The end of the file is a success too, so callers must check `gotLine` as well as the result.
    return Err::Success;
}

Err StringUtil::writeString(CStdioFile& file, bool multiByte, const AString& text) {
    try {
        if (multiByte) {
            const std::string bytes = toUtf8(text);
            // Writes just the UTF-8 bytes, with no zero or line break; a caller who wants a line
            // includes the break in `text`.
            file.Write(bytes.data(), UINT(bytes.size()));
        } else {
            file.WriteString(text);
        }
    } catch (CFileException* exception) {
        const OwnedException owned(exception);
        return Err::Failure;
    }
    return Err::Success;
}
