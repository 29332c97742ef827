/*
 * Resolves classes and fields by name and caches only successes. A field lookup first resolves its
 * class through the class lookup, then searches that class's table.
 */
#include "Bedrock/Archive/Dictionary/DictionaryLookup.h"

#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Core/Life/ProcessSlot.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <atomic>

namespace {

void warnNotFound(const char* kind, const AString& name) {
    dbgWarn(kind + name + " not found in the data dictionary.\n");
}

} // namespace

const ARuntimeClass* ARuntimeClassLookup::runtimeClass() const {
    const std::atomic_ref cached(m_class);
    if (const ARuntimeClass* const cls = cached) return cls;
    const ARuntimeClass* const cls =
        ARuntimeClass::findClassByPersistentName(m_persistentName, /*quiet=*/false);
    if (!cls) {
        warnNotFound("Class ", m_persistentName);
        return nullptr;
    }
    // The module is pinned before the pointer is published, so no thread can read a cached class
    // whose module may still unload.
    keepModuleLoaded(cls);
    return cached = cls;
}

const ADDEntry* ADDEntryLookup::entryIn(const ARuntimeClassLookup& classLookup) const {
    const std::atomic_ref cached(m_entry);
    if (const ADDEntry* const entry = cached) return entry;
    const ARuntimeClass* const cls = classLookup.runtimeClass();
    const ADDEntry* const entry =
        cls && cls->getDDTable() ? cls->getDDTable()->findDDEntry(m_fieldName) : nullptr;
    // Also reached if the class is unknown, which then gives two warnings, or if it has no table.
    if (!entry) {
        warnNotFound("Field ", m_fieldName);
        return nullptr;
    }
    return cached = entry;
}
