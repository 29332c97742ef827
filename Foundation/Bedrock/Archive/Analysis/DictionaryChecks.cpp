// The part of DictionaryAnalysis that looks for mistakes of class authors. Every finding is a warning.
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Analysis/RegisteredClasses.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Reflection/DumpRuntimeClass.h"
#include "Bedrock/Archive/Reflection/VerifyFieldProperties.h"
#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Archive/Walks/FieldInitializationChecker.h"
#include "Platform/Base/IgnoreFailure.h"

#include <algorithm>

namespace {

// Returns null if the class is not registered or has no table, so the list of allowed duplicates
// may name classes whose module is not loaded.
const ADDEntry* findField(const char* className, const char* fieldName) {
    const ARuntimeClass* const cls = ARuntimeClass::findClassByPersistentName(className, /*quiet=*/true);
    return cls && cls->getDDTable() ? cls->getDDTable()->findDDEntry(fieldName) : nullptr;
}

const ADDEntry* findOwnField(const ARuntimeClass* cls, const ADDEntry& namesake) {
    const std::span<const ADDEntry> fields = Archive::ownFieldsOf(cls);
    const auto found = std::ranges::find(fields, namesake.getNameStd(), &ADDEntry::getNameStd);
    // The span only refers to the entries, so the pointer outlives this local variable.
    return found == fields.end() ? nullptr : &*found;
}

AString describeLegalOrder(const ARuntimeClass& cls, const Arr<DictionaryAnalysis::FieldOrderKey>& keys) {
    AString text = AString().format("Class %s has its fields in the wrong order. A legal ordering is:\r\n",
                                    cls.getName());
    text += "Type   Current index  Field name and type\r\n";
    // The rows come in the legal order, while `index` is the present position in the table and so
    // finds the entry to print.
    for (const auto& [bucket, index, name] : keys) {
        const ADDEntry& entry = cls.getDDTable()->entries()[index];
        text += AString().format("%-6s  %2d            %s : %s\n\r\n",
                                 DictionaryAnalysis::renderBucket(bucket), index, name,
                                 renderVariableWithFieldType(entry, "", /*propertySets=*/false, nullptr));
    }
    return text + "For an explanation, see Bedrock/Archive/Dictionary/DefinePersistent.h\r\n";
}

} // namespace

void DictionaryAnalysis::checkFieldOrder() const {
    VerifyFieldProperties(/*setProperties=*/true, /*collectRecords=*/false).raise();
    Arr<FieldOrderKey> keys;
    for (const auto& [name, cls] : m_persistentNameMap) {
        const ADDTable* const table = cls->getDDTable();
        if (!table || table->getAllowMultipleBlobs()) continue;
        // Only the order of the buckets counts here, not names within one. A class in the wrong
        // order gets this warning alone, because several blobs may simply follow from the order;
        // the other warning is for a legal order that still has more than one.
        if (preSortFields(*table, /*byName=*/false, &keys)) {
            dbgWarn(describeLegalOrder(*cls, keys), DbgWarnSeverity::Error);
        } else if (table->getNumBlobs() > 1) {
            dbgWarn(AString().format(
                "Class %s has proper field ordering, yet it has multiple blobs.The most likely cause "
                "is a missing DD_ENTRY declaration.",
                cls->getName()));
        }
    }
}

void DictionaryAnalysis::initDuplicateFields() {
    m_duplicateFieldAllowList.clear();
    const auto allow = [&](const char* derivedClass, const char* baseClass, const char* field) {
        // An unknown derived field is skipped. An unknown base field is entered as null, which
        // excuses no conflict in checkDuplicateFields but still marks the derived field as named
        // like one of a base.
        if (const ADDEntry* const derived = findField(derivedClass, field))
            m_duplicateFieldAllowList.emplace(derived, findField(baseClass, field));
    };
// Each ALLOW line of the included list becomes a call of the lambda above.
#define ALLOW(derivedClass, baseClass, field) allow(derivedClass, baseClass, field);
#include "Bedrock/Archive/Analysis/AllowedDuplicateFields.def"
#undef ALLOW
    m_fieldsNamedAsInBase.clear();
    for (const auto& [derived, base] : m_duplicateFieldAllowList) m_fieldsNamedAsInBase.insert(derived);
    // Compares each class with all its bases up to the root and keeps the derived entry, not the
    // base's. If A and C both have x in the chain C, B, A, only the x of C is entered.
    for (const ARuntimeClass* cls : registeredClasses())
        for (const ARuntimeClass* base = cls->getBaseClass(); base; base = base->getBaseClass())
            for (const ADDEntry& field : Archive::ownFieldsOf(base))
                if (const ADDEntry* const derived = findOwnField(cls, field))
                    m_fieldsNamedAsInBase.insert(derived);
}

bool DictionaryAnalysis::fieldNameDuplicatesSomeBaseClassFieldName(const ADDEntry* entry) {
    const Lock lock(m_mutex);
    // The set holds addresses of table entries, so it is brought up to date first if classes were
    // registered since it was built.
    findNamesUnlessInitialized();
    return m_fieldsNamedAsInBase.contains(entry);
}

// Walks from the class up to its root and compares each field with the most derived one of that
// name. With x in C, B and A, a call for C reports C against B and C against A; B against A comes
// up in the call for B.
void DictionaryAnalysis::checkDuplicateFields(const ARuntimeClass* cls) const {
    std::map<AString, std::pair<const ARuntimeClass*, const ADDEntry*>> byName;
    for (const ARuntimeClass* level = cls; level; level = level->getBaseClass()) {
        if (!level->getDDTable()) continue;
        for (const ADDEntry& entry : level->getDDTable()->fields()) {
            const AString& name = entry.getName();
            // try_emplace leaves an existing entry alone, so `known` stays the most derived field
            // however many bases repeat the name.
            const auto [known, isNew] = byName.try_emplace(name, level, &entry);
            const auto [firstClass, firstEntry] = known->second;
            const auto allowed = m_duplicateFieldAllowList.find(firstEntry);
            // The exemption holds for one exact pair: the derived field must be listed with this
            // very base entry, so a namesake in another base still warns.
            if (isNew || (allowed != m_duplicateFieldAllowList.end() && allowed->second == &entry)) continue;

            if (firstClass == level) {
                dbgWarn(AString().format("Class %s has more than one field with the serialized name %s.",
                                         level->getName(), name));
            } else {
                dbgWarn(AString().format(
                    "Serialized field %s::%s (derived class) conflicts with %s::%s (base class).",
                    firstClass->getName(), name, level->getName(), name));
            }
            dbgPrintf("      { FullADDEntryLookup(\"%s\", \"%s\"), FullADDEntryLookup(\"%s\", \"%s\") },\n",
                      firstClass->getName(), name, level->getName(), name);
        }
    }
}

void DictionaryAnalysis::checkDefaultConstructor(const ARuntimeClass* cls) {
    void* const object = cls->createObject();
    if (!object) return;
    // A failure during the walk ends up as a warning, and control still reaches destroyObject
    // below, so the object is released either way.
    const bool wasVisited = ignoreFailure([&] {
        FieldInitializationChecker checker;
        visitModelInMemory(object, cls, &checker);
    });
    if (!wasVisited)
        dbgWarn(AString().format("Exception while traversing a default constructed instance of %s",
                                 cls->getName()));
    cls->destroyObject(object);
}

void DictionaryAnalysis::checkDefaultConstructors() {
    for (const ARuntimeClass* cls : registeredClasses()) checkDefaultConstructor(cls);
}

void DictionaryAnalysis::checkDD() {
    checkDefaultConstructors();
    // The constructors above run without the mutex. From here it is held to the end, and
    // initialize() may take it again because it is recursive.
    const Lock lock(m_mutex);
    initialize();
    checkAccessibilities();
    // Needs the name map that initialize() has filled. It has one entry for each registered class,
    // also where several share a name, so each is checked once.
    for (const auto& [name, cls] : m_persistentNameMap) checkDuplicateFields(cls);
}
