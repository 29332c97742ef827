/*
 * Builds, serves and discards the results that the archive reads from the class tables.
 * initialize() leads to analyseUnlessInitialized(), which drops old results and runs analyse()
 * under a recursive mutex; the order of the passes matters, since later ones read names, blob
 * layouts and marks that earlier ones left. Name lookups need only the name maps, so they build
 * those through findNamesUnlessInitialized() without a full analysis. invalidate() takes the
 * results back through forgetResults(), for instance when a byte-count declaration comes or goes.
 * Preview mode is a counter that decides which of two flags means initialized.
 */
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"

#include "Bedrock/Archive/Analysis/DD.h"
#include "Bedrock/Archive/Analysis/RegisteredClasses.h"
#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Dictionary/DataAccessToken.h"
#include "Bedrock/Archive/Dictionary/PairSerialization.h"
#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Core/Text/NarrowString.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Options/Folders/SpecialFolders.h"
#include "Bedrock/Tasks/Timing/BlockTimerToJournal.h"
#include "Bedrock/Tasks/Timing/BlockTimerToXml.h"
#include "Bedrock/Tasks/Timing/ModelIOTimer.h"
#include "Platform/System/ExitWatch.h"
#include "Platform/System/Modules.h"

#include <algorithm>
#include <optional>
#include <string_view>

namespace {

constexpr std::size_t maxVersionBasedUpgrades = 850;

bool isOfThisLibrary(const ARuntimeClass* cls) {
    // The constant serves only as an address inside this module; its value plays no part here.
    return platform::moduleAt(cls) == platform::moduleAt(&maxVersionBasedUpgrades);
}

std::string_view persistentNameOf(const ARuntimeClass* cls) {
    const char* const name = cls->getClassPersistentName();
    // A string_view must not be made from a null pointer, so a class without a persistent name
    // compares and sorts as the empty name.
    return name ? name : "";
}

// The library's own classes have always had the names that they have.
bool hasBeenRenamed(const ARuntimeClass& cls) {
    return cls.hasFlag(ClassFlag::Renamed) && persistentNameOf(&cls) != cls.getClassRuntimeName() &&
           !isOfThisLibrary(&cls);
}

void checkNames(const ARuntimeClass& cls, std::set<AString>& runtimeNames) {
    if (!cls.getClassRuntimeName()) dbgWarn("Class does not have a runtime name?!!", DbgWarnSeverity::Error);
    if (!cls.getClassPersistentName())
        dbgWarn("Class does not have a persistent name?!!", DbgWarnSeverity::Error);
    // The set is shared by one whole pass of inspectClasses, so the first class with a name passes
    // and each later one is reported.
    if (!runtimeNames.insert(cls.getName()).second)
        dbgWarn(AString().format("Duplicate serialized class name: %s", cls.getName()));

    const std::string_view name = persistentNameOf(&cls);
    if (cls.getDDTable() && name.find(' ') != name.npos && !PairSerialization::isPairName(name)) {
        dbgWarn(AString().format(
            "The class '%s' has a persistent name '%s' containing a space. This is not allowed.",
            cls.getName(), cls.getPersistentName()));
    }
}

} // namespace

DictionaryAnalysis::DictionaryAnalysis()
    : m_registeredAccessibleClasses{DataAccessTokenBase::s_GetARunTimeClass(),
                                    Identifier::s_GetARunTimeClass(), ElementId::s_GetARunTimeClass()} {}

DictionaryAnalysis::~DictionaryAnalysis() = default;

void DictionaryAnalysis::establishPrecursors() { SpecialFolders::singleton(); }

bool DictionaryAnalysis::isInitialized() const {
    const Lock lock(m_mutex);
    return initialized();
}

void DictionaryAnalysis::analyseUnlessInitialized() {
    const Lock lock(m_mutex);
    // The second check, now under the mutex: another thread may have finished the analysis while
    // this one waited. In preview mode m_isComplete stays false, so each initialize() comes this
    // far and returns here.
    if (initialized()) return;

    const char* const name = "DictionaryAnalysis::initialize";
    const ModelIOTimer ioTimer(ModelIOTimer::Unspecified);
    const BlockTimerToJournal journalTimer(name, {.threshold = 0.1});
    std::optional<BlockTimerToXml> xmlTimer;
    if (DebugModes::BlockTimer_ForceXML.isSet()) xmlTimer.emplace(name, BlockTimerOptions{.threshold = 0.1});

    // A full analysis may follow a preview one. Without a reset, counters such as
    // m_nClassesWithDictionaries would add up over both runs.
    forgetResults();
    // Set before the work starts, so that a nested initialize() on this thread returns at once
    // instead of recursing. Other threads still see m_isComplete as false and wait for the mutex.
    m_initializedForPreview = true;
    m_initialized = !isInPreviewMode();
    try {
        analyse();
    } catch (...) {
        forgetResults();
        throw;
    }
    // Pairs with the acquire in isComplete(): a thread that reads true also sees all results
    // written before. After a preview analysis this stores false.
    m_isComplete.store(m_initialized, std::memory_order_release);
}

void DictionaryAnalysis::analyse() {
    DD upgrades;
    upgrades.runInitCallbacks();
    upgrades.applyClassUpgrades(m_obsoleteUpgrades);

    buildClassPersistentNameMap();
    inspectClasses();
    findByteCountedClasses();
    findReferenceableClasses();
    findA3PartyObjectDerivedClasses();
    if (!isInPreviewMode()) {
        findAccessibilities();
        findForgettableClasses();
        findPointerContainingClasses();
        // Must follow the passes above: forgetResults cleared the depth-first marks that
        // findAccessibleDepth follows, so depths taken before they are set again would be too
        // small. In preview mode the maximum stays 0.
        for (const ARuntimeClass* cls : registeredClasses())
            if (const ADDTable* const table = cls->getDDTable())
                m_maxAccessibleDepth = std::max(m_maxAccessibleDepth, findAccessibleDepth(table));
    }
    m_referenceableClasses.clear();
    m_embeddingDepth.clear();
    m_accessibleDepth.clear();
    checkFieldOrder();
    initDuplicateFields();
}

void DictionaryAnalysis::inspectClasses() {
    std::set<AString> runtimeNames;
    std::size_t versionBasedUpgrades = 0;
    for (const ARuntimeClass* cls : registeredClasses()) {
        checkNames(*cls, runtimeNames);
        const ADDTable* const table = cls->getDDTable();
        if (!table) continue;
        ++m_nClassesWithDictionaries;
        // A whole-class upgrader counts as one more: a table with three upgraders and a
        // whole-class one adds 4. A total of 850 is still accepted, 851 warns.
        versionBasedUpgrades +=
            table->getUpgraders().upgraders.size() + (table->getUpgraders().wholeClass ? 1 : 0);
        initOneClass(cls, /*hasBase=*/cls->getBaseClass() != nullptr);
        markReferenceableClasses(table);
    }
    if (!isInPreviewMode() && versionBasedUpgrades > maxVersionBasedUpgrades) {
        dbgWarn(
            "Detected an increase in the number of class upgrades based on version numbers. This style is "
            "deprecated; please use a GUID-based upgrade: Bedrock/Archive/Analysis/DD.h");
    }
}

// Returns the table's own embedding depth plus the longest chain of depth-first owners below it,
// each step counting one. If A embeds 1 level and owns B, which embeds 2 and owns nothing, B gives
// 2 and A gives 1 + (2 + 1) = 4.
unsigned DictionaryAnalysis::findAccessibleDepth(const ADDTable* table) {
    // The entry goes in as 0 before the recursion, which ends cycles: a table met again while
    // still in progress counts as 0. Later insertions leave `known` valid, as std::map iterators
    // are stable.
    const auto [known, isNew] = m_accessibleDepth.emplace(table, 0);
    if (!isNew) return known->second;
    unsigned ownedDepth = 0;
    for (const ADDEntry& field : table->fields()) {
        const ADDEntry& entry = field.innermostEntry();
        const ADDTable* const owned =
            entry.IsPtrType() && entry.isDepthFirst() ? entry.GetRefClass()->getDDTable() : nullptr;
        if (owned) ownedDepth = std::max(ownedDepth, findAccessibleDepth(owned) + 1);
    }
    known->second = m_embeddingDepth[table] + ownedDepth;
    return known->second;
}

void DictionaryAnalysis::invalidate(bool mustNotBeInitialized) {
    DictionaryAnalysis* const analysis = singletonIfExists();
    if (!analysis) return;
    const Lock lock(analysis->m_mutex);
    // Name maps may exist without any analysis, so this is reset before the early return below;
    // the next lookup then rebuilds them.
    analysis->m_newestNamedClass = nullptr;
    // Both kinds of analysis set this flag, so it tells whether there is anything to forget.
    if (!analysis->m_initializedForPreview) return;
    if (mustNotBeInitialized && analysis->initialized()) {
        dbg::printToStderr(
            u"A module with persistent classes was loaded after the first save, load or copy of a model. "
            u"Load it earlier, or wait for background saves to end and call DictionaryAnalysis::invalidate "
            u"first.\n");
        dbgAssertionFailed();
    }
    analysis->forgetResults();
}

// Call with the mutex held. Declared byte-counted classes and registered accessible classes are
// inputs rather than results, so they stay for the next analysis.
void DictionaryAnalysis::forgetResults() {
    ++m_forgottenCount;
    m_isComplete = false;
    m_initialized = false;
    m_initializedForPreview = false;
    for (const ARuntimeClass* cls : registeredClasses()) {
        if (const ADDTable* const table = cls->getDDTable()) {
            // initOneClass leaves a table alone that already has its blobs, so old ones must go
            // for the layout to be found again.
            table->forgetBlobs();
            for (const ADDEntry& field : table->fields()) field.innermostEntry().setDepthFirst(false);
            table->setClassUpgrades({}); // their code may be about to be unloaded
        }
        for (const ClassFlag flag :
             {ClassFlag::Referenceable, ClassFlag::KindOfAObject, ClassFlag::KindOfA3PartyObject})
            cls->setFlag(flag, /*isSet=*/false);
        // Unlike the three flags above, these two start out set, and a preview analysis leaves out
        // the passes that deal with them.
        cls->setFlag(ClassFlag::Forgettable);
        cls->setFlag(ClassFlag::PointerFree);
    }
    m_newestNamedClass = nullptr;
    m_nClassesWithDictionaries = 0;
    m_maxAccessibleDepth = 0;
    m_persistentNameMap.clear();
    m_classesByFormerName.clear();
    m_serializableClasses.clear();
    m_systemClassMaps.reset();
    m_accessibilities.clear();
    m_referenceableClasses.clear();
    m_embeddingDepth.clear();
    m_accessibleDepth.clear();
}

bool DictionaryAnalysis::isSerializable(const ARuntimeClass* cls) {
    return cls->getDDTable() || cls == AObject::s_GetARunTimeClass();
}

void DictionaryAnalysis::findNamesUnlessInitialized() {
    // The newest class serves as a stamp for the whole registry: once another class is registered,
    // it differs and the maps are rebuilt. It is read before the rebuild, so a class that is
    // registered meanwhile causes another one.
    const ARuntimeClass* const newest = ARuntimeClass::getNewestARuntimeClass();
    if (initialized() || newest == m_newestNamedClass) return;
    buildClassPersistentNameMap();
    initDuplicateFields();
    m_newestNamedClass = newest;
}

void DictionaryAnalysis::buildClassPersistentNameMap() {
    m_persistentNameMap.clear();
    m_classesByFormerName.clear();
    m_serializableClasses.clear();
    std::vector<const ARuntimeClass*> classes = registeredClasses();
    std::ranges::reverse(classes);
    // Sorts by descending pairs, library first, then renamed. For one name, a library class (true,
    // false) precedes a renamed application class (false, true), which precedes a plain one
    // (false, false). Stability keeps the reversed registration order among equals, and the
    // multimap keeps insertion order among equal keys, so findOwners()[0] is the preferred class.
    std::ranges::stable_sort(classes, std::greater(), [](const ARuntimeClass* cls) {
        return std::pair(isOfThisLibrary(cls), cls->hasFlag(ClassFlag::Renamed));
    });
    for (const ARuntimeClass* cls : classes) {
        const AString name = cls->getPersistentName();
        m_persistentNameMap.emplace(name, cls);
        if (hasBeenRenamed(*cls)) m_classesByFormerName.emplace(cls->getClassRuntimeName(), cls);
        if (isSerializable(cls)) m_serializableClasses.appendOne(cls);
        // The class was entered just above under this exact name, so the result is not empty.
        // Names that differ only in case do not warn.
        if (findOwners(name)[0] != cls)
            dbgWarn(AString().format("Multiple classes with persistent name \"%s\"!", name));
    }
    std::ranges::stable_sort(m_serializableClasses, {}, persistentNameOf);
    if (m_classesByFormerName.empty()) return;
    // A second loop, because the members of a pair are looked up by name and may come later in
    // `classes` than the pair.
    for (const ARuntimeClass* cls : classes)
        if (PairSerialization::isPairName(persistentNameOf(cls)))
            addFormerNames(*cls, cls->getClassPersistentName(), 0);
}

std::vector<const ARuntimeClass*> DictionaryAnalysis::findOwners(const AString& name) const {
    // The range holds all names that are equal but for case. With "Foo" and "FOO" entered, "Foo"
    // finds only the first, while "foo" has no exact match and finds both.
    const auto [begin, end] = m_persistentNameMap.equal_range(name);
    const auto isExact = [&](const auto& named) { return named.first == name; };
    const bool ignoresCase = std::none_of(begin, end, isExact);
    std::vector<const ARuntimeClass*> owners;
    for (auto named = begin; named != end; ++named)
        if (ignoresCase || isExact(*named)) owners.push_back(named->second);
    return owners;
}

// Enters a pair under the names that it had while some of its members were known by their bare names. `name`
// is one of them, and its members before `from` are done.
void DictionaryAnalysis::addFormerNames(const ARuntimeClass& pair, const std::string& name,
                                        std::size_t from) {
    constexpr const char* separators = " <>,*[]";
    const std::size_t start = name.find_first_not_of(separators, from);
    if (start == name.npos) return;
    const std::size_t length = std::min(name.find_first_of(separators, start), name.size()) - start;
    // First varies the later members with this one unchanged, then again below with this one
    // replaced. For "Pair<New1,New2>", with both members renamed from Old1 and Old2, this enters
    // "Pair<New1,Old2>", "Pair<Old1,New2>" and "Pair<Old1,Old2>".
    addFormerNames(pair, name, start + length);
    const std::vector<const ARuntimeClass*> members = findOwners(name.substr(start, length).c_str());
    if (members.empty() || !hasBeenRenamed(*members[0])) return;
    const std::string bareName = members[0]->getClassRuntimeName();
    const std::string former = std::string(name).replace(start, length, bareName);
    m_classesByFormerName.emplace(former, &pair);
    // Goes on behind the replacement, whose length may differ from that of the name it replaced.
    addFormerNames(pair, former, start + bareName.size());
}

DictionaryAnalysis::StoredName DictionaryAnalysis::findStoredName(const std::string& name) {
    const Lock lock(m_mutex);
    findNamesUnlessInitialized();
    StoredName result{.classes = findOwners(name.c_str())};
    Arr<char> newName;
    if (result.classes.empty() && hasPersistentNameBeenChanged(name.c_str(), &newName))
        result.classes = findOwners(newName.data());
    // Taken before the former owners are appended, so that the first ownerCount classes are those
    // of today. The former names are looked up with exact case, and by the name as it was passed
    // in.
    result.ownerCount = result.classes.size();
    const auto [begin, end] = m_classesByFormerName.equal_range(name);
    for (auto former = begin; former != end; ++former) result.classes.push_back(former->second);
    return result;
}

const ARuntimeClass* DictionaryAnalysis::getRuntimeClassForPersistentName(const AString& name) {
    const StoredName stored = findStoredName(NarrowString(name).nstr());
    // A class that merely had the name formerly does not count here, though findStoredName lists
    // it.
    return stored.ownerCount > 0 ? stored.classes[0] : nullptr;
}

bool DictionaryAnalysis::hasPersistentNameBeenChanged(const char* name, Arr<char>* newName) {
    return PairSerialization::translatePersistentName(name, newName);
}

bool DictionaryAnalysis::isObsoleteUpgrade(const GUIDvalue& guid) const {
    const Lock lock(m_mutex);
    return m_obsoleteUpgrades.contains(guid);
}

const Arr<const ARuntimeClass*>& DictionaryAnalysis::getSerializableClasses() {
    initialize();
    return m_serializableClasses;
}

unsigned DictionaryAnalysis::nClassesWithDictionaries() {
    initialize();
    return m_nClassesWithDictionaries;
}

unsigned DictionaryAnalysis::maxNumNestedObjectLevels() {
    initialize();
    // The outermost object is a level too: a greatest depth of 0 gives 1.
    return m_maxAccessibleDepth + 1;
}

std::shared_ptr<ArchiveClassMaps> DictionaryAnalysis::systemClassMaps() {
    // Needed even after a complete analysis, since the maps are made on first request and two
    // threads might ask at once.
    const Lock lock(m_mutex);
    initialize();
    if (!m_systemClassMaps) {
        const auto classMaps = std::make_shared<ArchiveClassMaps>();
        classMaps->generateAllClasses();
        // Stored only when filled, so an exception from generateAllClasses leaves no half-made
        // maps behind.
        m_systemClassMaps = classMaps;
    }
    return m_systemClassMaps;
}

bool DictionaryAnalysis::enterPreviewMode() {
    const Lock lock(m_mutex);
    // A count, so that setters may nest. The caller must call exitPreviewMode() only if this
    // returned true, or the count would go wrong.
    if (!m_initialized) ++m_previewModeCount;
    return !m_initialized;
}

void DictionaryAnalysis::exitPreviewMode() {
    const Lock lock(m_mutex);
    --m_previewModeCount;
}

namespace DictionaryAnalysisDefs {

PreviewModeSetter::PreviewModeSetter() : m_hasEntered(dictionaryAnalysis().enterPreviewMode()) {}

void PreviewModeSetter::exit() {
    // The exchange makes a second call do nothing, so an early exit() followed by the destructor
    // lowers the count once.
    if (std::exchange(m_hasEntered, false)) dictionaryAnalysis().exitPreviewMode();
}

unsigned maxNumNestedObjectLevels() { return dictionaryAnalysis().maxNumNestedObjectLevels(); }

} // namespace DictionaryAnalysisDefs

DeclareByteCountedClass::DeclareByteCountedClass(const ARuntimeClass* cls) : m_class(cls) {
    DictionaryAnalysis::invalidate(/*mustNotBeInitialized=*/true);
    DictionaryAnalysis& analysis = dictionaryAnalysis();
    const DictionaryAnalysis::Lock lock(analysis.m_mutex);
    analysis.m_byteCountedClasses.insert(cls);
}

DeclareByteCountedClass::~DeclareByteCountedClass() {
    if (platform::isKeptAtExit(this)) return; // for threads that go on
    DictionaryAnalysis::invalidate(/*mustNotBeInitialized=*/false);
    if (DictionaryAnalysis* const analysis = DictionaryAnalysis::singletonIfExists()) {
        const DictionaryAnalysis::Lock lock(analysis->m_mutex);
        // Removes a single entry, where erase by key would remove all equal ones. If two
        // declarations name the same class, it stays byte-counted until both are gone.
        analysis->m_byteCountedClasses.extract(m_class);
    }
}
