/*
 * Loads a whole ini file into one wiped UTF-16 buffer and answers each lookup by scanning it from
 * the start. read() must come before find(): it fetches the bytes, and decode() turns them into
 * text by the encoding found at their beginning.
 */
#include "Platform/Files/SecretIniFile.h"

#include "Platform/Base/SecretWork.h"
#include "Platform/Base/Text.h"
#include "Platform/Files/IniSyntax.h"

#include <algorithm>
#include <climits>
#include <cstring>

using namespace platform::ini;

namespace {

bool decode(std::span<char> content, platform::WipedVector<TCHAR>& text) {
    const auto [encoding, mark] = beginningOf({content.data(), content.size()});
    content = content.subspan(mark.size());
    content = content.first(soundSize({content.data(), content.size()}, encoding));
    if (content.empty()) return true;
    if (content.size() > INT_MAX) return false;
    if (encoding == Encoding::Bytes) {
        const int size = int(content.size());
        // One element per byte is enough, since a code page yields no more UTF-16 units than it is
        // given bytes; the second resize cuts to the count written.
        text.resize(content.size());
        text.resize(std::size_t(MultiByteToWideChar(CP_ACP, 0, content.data(), size, text.data(), size)));
        return true;
    }
    if (encoding == Encoding::Utf16Swapped) swapBytes(content);
    text.resize(content.size() / 2);
    std::memcpy(text.data(), content.data(), content.size());
    return true;
}

bool isNamed(const Line& line, const TCHAR* name) {
    // The lengths are compared first, so that "Key" does not match "KeyFile".
    return line.name.size() == std::u16string_view(name).size() &&
           _wcsnicmp(line.name.data(), name, line.name.size()) == 0;
}

} // namespace

BOOL SecretIniFile::read(const TCHAR* path) {
    const platform::SecretWork work;
    m_text.clear();
    platform::WipedVector<char> content;
    if (!readWhole(path, content)) return false;
    if (decode(content, m_text)) return true;
    m_text.clear();
    SetLastError(ERROR_INVALID_DATA);
    return false;
}

std::u16string_view SecretIniFile::find(const TCHAR* section, const TCHAR* name) const {
    bool isInSection = false;
    for (std::u16string_view rest(m_text.data(), m_text.size()); !rest.empty();) {
        // Includes the line feed. Without one, npos is capped: "a=1" gives min(npos, 2) + 1 = 3,
        // the whole rest.
        const std::size_t length = std::min(rest.find(u'\n'), rest.size() - 1) + 1;
        const Line line = parseLine(rest.substr(0, length));
        rest.remove_prefix(length);
        if (line.kind == Line::Kind::Heading) {
            // The first section of that name ends the search, even if another follows.
            if (isInSection) break;
            isInSection = isNamed(line, section);
        } else if (line.kind == Line::Kind::Entry && isInSection && isNamed(line, name))
            return withoutQuotes(line.value);
    }
    return {};
}
