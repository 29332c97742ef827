// The lookups of the class maps. ClassDefinitionWriter.cpp and ClassDefinitionReader.cpp fill them.
#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/ClassMaps/ClassDefinition.h"
#include "Bedrock/Archive/ClassMaps/LoadedClass.h"
#include "Bedrock/Archive/Dictionary/PseudoClasses.h"
#include "Bedrock/Archive/Fields/ContainerManager.h"
#include "Bedrock/Archive/Graph/AArchive.h"
#include "Bedrock/Archive/Graph/AArchiveHeader.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Core/Text/NarrowString.h"
#include "Bedrock/Storage/MemoryFiles/MemFile.h"
#include "Platform/System/Modules.h"

#include <algorithm>
#include <cstring>
#include <dlfcn.h>
#include <link.h>
#include <map>

namespace {

template <class Map> const PersistentClass* findIn(const Map& map, typename Map::key_type key) {
    const auto found = map.find(key);
    return found == map.end() ? nullptr : found->second;
}

// What is stored with generated maps outlives them if the dictionary is analysed anew. So a class keeps its
// tag for as long as the process runs, also while its module is not loaded.
struct GeneratedTags {
    using Identities = std::unordered_set<std::size_t>;

    // Once half of all tags are given, a new class takes that of an absent one. The others are for files.
    std::size_t indexOf(std::size_t identity, const Identities& present) {
        // Enters the next free index at once, which stands unless that of an absent class is taken
        // instead. The caller must hold the mutex, and present must already contain every class of
        // this generation, or one of them could lose its tag to another.
        const auto [known, isNew] = byIdentity.try_emplace(identity, identities.size());
        if (!isNew) return known->second;
        const auto isAbsent = [&](std::size_t former) { return !present.contains(former); };
        // Below the limit no search is made, and end() leads to the branch that appends. So does a
        // search that finds all former classes present.
        const auto absent = identities.size() < ClassReference::s_maxTag / 2
                                ? identities.end()
                                : std::ranges::find_if(identities, isAbsent);
        if (absent == identities.end()) {
            identities.push_back(identity);
        } else {
            // The index must be read and the old identity erased before the slot is overwritten.
            // If the former class comes back later, it counts as new.
            known->second = std::size_t(absent - identities.begin());
            byIdentity.erase(*absent);
            *absent = identity;
        }
        return known->second;
    }

    std::mutex mutex;
    std::unordered_map<std::size_t, std::size_t> byIdentity; // counted from the first tag of a class
    std::vector<std::size_t> identities;                     // by tag
    std::vector<const ARuntimeClass*> newest;                // by tag, in the maps generated last
};

// With the path that the linker was given for the module; none for the program. An update may have moved the
// file since.
std::string nameWhenLoaded(const ARuntimeClass& cls) {
    // Looks for the module that contains the class object itself. If that or dlinfo fails, the
    // name stands without a path.
    const HMODULE module = platform::moduleAt(&cls);
    const link_map* record = nullptr;
    const bool isKnown = module && dlinfo(module, RTLD_DI_LINKMAP, &record) == 0;
    return std::string(isKnown ? record->l_name : "") + NarrowString(cls.getQualifiedName()).nstr();
}

// Differs for classes of one name in several modules, and once a class has other fields than before, or
// consists of other classes.
std::size_t identityOf(const ARuntimeClass& cls, std::map<const ARuntimeClass*, std::string>& names) {
    // Collects the names of the class, its bases and the classes embedded in it, with the name,
    // type and any fixed array length of the fields. The caller keeps names between calls because
    // many classes share the same parts.
    std::string identity;
    const auto addClass = [&](const ARuntimeClass* part) {
        for (; part; part = Archive::walkedBaseOf(part)) {
            const auto [name, isNew] = names.try_emplace(part);
            if (isNew) name->second = nameWhenLoaded(*part);
            identity += name->second;
        }
    };
    const auto addField = [&](const ADDEntry& entry) {
        const FieldType type = entry.getFieldDetails();
        identity += entry.getNameStd() + std::to_string(type.word());
        if (type.getCollType() == ACollType::FixedArray)
            identity += ' ' + std::to_string(entry.getContainerManager()->size(nullptr));
        if (entry.IsEmbeddedObject()) addClass(entry.GetRefClass());
        return false;
    };
    addClass(&cls);
    Archive::hasFieldThat(addField, &cls);
    // std::hash need only agree within one run, which suffices for tags that live as long as the
    // process. Different texts may share a value; takeGeneratedTags then separates them.
    return std::hash<std::string>()(identity);
}

} // namespace

ArchiveClassMaps::ArchiveClassMaps() { reinitialize(); }

ArchiveClassMaps::~ArchiveClassMaps() = default;

void ArchiveClassMaps::reinitialize() {
    m_classStoreMap.clear();
    m_storedClasses.clear();
    m_classLoadArray.clear();
    m_loadedClasses.clear();
    m_matchedAgain.clear();
    m_mismatched.clear();
    m_definedNames.clear();
    m_stableLoadMap = {};
    m_embeddedClasses.clear();
    m_isGenerated = false;
    m_hasStoredAll = false;
    m_mayLackDefinitions = false;
    m_doubtfulClasses.clear();
    m_oldLoadFormat = false;
    m_discardedFields = false;
    for (unsigned tag = 0; tag < DDImpl::s_firstClassTag; ++tag) {
        const PersistentClass* const record = DDImpl::getPseudoPersistentClass(tag);
        // Null records are appended too, since the place in the array is the tag; without them,
        // later classes would slip to lower tags.
        m_classLoadArray.push_back(record);
        if (record) m_classStoreMap.emplace(record->runtimeClass, record);
    }
}

// Writes the definitions of all classes to a memory file and reads them back through the same
// maps, which fills the store side and the load side. The object must be owned by a shared_ptr, or
// shared_from_this throws.
void ArchiveClassMaps::generateAllClasses() {
    reinitialize();
    dictionaryAnalysis().initialize();
    m_forgottenCount = dictionaryAnalysis().forgottenCount();
    const TemporaryValueSetter generating(m_isGenerating, true);
    MemFile file(/*growBytes=*/65536);

    MyArchive out(&file, MyArchive::bNoFlushOnDelete);
    AArchive writer(shared_from_this(), &out, nullptr);
    storeAllClasses(writer);
    // Closed before the file is rewound and read, as out was told not to flush when it is deleted.
    writer.Close();

    file.SeekToBegin();
    MyArchive in(&file, MyArchive::load);
    AArchive reader(shared_from_this(), &in, AArchiveHeader::GetSysHdrInfo());
    loadAllClasses(reader, /*reportAdded=*/false);
    // Needs both sides filled, because it moves each stored record together with its loaded one.
    // The flag is set last, so maps whose generation threw do not pass as generated.
    takeGeneratedTags();
    m_isGenerated = true;
}

bool ArchiveClassMaps::isOutdated() const {
    return m_isGenerated && m_forgottenCount != dictionaryAnalysis().forgottenCount();
}

// Until here, the tags follow the order of the names.
void ArchiveClassMaps::takeGeneratedTags() {
    GeneratedTags& tags = sharedInstance<GeneratedTags>();
    const std::lock_guard lock(tags.mutex);
    std::map<const ARuntimeClass*, std::string> names;
    std::vector<std::size_t> identities;
    GeneratedTags::Identities present;
    // All identities are gathered before the first tag is given, because indexOf may reuse the
    // tags of classes that are not in present. Two classes with identity 7 get 7 and 8, so each
    // has a tag of its own.
    for (const auto& record : m_storedClasses) {
        std::size_t identity = identityOf(*record->runtimeClass, names);
        while (!present.insert(identity).second) ++identity; // of one that looks the same
        identities.push_back(identity);
    }
    auto stored = std::exchange(m_storedClasses, {});
    const ClassLoadArray loaded = m_classLoadArray;
    m_classLoadArray.resize(DDImpl::s_firstClassTag);
    for (std::size_t i = 0; i < stored.size(); ++i) {
        // This may add a tag, so both arrays are fitted to the new count each time, and the places
        // of absent classes stay null. If A, B and C had indexes 0, 1 and 2, B is now absent and D
        // is new, the result is A, null, C, D while under half of all tags are given.
        const std::size_t index = tags.indexOf(identities[i], present);
        m_storedClasses.resize(tags.identities.size());
        m_classLoadArray.resize(DDImpl::s_firstClassTag + tags.identities.size());
        stored[i]->tag = std::uint16_t(DDImpl::s_firstClassTag + index);
        m_storedClasses[index] = std::move(stored[i]);
        // The old load array follows the order in which the classes were stored, so its entry i
        // after the built-in ones belongs to the same class as stored[i].
        m_classLoadArray[DDImpl::s_firstClassTag + index] = loaded[DDImpl::s_firstClassTag + i];
    }
    tags.newest.clear();
    for (const auto& record : m_storedClasses) tags.newest.push_back(record ? record->runtimeClass : nullptr);
}

// Places the given classes by their index in the newest generation, with null elsewhere. A class
// that the newest maps lack is left out. The pointers in newest are only compared here, not
// followed.
ArchiveClassMaps::ClassList ArchiveClassMaps::withGeneratedTags(const ClassList& classes) {
    GeneratedTags& tags = sharedInstance<GeneratedTags>();
    const std::lock_guard lock(tags.mutex);
    const std::unordered_set<const ARuntimeClass*> known(classes.begin(), classes.end());
    ClassList byTag = tags.newest;
    std::ranges::replace_if(byTag, [&](const ARuntimeClass* cls) { return !known.contains(cls); }, nullptr);
    return byTag;
}

// Loaded and stored classes draw on one range of tags, and the load array includes the built-in
// places. With 3 classes loaded and 2 stored, the next tag is s_firstClassTag + 5.
std::uint16_t ArchiveClassMaps::nextClassTag() const {
    return std::uint16_t(m_classLoadArray.size() + m_storedClasses.size());
}

const PersistentClass* ArchiveClassMaps::lookupClass(const ARuntimeClass* cls) const {
    return findIn(m_classStoreMap, cls);
}

const PersistentClass* ArchiveClassMaps::lookupTag(std::uint16_t tag) const {
    return tag < m_classLoadArray.size() ? m_classLoadArray[tag] : nullptr;
}

// Null is turned away first because a record may have no runtime class and would match it. Until
// the map is latched, the array is searched in order, so the lowest tag wins.
const PersistentClass* ArchiveClassMaps::lookupLoadedClass(const ARuntimeClass* cls) const {
    if (!cls) return nullptr;
    if (m_stableLoadMap.isLatched()) return findIn(m_stableLoadMap.get(), cls);
    for (const PersistentClass* record : m_classLoadArray)
        if (record && record->runtimeClass == cls) return record;
    return nullptr;
}

const PersistentClass* ArchiveClassMaps::lookupLoadedClass(const char* runtimeName) const {
    if (!runtimeName) return nullptr;
    for (const PersistentClass* record : m_classLoadArray) {
        const char* const name =
            record && record->runtimeClass ? record->runtimeClass->getClassRuntimeName() : nullptr;
        if (name && std::strcmp(name, runtimeName) == 0) return record;
    }
    return nullptr;
}

bool ArchiveClassMaps::definesName(const char* persistentName) const {
    return std::ranges::find(m_definedNames, persistentName) != m_definedNames.end();
}

// Doubt about a class extends to the classes that its pointer fields refer to, but no further.
// Returning false keeps the walk going to the next field.
void ArchiveClassMaps::noteDoubt(const ARuntimeClass& cls) {
    m_doubtfulClasses.insert(&cls);
    const auto noteTarget = [&](const ADDEntry& entry) {
        if (entry.IsPtrType()) m_doubtfulClasses.insert(entry.GetRefClass());
        return false;
    };
    Archive::hasFieldThat(noteTarget, &cls);
}

// A record with a tag other than 0 is taken for a built-in one, and the cast to LoadedClass rests
// on that. An unknown class gives null.
const LoadedClass* ArchiveClassMaps::findLoadedClass(const ARuntimeClass* cls) const {
    const PersistentClass* const record = lookupLoadedClass(cls);
    const bool isBuiltIn = record && record->tag != 0;
    return isBuiltIn ? nullptr : static_cast<const LoadedClass*>(record);
}

const PersistentClass* ArchiveClassMaps::findEmbeddedClass(const ADDEntry* entry) const {
    const std::lock_guard lock(m_embeddedClassMutex);
    return findIn(m_embeddedClasses, entry);
}

void ArchiveClassMaps::recordEmbeddedClassUse(const ADDEntry* entry, const PersistentClass* record) {
    const std::lock_guard lock(m_embeddedClassMutex);
    m_embeddedClasses.emplace(entry, record);
}

std::uint16_t ArchiveClassMaps::tagOfClass(const ARuntimeClass* cls) const {
    const PersistentClass* const record = lookupClass(cls);
    return record ? record->tag : 0;
}

const ARuntimeClass* ArchiveClassMaps::classOfTag(std::uint16_t tag) const {
    const PersistentClass* const record = lookupTag(tag);
    return record ? record->runtimeClass : nullptr;
}

// Compares place by place, by class and not by record, as two maps may hold different records for
// one class. Null matches only null, and arrays of different length are unequal.
bool ArchiveClassMaps::sameLoadMapPermutationAs(const ArchiveClassMaps& other) const {
    return std::ranges::equal(m_classLoadArray, other.m_classLoadArray,
                              [](const PersistentClass* a, const PersistentClass* b) {
                                  return a && b ? a->runtimeClass == b->runtimeClass : a == b;
                              });
}
