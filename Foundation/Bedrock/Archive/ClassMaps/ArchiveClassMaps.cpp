// The lookups of the class maps. ClassDefinitionWriter.cpp and ClassDefinitionReader.cpp fill them.
#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"

#include "Bedrock/Archive/ClassMaps/LoadedClass.h"
#include "Bedrock/Archive/Dictionary/PseudoClasses.h"
#include "Bedrock/Archive/Graph/AArchive.h"
#include "Bedrock/Archive/Graph/AArchiveHeader.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Storage/MemoryFiles/MemFile.h"

#include <algorithm>
#include <cstring>

namespace {

template <class Map> const PersistentClass* findIn(const Map& map, typename Map::key_type key) {
    const auto found = map.find(key);
    return found == map.end() ? nullptr : found->second;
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
        m_classLoadArray.push_back(record);
        if (record) m_classStoreMap.emplace(record->runtimeClass, record);
    }
}

void ArchiveClassMaps::generateAllClasses() {
    reinitialize();
    const TemporaryValueSetter generating(m_isGenerating, true);
    MemFile file(/*growBytes=*/65536);

    MyArchive out(&file, MyArchive::bNoFlushOnDelete);
    AArchive writer(shared_from_this(), &out, nullptr);
    storeAllClasses(writer);
    writer.Close();

    file.SeekToBegin();
    MyArchive in(&file, MyArchive::load);
    AArchive reader(shared_from_this(), &in, AArchiveHeader::GetSysHdrInfo());
    loadAllClasses(reader, /*reportAdded=*/false);
    const auto isGap = [](const PersistentClass* record) { return record && !record->runtimeClass; };
    std::ranges::replace_if(m_classLoadArray, isGap, nullptr); // whose objects cannot be read
    m_isGenerated = true;
}

std::uint16_t ArchiveClassMaps::nextClassTag() const {
    return std::uint16_t(m_classLoadArray.size() + m_storedClasses.size());
}

const PersistentClass* ArchiveClassMaps::lookupClass(const ARuntimeClass* cls) const {
    return findIn(m_classStoreMap, cls);
}

const PersistentClass* ArchiveClassMaps::lookupTag(std::uint16_t tag) const {
    return tag < m_classLoadArray.size() ? m_classLoadArray[tag] : nullptr;
}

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

void ArchiveClassMaps::noteDoubt(const ARuntimeClass& cls) {
    m_doubtfulClasses.insert(&cls);
    const auto noteTarget = [&](const ADDEntry& entry) {
        if (entry.IsPtrType()) m_doubtfulClasses.insert(entry.GetRefClass());
        return false;
    };
    Archive::hasFieldThat(noteTarget, &cls);
}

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

bool ArchiveClassMaps::sameLoadMapPermutationAs(const ArchiveClassMaps& other) const {
    return std::ranges::equal(m_classLoadArray, other.m_classLoadArray,
                              [](const PersistentClass* a, const PersistentClass* b) {
                                  return a && b ? a->runtimeClass == b->runtimeClass : a == b;
                              });
}
