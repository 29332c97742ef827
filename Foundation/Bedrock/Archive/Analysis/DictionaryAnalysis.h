// Examines the whole data dictionary once, on first use, and keeps what the archive and the walks rely on:
// the upgrades, blob layout and flags of every class, and the classes by persistent name. Mistakes in the
// dictionary are warnings.
//
// Every persistent class must be registered before the first store, load or query: a table that is made later
// is a fatal diagnostic. Queries are thread-safe, and wait for an analysis on another thread; no module with
// persistent classes may be unloaded while one runs or its result is in use.
#pragma once

#include "Bedrock/Archive/Analysis/Accessibility.h"
#include "Bedrock/Archive/Analysis/DDGraph.h"
#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Values/GUIDvalue.h"

#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

class ADDEntry;
class ADDTable;
class ArchiveClassMaps;
class ARuntimeClass;
class DeclareByteCountedClass;

namespace DictionaryAnalysisDefs {

// While one lives, an analysis leaves out what a file preview does not need: the flags Forgettable,
// PointerFree and HoldsPointers, the accessibility graph and the nesting depths. It has no effect once the
// full analysis has run.
class PreviewModeSetter {
public:
    PreviewModeSetter();
    PreviewModeSetter(const PreviewModeSetter&) = delete;
    PreviewModeSetter& operator=(const PreviewModeSetter&) = delete;
    ~PreviewModeSetter() { exit(); }

    void exit(); // before the scope ends

private:
    bool m_hasEntered;
};

unsigned maxNumNestedObjectLevels();

} // namespace DictionaryAnalysisDefs

class DictionaryAnalysis : public Published<DictionaryAnalysis, Manage> {
public:
    // Where a field belongs in its class, so that the blobbable ones form one run.
    enum class Bucket : std::int32_t { BeforeBlob = 1, Blob8, Blob4, Blob2, Blob1, AfterBlob };
    struct FieldOrderKey {
        Bucket bucket = Bucket::BeforeBlob;
        int index = 0; // in the table
        AString name;
    };

    DictionaryAnalysis();
    ~DictionaryAnalysis() override;
    const char* getManagerName() const override { return "DictionaryAnalysis"; }
    static void establishPrecursors();

    // Runs the analysis unless it has run. If a class upgrade cannot be registered, its exception passes on
    // and the next call starts over.
    void initialize() {
        if (!isComplete()) analyseUnlessInitialized();
    }
    bool isInitialized() const;
    // Whether the full analysis has ended, so that any thread may read its results. Does not wait.
    bool isComplete() const { return m_isComplete.load(std::memory_order_acquire); }
    // Changes when results are forgotten, for those who keep some. Does not wait.
    unsigned forgottenCount() const { return m_forgottenCount.load(std::memory_order_acquire); }
    // Forgets the results. With `mustNotBeInitialized`, that is a fatal diagnostic if isInitialized().
    // Creates no manager, so initialisers and destructors may call it.
    static void invalidate(bool mustNotBeInitialized);

    // These run the analysis first.

    // The classes that have a table, and AObject, in the byte order of their persistent names.
    const Arr<const ARuntimeClass*>& getSerializableClasses();
    unsigned nClassesWithDictionaries();
    unsigned maxNumNestedObjectLevels();
    // Maps that hold every class, for objects that are stored and loaded within this process.
    std::shared_ptr<ArchiveClassMaps> systemClassMaps();

    // See Accessibility.h. A class of a schema counts as its base class. Always false in preview mode.
    bool isAccessible(const DictionaryAnalysisDefs::AccessibleFromClass& from,
                      const DictionaryAnalysisDefs::AccessibleToClass& to);
    // For the application's tests: warns of constructors that leave fields unset, of classes that hold what
    // they must not, of a cache that cannot be read back, and of repeated field names. No other thread may
    // use the dictionary meanwhile.
    void checkDD();

    // These do not.

    const std::set<const ARuntimeClass*>& getRegisteredAccessibleClasses() const {
        return m_registeredAccessibleClasses;
    }
    const Arr<const ARuntimeClass*>& getTargetClasses(); // the same, by persistent name
    // The file in which the graph of the dictionary is cached; empty if the user has no folder for it.
    static AString getDDGraphPath();
    // Whether a base class has a field of the same name, or may have one in the application.
    bool fieldNameDuplicatesSomeBaseClassFieldName(const ADDEntry* entry);
    // Makes an object, and warns of the plain fields that its constructor leaves unset.
    static void checkDefaultConstructor(const ARuntimeClass* cls);
    static void checkDefaultConstructors();

    // Ignores letter case if no class has exactly this name, and knows the former names of pair classes.
    // Returns null if no class has the name. Of several, that is the library's own class, then one that was
    // given the name as `.persistentName`, then the oldest.
    const ARuntimeClass* getRuntimeClassForPersistentName(const AString& name);
    // The classes that may have been stored under one name.
    struct StoredName {
        // First those that have the name today, as above. Then the application's classes that had it before
        // they, or the members of a pair, were given a `.persistentName`.
        std::vector<const ARuntimeClass*> classes;
        std::size_t ownerCount = 0; // of those that have it today
    };
    StoredName findStoredName(const std::string& name);
    // Returns true, and the present name with its terminator, for a former name of a pair class.
    static bool hasPersistentNameBeenChanged(const char* name, Arr<char>* newName);
    bool isObsoleteUpgrade(const GUIDvalue& guid) const;

    // Finds the runs of fields that can be copied as raw bytes, unless the class's table has them already.
    // For classes that are made at run time; `hasBase` keeps the object from being one block as a whole.
    void initOneClass(const ARuntimeClass* cls, bool hasBase);
    // Fills `keys`, one for each entry of a table that initOneClass has seen, in a legal order. Returns
    // whether that differs from the table's order. With `byName`, the fields of one bucket must also be
    // sorted by name.
    static bool preSortFields(const ADDTable& table, bool byName, Arr<FieldOrderKey>* keys);
    static AString renderBucket(Bucket bucket);

private:
    friend class DeclareByteCountedClass;
    friend class DictionaryAnalysisDefs::AccessibleToClass;
    friend class DictionaryAnalysisDefs::RegisterAccessibleToClass;
    friend class DictionaryAnalysisDefs::PreviewModeSetter;

    using Lock = std::lock_guard<std::recursive_mutex>;

    bool initialized() const { return isInPreviewMode() ? m_initializedForPreview : m_initialized; }
    bool isInPreviewMode() const { return m_previewModeCount > 0; }
    bool enterPreviewMode(); // false if there is no need
    void exitPreviewMode();
    void analyseUnlessInitialized();
    void analyse();
    void forgetResults();
    static bool isSerializable(const ARuntimeClass* cls);
    void findNamesUnlessInitialized();
    void buildClassPersistentNameMap();
    std::vector<const ARuntimeClass*> findOwners(const AString& name) const;
    void addFormerNames(const ARuntimeClass& pair, const std::string& name, std::size_t from);
    void inspectClasses();
    unsigned findAccessibleDepth(const ADDTable* table);

    // ClassFlags.cpp
    static void markReferenceableClasses(const ADDTable* table);
    void findByteCountedClasses() const;
    void findReferenceableClasses();
    static void findA3PartyObjectDerivedClasses();
    static void findPointerContainingClasses();
    static void findForgettableClasses();
    // Whether some pointer that does not own may lead to an object behind an owner of this class.
    bool isReferenceableClassSense3(const ARuntimeClass* cls) const {
        return m_referenceableClasses.contains(cls);
    }

    // Accessibility.cpp
    void registerTarget(const ARuntimeClass* cls);
    bool isMissingTarget(const ARuntimeClass* cls) const;
    void findAccessibilities();
    TransitiveClosure computeAccessibilities();
    bool isOnlyWayToTarget(const ADDEntry& owner) const;
    vmk::Set<AString> collectDepthFirstFields() const;
    void markDepthFirstFields(const vmk::Set<AString>& names) const;
    bool canBeDepthFirst(const vmk::Set<AString>& names) const;
    static void checkAccessibility(const TransitiveClosure& closure);
    void checkAccessibilities();

    // DDGraphCache.cpp
    void writeAccessibilities();
    bool readAccessibilities(DDGraph& accessibilities, vmk::Set<AString>& depthFirstFields);
    Owner<DDGraphSerializable> readAccessibilitiesImpl();
    void fillGraphCache(DDGraphSerializable& cache, const DDGraph& accessibilities,
                        const vmk::Set<AString>& depthFirstFields);
    void unpackGraphCache(const DDGraphSerializable& cache, DDGraph& accessibilities,
                          vmk::Set<AString>& depthFirstFields);

    // DictionaryChecks.cpp
    void checkFieldOrder() const;
    void initDuplicateFields();
    void checkDuplicateFields(const ARuntimeClass* cls) const;

    mutable std::recursive_mutex m_mutex; // for all below, until m_isComplete makes the results constant
    std::atomic<bool> m_isComplete = false;
    std::atomic<unsigned> m_forgottenCount = 0;
    bool m_initialized = false; // both are set while the analysis runs, since it may use the archive itself
    bool m_initializedForPreview = false;
    int m_previewModeCount = 0;

    std::multiset<const ARuntimeClass*> m_byteCountedClasses;
    std::multimap<AString, const ARuntimeClass*> m_persistentNameMap; // of one name, by precedence
    std::multimap<std::string, const ARuntimeClass*> m_classesByFormerName;
    Arr<const ARuntimeClass*> m_serializableClasses;
    std::set<GUIDvalue> m_obsoleteUpgrades;
    unsigned m_nClassesWithDictionaries = 0;
    unsigned m_maxAccessibleDepth = 0;
    std::shared_ptr<ArchiveClassMaps> m_systemClassMaps;
    std::set<const ARuntimeClass*> m_registeredAccessibleClasses;
    Arr<const ARuntimeClass*> m_targetClasses;
    DDGraph m_accessibilities; // for each target, the nodes that reach it
    std::map<const ADDEntry*, const ADDEntry*>
        m_duplicateFieldAllowList; // the derived class's field to the base's
    std::set<const ADDEntry*> m_fieldsNamedAsInBase;
    const ARuntimeClass* m_newestNamedClass = nullptr; // if names were found without an analysis

    // Only while the analysis runs.
    std::set<const ARuntimeClass*> m_referenceableClasses;
    std::map<const ADDTable*, unsigned> m_embeddingDepth;
    std::map<const ADDTable*, unsigned> m_accessibleDepth;
};

inline DictionaryAnalysis& dictionaryAnalysis() { return DictionaryAnalysis::singleton(); }

// Gives a class, and those derived from it, the flag ByteCounted. Make it while the module loads.
class DeclareByteCountedClass {
public:
    explicit DeclareByteCountedClass(const ARuntimeClass* cls);
    DeclareByteCountedClass(const DeclareByteCountedClass&) = delete;
    DeclareByteCountedClass& operator=(const DeclareByteCountedClass&) = delete;
    ~DeclareByteCountedClass();

private:
    const ARuntimeClass* m_class;
};
