// Records that name a class or a field by text, for code that cannot include its header. Each resolves the
// name on first use and keeps the result, and with it the class's module. An unknown name gives a warning and
// null, and is searched again on the next call. They are thread-safe.
//
//     static const FullADDEntryLookup locked("Element", "m_locked");
//     if (const ADDEntry* entry = locked.entry()) ...
#pragma once

#include "Bedrock/Core/Text/AString.h"

class ADDEntry;
class ARuntimeClass;

class ARuntimeClassLookup {
public:
    // The name is not copied.
    explicit constexpr ARuntimeClassLookup(const char* persistentName) : m_persistentName(persistentName) {}
    const ARuntimeClass* runtimeClass() const;

private:
    const char* m_persistentName;
    mutable const ARuntimeClass* m_class = nullptr;
};

// Searches the class's own table, not those of its bases.
class ADDEntryLookup {
public:
    ADDEntryLookup(const AString& fieldName, const ARuntimeClassLookup* classLookup)
        : m_fieldName(fieldName), m_classLookup(classLookup) {}
    const ADDEntry* entry() const { return entryIn(*m_classLookup); }

private:
    friend class FullADDEntryLookup;
    const ADDEntry* entryIn(const ARuntimeClassLookup& classLookup) const;

    AString m_fieldName;
    const ARuntimeClassLookup* m_classLookup;
    mutable const ADDEntry* m_entry = nullptr;
};

class FullADDEntryLookup {
public:
    FullADDEntryLookup(const char* className, const AString& fieldName)
        : m_class(className), m_field(fieldName, nullptr) {}

    const ARuntimeClass* runtimeClass() const { return m_class.runtimeClass(); }
    const ADDEntry* entry() const { return m_field.entryIn(m_class); }

private:
    ARuntimeClassLookup m_class;
    ADDEntryLookup m_field;
};
