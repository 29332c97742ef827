// The classes that one file describes. Storing gives each class a tag and writes its definition the first
// time it is used; loading reads the definitions and matches them against the running dictionary.
//
// The maps remember what has been written, so every file needs maps of its own, and its sections are loaded
// in the order in which they were stored. Maps that hold all their classes (after loadAllClasses or
// generateAllClasses) no longer change, and may serve several archives and threads at once.
#pragma once

#include "Bedrock/Archive/Fields/FieldSerializer.h"
#include "Bedrock/Core/Ownership/Latch.h"
#include "Bedrock/Core/Ownership/RefPtr.h"

#include <atomic>
#include <mutex>
#include <set>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

class AArchive;
class AArchiveImpl;
class ADDEntry;
class ADDTable;
class LoadedClass;
class PersistentClass;
struct ClassDefinition;
struct ClassReference;
enum class ArchiveStream;

// What the running dictionary has in the place where a file refers to a class.
struct ClassPlace {
    enum Use { Owned, Embedded, Base, Root, Reference };

    const ARuntimeClass* cls = nullptr; // null: unknown
    Use use = Owned;

    // Whether an object of this class may lie there.
    bool admits(const ARuntimeClass* candidate) const;
    // Whether nothing but that class is meant.
    bool declares(const ARuntimeClass* candidate) const;
};

class ArchiveClassMaps : public ClassTagMap, public std::enable_shared_from_this<ArchiveClassMaps> {
public:
    using ClassMap = std::unordered_map<const ARuntimeClass*, const PersistentClass*>;
    using ClassLoadArray = std::vector<const PersistentClass*>; // by tag; null at 0 and 11

    ArchiveClassMaps();
    ArchiveClassMaps(const ArchiveClassMaps&) = delete;
    ArchiveClassMaps& operator=(const ArchiveClassMaps&) = delete;
    ~ArchiveClassMaps() override;

    // Writes the definition of every class that is not stored yet to the format stream, then an end mark.
    // Leaves out classes that cannot be stored, since their names are too long or files know others by them.
    // As the first call, it gives all others their generated tags, so that the file can hold what was stored
    // in memory as it is.
    void storeAllClasses(AArchive& archive);
    // Reads definitions from the format stream up to the end mark. With `reportAdded`, running classes that
    // the stream lacks count as a change of format.
    void loadAllClasses(AArchive& archive, bool reportAdded);
    // Starts afresh with every running class whose name is not too long both stored and loaded, so that
    // objects can pass through memory without definitions. All such maps of the process give a class the same
    // tag, whatever modules come and go. The maps must be held by a shared pointer.
    void generateAllClasses();

    // The lookups return null if there is no record.
    const PersistentClass* lookupClass(const ARuntimeClass* cls) const; // among the stored classes
    const PersistentClass* lookupTag(std::uint16_t tag) const;          // among the loaded ones
    const PersistentClass* lookupLoadedClass(const ARuntimeClass* cls) const;
    const PersistentClass* lookupLoadedClass(const char* runtimeName) const;
    // The stored class of the objects that a field embeds. Both are thread-safe; the first record stays.
    const PersistentClass* findEmbeddedClass(const ADDEntry* entry) const;
    void recordEmbeddedClassUse(const ADDEntry* entry, const PersistentClass* record);
    std::uint16_t tagOfClass(const ARuntimeClass* cls) const override;
    const ARuntimeClass* classOfTag(std::uint16_t tag) const override;
    // Whether every tag means the same running class in both.
    bool sameLoadMapPermutationAs(const ArchiveClassMaps& other) const;

    // Whether a loaded definition differs from the running dictionary in any way.
    bool oldLoadFormat() const { return m_oldLoadFormat; }
    // Whether a loaded class has more fields than the running one.
    bool discardedFields() const { return m_discardedFields; }
    // Whether the file, as far as it has been read, defines a class of this name.
    bool definesName(const char* persistentName) const;
    bool isLoaded() const { return m_stableLoadMap.isLatched(); }
    // Whether what is stored with the maps can be loaded by this process alone.
    bool isGenerated() const { return m_isGenerated; }
    // Whether they were generated, and modules with other classes may have come or gone since.
    bool isOutdated() const;
    // Whether warnings explain an incompatible field before its exception, and name the classes if a stored
    // name may mean several. On by default.
    void warnOnClassMismatch(bool warn) { m_warnOnClassMismatch = warn; }
    bool warnsOnClassMismatch() const { return m_warnOnClassMismatch; }

    std::uint16_t nextClassTag() const; // counts stored and loaded classes alike
    const ClassMap& classStoreMap() const { return m_classStoreMap; }
    const ClassLoadArray& classLoadArray() const { return m_classLoadArray; }
    const Latch<ClassMap>& stableLoadMap() const { return m_stableLoadMap; }
    ThreadSafeReferenceCount& getRefCt() const { return m_refCt; }

    // The rest is for the archive itself.

    // Writes a reference to the object's class, as storeClass does. The definition brings along those of the
    // classes that fields of the object refer to, and is written again for that if need be.
    const PersistentClass& storeClassOf(const void* object, const ARuntimeClass& cls, AArchiveImpl& archive);
    // Writes a reference to the class into `stream` and, on first use, its definition into the format stream.
    const PersistentClass& storeClass(const ARuntimeClass* cls, ArchiveStream stream, AArchiveImpl& archive);
    int storedClassCount() const { return int(m_storedClasses.size()); }
    void forgetStoredClassesFrom(int count);

    // Reads a reference from the contents, and any definition that it brings along; the place helps to tell
    // classes of one name apart. Returns null for a reference to no class; throws for one to a plain data
    // type, of which there are no objects.
    const LoadedClass* loadClass(AArchiveImpl& archive, const ClassPlace& place = {});
    const LoadedClass* findLoadedClass(const ARuntimeClass* cls) const;
    // Whether the class, or one with a pointer to it, may have been taken for another of its name, or a field
    // of that class for one that a base class has given up. Objects that do not fit their places for that are
    // dropped instead of refused.
    bool isDoubtful(const ARuntimeClass* cls) const { return m_doubtfulClasses.contains(cls); }
    void noteDoubt(const ARuntimeClass& cls);
    // Bytes that may hold definitions were not read. Classes are numbered as they come, so from now on a
    // definition that does not carry the next tag is refused: it would take the place of a missed class.
    void noteUnreadBytes(const AArchiveImpl& archive);

private:
    class FieldMatcher;
    using ClassList = std::vector<const ARuntimeClass*>;

    void reinitialize();
    void takeGeneratedTags();

    ClassList classesToStore() const; // without those that storeAllClasses leaves out
    // Those that have generated tags, in that order; null for each tag of another class.
    static ClassList withGeneratedTags(const ClassList& classes);
    const PersistentClass& storeNewClass(const ARuntimeClass& cls, ArchiveStream stream,
                                         AArchiveImpl& archive, const ClassList& referred = {});
    const PersistentClass& storeDefinition(const ARuntimeClass& cls, AArchiveImpl& archive,
                                           const ClassList& referred = {});
    void checkStorable(const ARuntimeClass& cls, const AArchiveImpl& archive) const;
    void checkPartsOf(const ARuntimeClass& cls, const AArchiveImpl& archive,
                      std::set<const ARuntimeClass*>& checked) const;
    void checkStoredName(const ARuntimeClass& cls, const AArchiveImpl& archive) const;
    PersistentClass& newStoredClass(const ARuntimeClass& cls);
    void writeADDTable(const ADDTable* table, AArchiveImpl& archive, PersistentClass& record,
                       const ClassList& referred);
    void writeReferredClass(const ARuntimeClass& cls, AArchiveImpl& archive);
    void writeADDEntry(const ADDEntry& entry, AArchiveImpl& archive);

    // If it throws, no class of the definition is kept.
    const LoadedClass& addDefinition(const ClassDefinition& definition, const ClassPlace& place,
                                     const AArchiveImpl& archive);
    const LoadedClass* matchReference(const ClassReference& reference, const ClassPlace& place,
                                      const AArchiveImpl& archive);
    const LoadedClass* findTag(std::uint16_t tag, const AArchiveImpl& archive) const;
    const LoadedClass& matchPlace(const LoadedClass& known, const ClassPlace& place,
                                  const AArchiveImpl& archive);
    void checkNewTag(std::uint16_t tag, const AArchiveImpl& archive) const;
    LoadedClass& matchDefinition(const ClassDefinition& definition, const ClassPlace& place,
                                 const AArchiveImpl& archive);
    const ARuntimeClass* findRunningClass(const ClassDefinition& definition, const ClassPlace& place,
                                          const AArchiveImpl& archive);
    LoadedClass& newLoadedClass(const ARuntimeClass* cls, const char* storedName);
    void matchBaseClass(const ClassDefinition& definition, LoadedClass& record, const AArchiveImpl& archive);
    void matchTable(const ClassDefinition& definition, LoadedClass& record, const AArchiveImpl& archive);
    void matchUpgrades(const ClassDefinition& definition, LoadedClass& record, const ADDTable* table,
                       const AArchiveImpl& archive);
    void detectChange(const LoadedClass& record, const ADDTable& table);
    const LoadedClass& matchAgain(const LoadedClass& stored, const ARuntimeClass* cls);
    void settleClassesFrom(std::size_t first, std::size_t firstAgain, const AArchiveImpl& archive);
    void reportAddedClasses();
    void reportChangedClass(const char* name);
    void report(const AString& change);

    mutable ThreadSafeReferenceCount m_refCt;
    std::vector<std::unique_ptr<PersistentClass>> m_storedClasses;
    ClassMap m_classStoreMap;

    std::vector<std::unique_ptr<LoadedClass>> m_loadedClasses;
    // Stored classes whose embedded objects are of another class in some places: pairs whose types have
    // changed, and classes that were taken for others of their names.
    struct MatchedAgain {
        const LoadedClass* stored;
        std::unique_ptr<LoadedClass> present; // without fields until the definition is complete
    };
    std::vector<MatchedAgain> m_matchedAgain;
    // Those that cannot be of the class that a place declares.
    std::set<std::pair<const LoadedClass*, const ARuntimeClass*>> m_mismatched;
    std::mutex m_matchedAgainMutex;          // of both
    std::vector<std::string> m_definedNames; // in the file; also of classes that are still to be matched
    ClassLoadArray m_classLoadArray;
    Latch<ClassMap> m_stableLoadMap;
    mutable std::mutex m_embeddedClassMutex;
    std::unordered_map<const ADDEntry*, const PersistentClass*> m_embeddedClasses;
    std::unordered_set<const ARuntimeClass*> m_doubtfulClasses;
    bool m_isGenerating = false; // definitions are read in the order of m_storedClasses
    bool m_isGenerated = false;
    unsigned m_forgottenCount = 0; // of the analysis that the maps were generated from
    bool m_hasStoredAll = false;
    bool m_isStoringReferred = false;
    bool m_mayLackDefinitions = false;
    std::atomic<bool> m_oldLoadFormat = false;
    std::atomic<bool> m_discardedFields = false;
    bool m_warnOnClassMismatch = true;
};
