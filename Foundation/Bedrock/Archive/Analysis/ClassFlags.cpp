// The part of DictionaryAnalysis that sets the flags of the classes. What a field holds is what its innermost
// elements are, so an array of arrays of pointers is a pointer field.
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Analysis/RegisteredClasses.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Graph/A3PartyObject.h"
#include "Platform/System/ExitWatch.h"

#include <algorithm>

namespace {

template <class Predicate> bool isOrDerivesFrom(const ARuntimeClass* cls, Predicate matches) {
    for (; cls; cls = cls->getBaseClass())
        if (matches(cls)) return true;
    return false;
}

// Gives the flag that value in every class for which `holds` is true, until there is none left: a class may
// contain itself through a container, so no order of the classes settles all in one pass.
template <class Rule> void spreadFlag(ClassFlag flag, bool value, Rule holds) {
    const std::vector<const ARuntimeClass*> classes = registeredClasses();
    for (bool hasChanged = true; hasChanged;) {
        hasChanged = false;
        for (const ARuntimeClass* cls : classes) {
            if (cls->hasFlag(flag) == value) continue;
            const ARuntimeClass* const base = cls->getBaseClass();
            const ADDTable* const table = cls->getDDTable();
            if ((base && base->hasFlag(flag) == value) ||
                (table && std::ranges::any_of(table->fields(), holds))) {
                cls->setFlag(flag, value);
                hasChanged = true;
            }
        }
    }
}

} // namespace

void DictionaryAnalysis::markReferenceableClasses(const ADDTable* table) {
    for (const ADDEntry& entry : table->fields()) {
        const APointerType pointer = entry.innermostEntry().getPointerType();
        if (pointer == APointerType::Plain || pointer == APointerType::RefCounted)
            entry.GetRefClass()->setFlag(ClassFlag::Referenceable);
    }
}

void DictionaryAnalysis::findByteCountedClasses() const {
    for (const ARuntimeClass* cls : m_byteCountedClasses) const platform::ExitWatch watch(cls);
    const auto isByteCounted = [&](const ARuntimeClass* cls) {
        return m_byteCountedClasses.contains(cls) || cls->hasFlag(ClassFlag::ByteCounted);
    };
    for (const ARuntimeClass* cls : registeredClasses())
        if (isOrDerivesFrom(cls, isByteCounted)) cls->setFlag(ClassFlag::ByteCounted);
}

void DictionaryAnalysis::findReferenceableClasses() {
    m_referenceableClasses.clear();
    for (const ARuntimeClass* cls : registeredClasses()) {
        const bool isKindOfAObject = cls->isDerivedFrom(AObject::s_GetARunTimeClass());
        cls->setFlag(ClassFlag::KindOfAObject, isKindOfAObject);
        if (!isOrDerivesFrom(cls,
                             [](const ARuntimeClass* c) { return c->hasFlag(ClassFlag::Referenceable); }))
            continue;

        cls->setFlag(ClassFlag::Referenceable);
        m_referenceableClasses.insert(cls);
        // Only among AObjects may an owner of the base class hold an object of the derived one.
        for (auto* base = cls->getBaseClass(); isKindOfAObject && base; base = base->getBaseClass())
            m_referenceableClasses.insert(base);
    }
}

void DictionaryAnalysis::findA3PartyObjectDerivedClasses() {
    for (const ARuntimeClass* cls : registeredClasses())
        cls->setFlag(ClassFlag::KindOfA3PartyObject, cls->isDerivedFrom(A3PartyObject::s_GetARunTimeClass()));
}

void DictionaryAnalysis::findPointerContainingClasses() {
    for (const ARuntimeClass* cls : registeredClasses())
        cls->setFlag(ClassFlag::HoldsPointers, /*isSet=*/false);
    spreadFlag(ClassFlag::HoldsPointers, /*value=*/true, [](const ADDEntry& entry) {
        return entry.IsStorable() &&
               (entry.innermostEntry().IsPtrType() ||
                (entry.IsEmbeddedObject() && entry.GetRefClass()->hasFlag(ClassFlag::HoldsPointers)));
    });
}

void DictionaryAnalysis::findForgettableClasses() {
    spreadFlag(ClassFlag::PointerFree, /*value=*/false, [](const ADDEntry& entry) {
        return entry.innermostEntry().IsPtrType() ||
               (entry.IsEmbeddedObject() && !entry.GetRefClass()->hasFlag(ClassFlag::PointerFree));
    });
    spreadFlag(ClassFlag::Forgettable, /*value=*/false, [](const ADDEntry& field) {
        const ADDEntry& entry = field.innermostEntry();
        if (entry.IsPtrType() && !entry.isDepthFirst()) return true;
        return (entry.IsPtrType() || entry.IsEmbeddedObject()) &&
               !entry.GetRefClass()->hasFlag(ClassFlag::Forgettable);
    });
}
