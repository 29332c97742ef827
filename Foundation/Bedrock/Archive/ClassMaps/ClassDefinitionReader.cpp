// The part of ArchiveClassMaps that reads class references and definitions. See "Classes" in FORMAT.md.
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/ClassMaps/FieldDescriptionReader.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Dictionary/PseudoClasses.h"
#include "Bedrock/Archive/Graph/A3PartyObject.h"
#include "Bedrock/Archive/Graph/AArchiveImpl.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"

#include <algorithm>

namespace {

namespace Version = Archive::Version;

constexpr std::uint32_t maxUpgrades = 9999;
constexpr Int64 maxUpgradesWithWideCount = 500;

struct ClassName {
    std::uint16_t schema = 0;
    std::string name; // empty at the end mark
};

ClassName loadClassName(AArchiveImpl& archive, std::size_t maxLength) {
    MyArchive& format = archive.getStream(ArchiveStream::Format);
    ClassName result;
    std::uint16_t length = 0;
    format >> result.schema >> length;
    if (length > maxLength) {
        dbgWarn("Stored class name is too long; cannot load CRuntimeClass.");
        archive.fail(Archive::CorruptData);
    }
    result.name.resize(length);
    if (format.Read(result.name.data(), length) != length) {
        dbgWarn("Could not read stored class name.");
        archive.fail(Archive::CorruptData, "File is too short!");
    }
    if (result.name == "std::pair< AnalyticalDirection::Enum, AnalyticalProjection >") {
        dbgWarn("Renaming AnalyticalDirection::Enum");
        result.name = "std::pair< AnalyticalDirection, AnalyticalProjection >";
    }
    return result;
}

std::uint32_t readUpgradeCount(AArchiveImpl& archive) {
    if (archive.getVersion() < Version::UpgradeGuids) return 0;
    MyArchive& format = archive.getStream(ArchiveStream::Format);
    if (archive.getVersion() > Version::UpgradeGuids || DebugModes::Load32BitFile.isSet()) {
        std::uint32_t count = 0;
        format >> count;
        if (count > maxUpgrades) archive.fail(Archive::InvalidDD);
        return count;
    }
    Int64 count = 0;
    format >> count;
    if (count >= 0 && count <= maxUpgradesWithWideCount) return std::uint32_t(count);
    dbgWarn(
        "Invalid data dictionaries. If you encounter this while loading a file that was saved by 32-bit "
        "Ostin "
        "in May, 2012, you can recover it by loading the file with the debug mode Load32BitFile. If you then "
        "save the file (the debug mode has no effect on saving), it will no longer have this problem. See "
        "SPR "
        "224460");
    archive.fail(Archive::InvalidDD);
}

// Returns them sorted.
Arr<GUIDvalue> readUpgradeGuids(AArchiveImpl& archive) {
    Arr<GUIDvalue> guids;
    for (std::uint32_t left = readUpgradeCount(archive); left > 0; --left) {
        GUID guid = {};
        SerialSimple<GUID>::Instance()->Serialize(&guid, archive.getStream(ArchiveStream::Format), {});
        guids.appendOne(guid);
    }
    std::sort(guids.begin(), guids.end());
    return guids;
}

bool hasUpgraderFor(const ADDTable& table, int storedSchema) {
    const ADDUpgraders& upgraders = table.getUpgraders();
    return upgraders.wholeClass || std::ranges::any_of(upgraders.upgraders, [&](const ADDUpgrader& upgrader) {
               return upgrader.appliesTo(storedSchema);
           });
}

// No stored field is depth-first, so any pointer makes its holder unforgettable.
void inspectClassForUnforgettableMembers(LoadedClass& record) {
    if (!record.containsPointers) return;
    record.isForgettable = false;
    record.isStrictlyForgettable = false;
}

} // namespace

const LoadedClass* ArchiveClassMaps::loadClass(ArchiveStream stream, AArchiveImpl& archive,
                                               const ARuntimeClass* expected) {
    std::uint16_t tag = 0;
    archive.getStream(stream) >> tag;
    if (tag == 0) return nullptr;
    // A format stream of its own has been read before the contents.
    if ((tag & s_newClassBit) && (stream == ArchiveStream::Format || !archive.HasFormatArchive())) {
        if (m_mayLackDefinitions && std::size_t(tag & ~s_newClassBit) != m_classLoadArray.size())
            archive.fail(Archive::BadClass, "classes are defined in a section that was not loaded");
        const LoadedClass* const record = loadNewClass(archive, expected);
        if (!record) archive.fail(Archive::CorruptData, "a class definition has no name");
        return record;
    }

    tag &= ~s_newClassBit;
    if (archive.getVersion() == Version::ClassTagsFromTwelve - 1 && tag >= DDImpl::s_firstClassTag - 1) ++tag;
    const PersistentClass* const record = lookupTag(tag);
    if (!record)
        archive.fail(Archive::BadClass,
                     AString().format("can't find PersistentClass for classTag=%u.", unsigned(tag)));
    if (tag < DDImpl::s_firstClassTag)
        archive.fail(Archive::CorruptData, "a data type in the place of a class");
    return static_cast<const LoadedClass*>(record);
}

void ArchiveClassMaps::noteUnreadBytes(const AArchiveImpl& archive) {
    if (!archive.HasFormatArchive() && !isLoaded()) m_mayLackDefinitions = true;
}

const LoadedClass* ArchiveClassMaps::loadNewClass(AArchiveImpl& archive, const ARuntimeClass* expected) {
    if (m_definitionDepth > 0) return readDefinition(archive, expected);
    const std::size_t first = m_loadedClasses.size();
    try {
        const LoadedClass* const record = readDefinition(archive, expected);
        settleClassesFrom(first, archive);
        return record;
    } catch (...) {
        m_classLoadArray.resize(DDImpl::s_firstClassTag + first);
        m_loadedClasses.resize(first);
        throw;
    }
}

LoadedClass* ArchiveClassMaps::readDefinition(AArchiveImpl& archive, const ARuntimeClass* expected) {
    const NestingLevel level(m_definitionDepth, archive);
    const auto [schema, name] = loadClassName(archive, s_maxNameLength);
    if (name.empty()) return nullptr;
    if (schema != 0) {
        FYI::fyiComment(AString().format("loadNewClass from future: %d > 0", int(schema)));
        archive.fail(Archive::FutureFile);
    }
    const ARuntimeClass* const cls = findRunningClass(name.c_str(), expected);
    if (!cls) report(AString().format("Class %s is obsolete.", name.c_str()));

    LoadedClass& record = newLoadedClass(cls, name.c_str(), archive);
    readBaseClass(archive, record);
    readADDTable(archive, record);
    return &record;
}

const ARuntimeClass* ArchiveClassMaps::findRunningClass(const char* storedName,
                                                        const ARuntimeClass* expected) const {
    if (m_isGenerating) return m_storedClasses[m_loadedClasses.size()]->runtimeClass;
    return dictionaryAnalysis().getRuntimeClassForPersistentName(storedName, expected);
}

LoadedClass& ArchiveClassMaps::newLoadedClass(const ARuntimeClass* cls, const char* storedName,
                                              const AArchiveImpl& archive) {
    if (m_classLoadArray.size() > s_maxClassTag) archive.fail(Archive::CorruptData, "too many classes");
    if (m_stableLoadMap.isLatched()) dbgWarn("class being loaded after classLoadArray stabilized");
    LoadedClass& record = *m_loadedClasses.emplace_back(std::make_unique<LoadedClass>(cls, storedName));
    m_classLoadArray.push_back(&record);
    return record;
}

void ArchiveClassMaps::readBaseClass(AArchiveImpl& archive, LoadedClass& record) {
    const ARuntimeClass* const running = record.runtimeClass ? record.runtimeClass->getBaseClass() : nullptr;
    const LoadedClass* const base = loadClass(ArchiveStream::Format, archive, running);
    std::size_t count = 0;
    for (const LoadedClass* above = base; above; above = above->getBase()) {
        if (above == &record) archive.fail(Archive::InvalidDD, "a class is its own base");
        if (++count > LoadedClass::s_maxBaseClasses)
            archive.fail(Archive::CorruptData, "too many base classes");
    }
    record.base = const_cast<LoadedClass*>(base);
    record.is3PartyClass = base && base->runtimeClass == A3PartyObject::s_GetARunTimeClass();
}

void ArchiveClassMaps::readADDTable(AArchiveImpl& archive, LoadedClass& record) {
    std::int32_t schemaNumber = 0;
    std::uint32_t fieldCount = 0;
    archive.getStream(ArchiveStream::Format) >> schemaNumber >> fieldCount;
    record.setVersion(schemaNumber);

    const ADDTable* const table = record.runtimeClass ? record.runtimeClass->getDDTable() : nullptr;
    if (table && table->getSchemaNumber() < schemaNumber) {
        FYI::fyiComment(AString().format("readADDTable from future: m_SchemaNumber = %d < %d for %s",
                                         table->getSchemaNumber(), schemaNumber,
                                         record.runtimeClass->getName()));
        archive.fail(Archive::FutureFile);
    }

    FieldReader fields(*this, archive, record);
    for (std::uint32_t i = 0; i < fieldCount; ++i) fields.readField();
    readUpgrades(archive, record, table);

    if (record.detached) record.setHasDetachedClasses();
    if (record.detached || (table && hasUpgraderFor(*table, schemaNumber))) record.setRequiresUpgrade();
    if (table) detectChange(record, *table);
}

void ArchiveClassMaps::readUpgrades(AArchiveImpl& archive, LoadedClass& record, const ADDTable* table) {
    Arr<GUIDvalue> stored = readUpgradeGuids(archive);
    if (table) {
        const std::vector<DDImpl::ClassUpgrade>& running = table->getClassUpgrades();
        for (const DDImpl::ClassUpgrade& upgrade : running) {
            if (std::binary_search(stored.begin(), stored.end(), upgrade.guid)) continue;
            record.addClassUpgradeToRun(upgrade);
            report(AString().format("%s has a new upgrade %s.", record.getClassStoredName(),
                                    upgrade.guid.asAString()));
        }
        for (const GUIDvalue& guid : stored) {
            if (std::ranges::find(running, guid, &DDImpl::ClassUpgrade::guid) != running.end()) continue;
            const AString name = record.runtimeClass->getName();
            if (!dictionaryAnalysis().isObsoleteUpgrade(guid)) {
                FYI::fyiComment(
                    AString().format("ClassUpgrade guid from the future: %s %s", name, guid.asAString()));
                archive.fail(Archive::FutureFile);
            }
            if (DebugModes::ReportChangedDataDictionary.isSet())
                report(AString().format("Class %s has obsolete upgrade %s.", name, guid.asAString()));
        }
    }
    record.swapFileGuids(stored, {});
}

void ArchiveClassMaps::detectChange(const LoadedClass& record, const ADDTable& table) {
    if (m_oldLoadFormat && m_discardedFields) return;
    std::vector<const ADDEntry*> storable;
    for (const ADDEntry& entry : table.fields())
        if (entry.IsStorable()) storable.push_back(&entry);

    if (record.getFields().size() > storable.size()) m_discardedFields = true;
    if (table.getSchemaNumber() > record.getVersion() ||
        !std::ranges::equal(record.getFields(), storable, {}, &PersistentClass::FieldInfo::entry))
        reportChangedClass(record.getClassStoredName());
}

void ArchiveClassMaps::settleClassesFrom(std::size_t first, const AArchiveImpl& archive) {
    std::vector<LoadedClass*> classes;
    for (std::size_t i = first; i < m_loadedClasses.size(); ++i) classes.push_back(m_loadedClasses[i].get());
    planLoads(classes, archive);

    for (const LoadedClass* record : classes) {
        if (record->hasDroppedBase) reportChangedClass(record->getClassStoredName());
        for (const StoredField& field : record->storedFields) {
            const LoadedClass* const embedded = field.innermost().embeddedClass;
            for (const StoredField* level = &field; embedded && level; level = level->element.get())
                recordEmbeddedClassUse(level->entry, embedded);
        }
    }
}

void ArchiveClassMaps::loadAllClasses(AArchive& archive, bool reportAdded) {
    dictionaryAnalysis().initialize();
    while (loadNewClass(*archive.m_impl)) {
    }
    for (const std::unique_ptr<LoadedClass>& record : m_loadedClasses)
        inspectClassForUnforgettableMembers(*record);

    const std::size_t loadedCount = m_classLoadArray.size() - 2; // tags 0 and 11 name no class
    if (reportAdded && !m_oldLoadFormat && loadedCount < dictionaryAnalysis().nClassesWithDictionaries())
        reportAddedClasses();

    ClassMap byClass = {{nullptr, nullptr}};
    for (const PersistentClass* record : m_classLoadArray)
        if (record && record->runtimeClass) byClass[record->runtimeClass] = record;
    m_stableLoadMap.latch(std::move(byClass));
}

void ArchiveClassMaps::reportAddedClasses() {
    if (DebugModes::ReportChangedDataDictionary.isSet()) {
        for (auto* cls = ARuntimeClass::getNewestARuntimeClass(); cls; cls = cls->getNextARuntimeClass())
            if (cls->getDDTable() && !lookupLoadedClass(cls) &&
                !lookupLoadedClass(cls->getClassRuntimeName()))
                report(AString().format("A new persistent class has been added - %s", cls->getName()));
    }
    report("Number of persistent classes has changed.");
}

void ArchiveClassMaps::reportChangedClass(const char* name) {
    report(AString().format("Definition of class %s has changed.", name));
}

void ArchiveClassMaps::report(const AString& change) {
    m_oldLoadFormat = true;
    if (DebugModes::ReportChangedDataDictionary.isSet())
        FYI::fyiComment(AString().format("DDINFO: %s", change));
}
