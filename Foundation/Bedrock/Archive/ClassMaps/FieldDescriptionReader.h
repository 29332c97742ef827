// Reads the field descriptions of one class definition, and matches each against the running class.
#pragma once

#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/ClassMaps/LoadedClass.h"

class ArchiveClassMaps::FieldReader {
public:
    FieldReader(ArchiveClassMaps& maps, AArchiveImpl& archive, LoadedClass& record);

    // Appends the next field to the record. Throws Archive::InvalidDD if the running field cannot take it.
    void readField();

private:
    struct Match {
        const ADDEntry* entry = nullptr;      // null: the field is gone
        const ARuntimeClass* owner = nullptr; // whose table holds the field
        bool isDetached = false;
    };
    enum class Level { Field, Element };

    AString readName();
    Match findField(const AString& name) const;
    StoredField readADDEntry(const Match& match, Level level);
    void checkCompatible(const StoredField& stored, const Match& match, Level level);
    bool isCompatible(const StoredField& stored, const ADDEntry& running);
    void readEmbeddedClass(StoredField& stored, const Match& match);

    ArchiveClassMaps& m_maps;
    AArchiveImpl& m_archive;
    MyArchive& m_format;
    LoadedClass& m_record;
    int m_version;
};
