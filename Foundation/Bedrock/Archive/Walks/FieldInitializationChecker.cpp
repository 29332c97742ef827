/*
 * Judges one plain value at a time as the visitor reaches it, and warns, with the access path, of
 * values that are NaN or consist of fill bytes alone.
 */
#include "Bedrock/Archive/Walks/FieldInitializationChecker.h"

#include "Bedrock/Archive/Dictionary/ADDEntry.h"

#include <algorithm>
#include <cmath>

namespace {

// Returns null if the value looks set.
const char* findingFor(const ADDEntry& entry, const void* value) {
    constexpr unsigned char fill = 0xCD;
    // Fill bytes alone make a finite double, so this test does not catch them and the one below is
    // needed too.
    if (entry.getDataType() == ADataType::Double && std::isnan(*static_cast<const double*>(value)))
        return "NaN";
    const auto* const bytes = static_cast<const unsigned char*>(value);
    // One differing byte clears a value: an int of -842150451 is four times 0xCD and gets a
    // warning, -842150450 gets none.
    if (!std::all_of(bytes, bytes + entry.sizeOfElement(), [](unsigned char byte) { return byte == fill; }))
        return nullptr;
    switch (entry.getDataType()) {
    case ADataType::Double:
        return "probable uninitialized double";
    case ADataType::Long:
        return "probable uninitialized long";
    case ADataType::Int:
        return "probable uninitialized integer";
    case ADataType::Short:
        return "probable uninitialized short";
    case ADataType::Bool:
    case ADataType::Char:
        return "probable uninitialized bool or char";
    default:
        return nullptr;
    }
}

} // namespace

void FieldInitializationChecker::visitBasic(const ADDEntry* entry, void* const* value) {
    const char* const finding = findingFor(*entry, *value);
    if (!finding) return;
    Archive::AccessPath path;
    getCurrentPath(&path);
    dbgWarn(AString().format("%s found during object copy at (%s)", finding, path.debugName()));
}
