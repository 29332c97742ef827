#include "Bedrock/Journal/Writing/JournalEntryWrapper.h"

#include <string>

namespace {

using Text = std::u16string_view;

bool isWordUnit(TCHAR unit) { return iswalpha(unit) || iswdigit(unit) || unit == u'_'; }

// The length of the backslash, of the drive, or of the dots of a relative path, that a path may begin with.
std::size_t lengthOfRoot(Text text) {
    if (text.starts_with(u"..\\")) return 2;
    if (text[0] == u'\\') return 1;
    return text.size() > 1 && text[0] < 128 && iswalpha(text[0]) && text[1] == u':' ? 2 : 0;
}

// The length of the ending that makes a path one to replace: three characters of a file's kind, or "_backup".
std::size_t lengthOfEnding(Text text) {
    if (text.starts_with(u"_backup")) return 7;
    const bool isKind = text.size() > 3 && text[0] == u'.' && isWordUnit(text[1]) && isWordUnit(text[2]) &&
                        isWordUnit(text[3]);
    return isKind ? 4 : 0;
}

// Whether another path begins at `at`, within a text that begins with one.
bool isNextPath(Text text, std::size_t at) {
    const TCHAR before = text[at - 1];
    if (text[at] == u'\\') return before == u'\\';
    return (before == u' ' || before == u'"') && text.substr(at).starts_with(u"..\\");
}

// The length of the path that the text begins with: folders and names up to the last such ending; 0 when
// there is none.
std::size_t lengthOfPath(Text text) {
    const std::size_t root = lengthOfRoot(text);
    if (root == 0 || root == text.size() || text[root] != u'\\') return 0;
    std::size_t end = root + 1;
    while (end < text.size() && text[end] != u':' && !isNextPath(text, end)) ++end;
    for (std::size_t at = end; at-- > root + 2;) {
        const std::size_t ending = text[at - 1] == u'\\' ? 0 : lengthOfEnding(text.substr(at));
        if (ending) return at + ending;
    }
    return 0;
}

// 64-bit FNV-1a over the bytes of UTF-16, the low one first.
UInt64 hashOf(Text text) {
    UInt64 hash = 0xcbf29ce484222325;
    for (const TCHAR unit : text)
        for (const unsigned byte : {unit & 0xFFu, unsigned(unit) >> 8}) hash = (hash ^ byte) * 0x100000001b3;
    return hash;
}

} // namespace

AString JournalEntryWrapper::removePII(const AString& text) {
    std::u16string result(text, std::size_t(text.getLength()));
    for (std::size_t at = 0; at < result.size();) {
        const Text rest = Text(result).substr(at);
        const Text path = rest.substr(0, lengthOfPath(rest));
        if (path.empty()) {
            ++at;
            continue;
        }
        const char* const tag = path.ends_with(u"_backup") ? "Backup Folder["
                                : path.ends_with(u".ozn")  ? "OZN["
                                                           : "Backup File[";
        result.replace(at, path.size(), AString(tag).append(hashOf(path)).append(u']').astr());
        // The tag may complete an ending, and so a path, that began before it.
        for (std::size_t back = 1; back <= 3 && back <= at; ++back)
            if (lengthOfEnding(Text(result).substr(at - back))) at = 0;
    }
    return result.c_str();
}
