// Matches the fields of a class definition against those of the running class.
#pragma once

#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/ClassMaps/ClassDefinition.h"
#include "Bedrock/Archive/ClassMaps/LoadedClass.h"

// The running field that has the name of a stored one.
struct FieldMatch {
    const ADDEntry* entry = nullptr;      // null: the field is gone
    const ARuntimeClass* owner = nullptr; // whose table holds the field
    const ADetached* detached = nullptr;  // set if the entry belongs to its table
};
// Looks at the fields of the class and at its detached ones, and then, if wanted, at those of its bases.
enum class InBases : bool { Skip, Search };
FieldMatch findRunningField(const ARuntimeClass* cls, const std::string& name,
                            InBases inBases = InBases::Search);
// Whether the running field can take the values of the stored one. Does not compare the classes of embedded
// objects.
bool canTake(const ADDEntry& running, const DefinedField& stored, int version);
// The definition, without its base class, of a class that is matched already.
ClassDefinition definitionOf(const LoadedClass& cls);

class ArchiveClassMaps::FieldMatcher {
public:
    FieldMatcher(ArchiveClassMaps& maps, const AArchiveImpl& archive, LoadedClass& record);

    // Appends the field to the record. Throws Archive::InvalidDD if the running field cannot take it.
    void addField(const DefinedField& defined);

private:
    enum class Level { Field, Element };

    bool mayHaveGivenUp(const ADDEntry& running, const DefinedField& defined) const;
    bool isInStoredBase(const std::string& fieldName) const;
    StoredField match(const DefinedField& defined, const FieldMatch& running, Level level);
    void checkCompatible(const DefinedField& defined, const FieldMatch& running, Level level) const;
    void checkFormerWrapper(const AString& fieldName) const;
    void matchEmbeddedClass(const ClassReference& reference, StoredField& stored, const FieldMatch& running);

    ArchiveClassMaps& m_maps;
    const AArchiveImpl& m_archive;
    LoadedClass& m_record;
    int m_version;
};
