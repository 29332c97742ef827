// String utilities beyond `AString`: quoting for journals and scripts, readable lists, natural ordering of
// names, pairs of a GUID and a name, 8-bit text, and lines of files.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Text/AString.h"

#include <set>
#include <string>

enum class Err : int; // Core/Values/Err.h

class CStdioFile;
class GUIDvalue;
class ResourceId;

namespace StringUtil {

// Actions are lines of the journal: "\\", "\q" and "\n" stand for backslash, double quote and line break.
// Every line break comes back as CR LF.
AString enquoteForActions(const AString& text);
AString dequoteFromActions(const AString& text);
AString enquoteForVB(const AString& text);                // for between the quotes of a Visual Basic literal
AString encommentForVB(const AString& text, bool lfOnly); // every line but the first gets its comment mark
AString enquoteDelimited(const AString& text, TCHAR delimiter);
// Replaces each run of digits, with any letters a to f in or behind it, by "*". The first character stays.
AString convertNumbersToWildcards(const AString& text); // "Wall 12ab" becomes "Wall *"
AString urlEncode(const AString& text);                 // blanks only
AString urlDecode(const AString& text);

// Joining. A `maxLength` other than 0 bounds the text, which then ends in "...".
AString stringArrToCommaSep(const Arr<AString>& items, int maxLength);
void combineArrayToStrings(const Arr<AString>& items, AString& out, TCHAR separator, int maxLength);
void combineSetToStrings(const std::set<AString, AStringLessWithCase>& items, AString& out);
// Returns at most `maxLines` lines: the items of both sets and, if there are more, a last line with the
// number omitted. That number is never 1: one item fewer is listed instead.
AString createAndXMoreString(int maxLines, const vmk::Set<AString>& first, const vmk::Set<AString>& second,
                             const ResourceId& andMoreFormat);

// Splitting. The first two trim the parts, but keep the blanks between an empty part and the next; `split`
// keeps them as they are and appends them to `out`, leaving out an empty last one.
void extractStringsToArray(const AString& text, Arr<AString>& out, TCHAR separator);
void extractStringsToSet(const AString& text, std::set<AString, AStringLessWithCase>& out);
void split(const AString& text, TCHAR separator, Arr<AString>& out);

// The paths in the buffer of a file dialog: a folder and its chosen files, or one path.
void makeStringListFromBufferOfFileNames(Arr<AString>& list, const TCHAR* buffer, int bufferLength);

int findInArr(const Arr<AString>& items, const AString& text, int start, bool caseSensitive); // -1: none

// Natural order: "file9" before "file10". Texts that differ in case or leading zeros only are never 0.
int compareAlphaNumericNames(const AString& a, const AString& b);
// Case, quotes and white space do not count.
int compareFuzzily(const TCHAR* a, const TCHAR* b);
void makeFuzzy(AString* text);
// 0 also for texts of one length whose differences all involve a unit beyond ASCII.
int compareStringSpecial(const AString& a, const AString& b);
bool findNoCase(const AString& text, const AString& part);
int countChars(const AString& text, TCHAR unit);
DWORD getCRC(const AString& text); // CRC-32 of the UTF-16 bytes

// User-visible text, with brackets and sentence ends from the application's resources.
void addBrackets(AString* text); // when it contains a space
void appendSentence(AString* text, const AString& sentence);
void addTextLineIfNotEmpty(AString* text, const ResourceId& format, const AString& value);
// Sets `out` to the name without the characters that are invalid in place names, made unique among `used`,
// and adds it to `used`.
void convertGeoLocationName(const AString& name, AString* out, vmk::Set<AString>* used);

AString generateGuidString();
AString makeGuidNamePair(const GUIDvalue& guid, const AString& name); // "{guid}name"
bool splitGuidNamePair(const AString& text, GUIDvalue* guid, AString* name);
// "Wall (3)" gives "Wall" and 3. On failure the outputs are untouched; they may be null.
bool splitParenthesizedNumberFromString(const AString& text, AString* base, int* number);
// "Level 12" becomes "Level" and 12. A text that is only a number stays as it is.
bool splitTrailingNumberFromString(AString& text, int& number);

// For text whose units each hold one byte of a code page.
void convertMultiByteCString(CString* text, UINT codePage);
void convertMultiByteAString(AString* text, UINT codePage);
std::string toUtf8(const AString& text);
AString fromUtf8(const std::string& text);

// One line; `gotLine` is false at the end of the file. Exceptions of the file give failure. Multi-byte
// text has 8 bits; Unicode text is UTF-16 in a file opened with typeBinary, and has 8 bits in any other.
Err readString(CStdioFile& file, bool multiByte, AString* out, bool* gotLine);
Err writeString(CStdioFile& file, bool multiByte, const AString& text);
inline Err readMultiByteString(CStdioFile& file, AString* out, bool* gotLine) {
    return readString(file, /*multiByte=*/true, out, gotLine);
}
inline Err readUnicodeString(CStdioFile& file, AString* out, bool* gotLine) {
    return readString(file, /*multiByte=*/false, out, gotLine);
}
inline Err writeMultiByteString(CStdioFile& file, const AString& text) {
    return writeString(file, /*multiByte=*/true, text);
}
inline Err writeUnicodeString(CStdioFile& file, const AString& text) {
    return writeString(file, /*multiByte=*/false, text);
}

} // namespace StringUtil
