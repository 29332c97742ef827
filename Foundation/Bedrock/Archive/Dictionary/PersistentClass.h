// One archive's record of a class: how the file lays out its objects, and how that maps to the running class.
// The class maps of the archive make and fill these records.
#pragma once

#include "Bedrock/Archive/Dictionary/ADDEntry.h"
#include "Bedrock/Archive/Dictionary/ClassUpgrade.h"
#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Containers/FriendOf.h"

class ArchiveClassMaps;

class PersistentClass {
public:
    // One stored field.
    struct FieldInfo {
        const ADDEntry* entry = nullptr;
        std::uint32_t fixedCount = 0;     // stored length of a fixed array; 0 if the file gives none
        bool isDetached = false;          // the entry belongs to the detached table
        bool isObsolete = false;          // the running class has no such field
        bool pointersHoldObjects = false; // stored as values, held by pointers now
        bool loadOwnedInPlace = false;    // the stored type carries the depth-first flag
    };

    // Stored fields, by their indices, that lie in memory as in the file.
    struct BlobRun {
        int firstField = 0;
        int lastField = 0;
        UInt64 size = 0; // in bytes
        std::uint32_t embeddedObjects = 0;
    };

    static constexpr std::size_t s_maxStoredNameLength = 64;

    PersistentClass();
    // For storing.
    PersistentClass(std::uint16_t classTag, bool is3PartyClass);
    // For loading. The name is kept only if this program has no such class.
    PersistentClass(const ARuntimeClass* cls, const char* storedName);
    PersistentClass(const PersistentClass&) = delete;
    PersistentClass& operator=(const PersistentClass&) = delete;
    ~PersistentClass();

    // The persistent name of the running class or, without one, the name in the file.
    const char* getClassStoredName() const;
    int getVersion() const { return m_version; } // the stored schema number
    void setVersion(int version) { m_version = version; }

    const std::vector<FieldInfo>& getFields() const { return m_fields; } // in the order of the file
    void addField(const FieldInfo& field) { m_fields.push_back(field); }
    // Describes a stored field that the running class lacks, so that a loader can read past it; the record
    // owns the entry. `entryOnly` lists no field: the entry is the element of the typedef that is added next,
    // with `typedefOfLast`. Raises `Archive::InvalidDD` for a type that no field can have.
    ADDEntry* addObsoleteField(FieldType type, unsigned count, bool entryOnly, bool typedefOfLast,
                               bool loadOwnedInPlace);
    // Names the class of the elements of the obsolete field that was added last.
    void updateObsoleteField(const char* className);

    bool hasDetachedClasses() const { return m_hasDetachedClasses; } // this class or a base of it
    void setHasDetachedClasses() { m_hasDetachedClasses = true; }
    bool requiresUpgrade() const { return m_requiresUpgrade; }
    void setRequiresUpgrade() { m_requiresUpgrade = true; }
    const std::vector<DDImpl::ClassUpgrade>& getClassUpgradesToRun() const { return m_classUpgradesToRun; }
    void addClassUpgradeToRun(const DDImpl::ClassUpgrade& upgrade);

    // The upgrades that the stored objects reflect already, sorted.
    const Arr<GUIDvalue>& getFileGuids() const { return m_fileGuids; }
    void swapFileGuids(Arr<GUIDvalue>& guids, FriendOf<ArchiveClassMaps>) { m_fileGuids.swap(guids); }
    // Throws `InternalException` for the null GUID.
    bool upgradeRanBeforeDocumentWasLastSaved(const GUIDvalue& upgrade) const;

    std::uint16_t tag = 0;
    const ARuntimeClass* runtimeClass = nullptr; // null if this program has no such class
    PersistentClass* base = nullptr;
    std::vector<BlobRun> blobRuns; // by first field
    bool isWholeBlob = false;      // an object is read as one block
    bool containsPointers = false;
    // Only set for storing. A class that is only referred to is defined again for its objects: which class
    // of that name is meant, a load can tell by their place, but not by a reference.
    bool holdsClassRefs = false;
    bool isOnlyReferredTo = false;
    bool isForgettable = true;
    bool isStrictlyForgettable = true;
    bool is3PartyClass = false; // its direct base is `A3PartyObject`

private:
    struct ObsoleteField;

    std::vector<FieldInfo> m_fields;
    int m_version = 0;
    bool m_hasDetachedClasses = false;
    bool m_requiresUpgrade = false;
    std::string m_storedName;
    std::vector<std::unique_ptr<ObsoleteField>> m_obsoleteFields;
    Arr<GUIDvalue> m_fileGuids;
    std::vector<DDImpl::ClassUpgrade> m_classUpgradesToRun;
};
