#include "Bedrock/Storage/Fonts/FontNameTable.h"

namespace {

namespace Header {
constexpr std::size_t Format = 0, Count = 2, TextsOffset = 4, Size = 6;
}
namespace Record {
constexpr std::size_t Platform = 0, Language = 4, NameId = 6, Length = 8, Offset = 10, Size = 12;
}

constexpr unsigned utf16Platform = 3, familyNameId = 1, english = 9;

unsigned primaryLanguageOf(DWORD id) { return id & 0x3FF; }

} // namespace

FontFamilyNames FontNameTable::readFamilyNames(std::span<const BYTE> table, DWORD localeId,
                                               const AString& prefix) {
    const auto at = [&](std::size_t offset) { return std::size_t(table[offset] << 8 | table[offset + 1]); };
    FontFamilyNames names;
    if (table.size() < Header::Size || at(Header::Format) != 0) return names;
    const std::size_t recordsEnd = Header::Size + at(Header::Count) * Record::Size;
    if (recordsEnd > table.size()) return names;
    for (std::size_t record = Header::Size; record < recordsEnd; record += Record::Size) {
        if (at(record + Record::Platform) != utf16Platform || at(record + Record::NameId) != familyNameId)
            continue;
        const std::size_t start = at(Header::TextsOffset) + at(record + Record::Offset);
        const std::size_t end = start + at(record + Record::Length);
        if (end > table.size()) continue;
        // Records may share a text, so that a small table could ask for gigabytes of names.
        constexpr std::size_t longestName = 1024;
        if (end - start > longestName * sizeof(TCHAR)) continue;
        AString name = prefix;
        for (std::size_t unit = start; unit + 1 < end; unit += 2) name += TCHAR(at(unit));
        const unsigned language = primaryLanguageOf(DWORD(at(record + Record::Language)));
        if (language == english && names.english.isEmpty()) names.english = name;
        if (language == primaryLanguageOf(localeId) && names.local.isEmpty()) names.local = name;
        names.all.appendOne(name);
    }
    return names;
}
