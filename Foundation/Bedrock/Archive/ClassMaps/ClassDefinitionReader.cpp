// The part of ArchiveClassMaps that reads class references, and matches the definitions that they bring along
// against the running classes. See "Classes" in FORMAT.md.
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/ClassMaps/ClassChoice.h"
#include "Bedrock/Archive/ClassMaps/FieldMatcher.h"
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

// No stored field is depth-first, so any pointer makes its holder unforgettable.
void inspectClassForUnforgettableMembers(LoadedClass& record) {
    if (!record.containsPointers) return;
    record.isForgettable = false;
    record.isStrictlyForgettable = false;
}

// Other classes may derive from the base as well, so its record does not know where the field is today.
void warnOfFieldsMovedFromBases(const LoadedClass& record) {
    const ARuntimeClass* const cls = record.runtimeClass;
    for (const LoadedClass* base = record.getBase(); cls && base; base = base->getBase()) {
        const bool isStillBase = base->runtimeClass && cls->isDerivedFrom(base->runtimeClass);
        for (std::size_t i = 0; i < base->getFields().size(); ++i) {
            const std::string& name = base->definedFields[i];
            // A base field counts as dropped if its class is unknown or no longer a base, or if
            // the field itself is obsolete. The warning comes only if the running class now has a
            // field of that name itself and the file has none for it there, so that the stored
            // value would vanish without notice.
            const bool isDropped = !isStillBase || base->getFields()[i].isObsolete;
            if (!isDropped || !findRunningField(cls, name, InBases::Skip).entry ||
                std::ranges::find(record.definedFields, name) != record.definedFields.end())
                continue;
            dbgWarn(
                AString().format("The field %s::%s is dropped, since the file has it for the base class %s.",
                                 cls->GetDebugName(), name.c_str(), base->getClassStoredName()));
        }
    }
}

} // namespace

// A definition in the contents is read whole before any of it is matched, so a read error leaves
// no half-made record. For a known class, the place merely decides whether matchPlace looks for
// another record.
const LoadedClass* ArchiveClassMaps::loadClass(AArchiveImpl& archive, const ClassPlace& place) {
    std::uint16_t tag = 0;
    archive.getStream(ArchiveStream::Contents) >> tag;
    if (tag == 0) return nullptr;
    // A format stream of its own has been read before the contents.
    if (!(tag & ClassReference::s_newClassBit) || archive.HasFormatArchive())
        return &matchPlace(*findTag(tag & ~ClassReference::s_newClassBit, archive), place, archive);
    checkNewTag(tag, archive);
    m_definedNames.resize(m_loadedClasses.size()); // drops those of a definition that could not be read
    const ClassDefinition definition = readClassDefinition(archive, m_definedNames);
    if (definition.name.empty()) archive.fail(Archive::CorruptData, "a class definition has no name");
    return &addDefinition(definition, place, archive);
}

// The class may have been taken for another of its name before a field declared which one is meant.
const LoadedClass& ArchiveClassMaps::matchPlace(const LoadedClass& known, const ClassPlace& place,
                                                const AArchiveImpl& archive) {
    // admits is true for a place without a class, so place.cls is not null in the last test. A
    // second match is tried only if the stored name is the runtime name of the class that the
    // place declares.
    if (!isDoubtful(known.runtimeClass) || place.admits(known.runtimeClass) ||
        known.definedName != place.cls->getClassRuntimeName())
        return known;
    const std::lock_guard lock(m_matchedAgainMutex); // the maps may serve several threads
    if (m_mismatched.contains({&known, place.cls})) return known;
    const std::size_t firstAgain = m_matchedAgain.size();
    const LoadedClass& present = matchAgain(known, place.cls);
    // No growth means that matchAgain found a record from an earlier call, which is settled
    // already.
    if (m_matchedAgain.size() == firstAgain) return present;
    try {
        settleClassesFrom(m_loadedClasses.size(), firstAgain, archive);
        return present;
    } catch (CArchiveException* failure) {
        const OwnedException owned(failure);
        m_matchedAgain.resize(firstAgain);
        m_mismatched.emplace(&known, place.cls);
        return known; // whose objects are dropped there
    } catch (...) {
        // Other failures, such as lack of memory, say nothing about the classes, so the pair is
        // not put among the mismatched ones and can be tried again.
        m_matchedAgain.resize(firstAgain);
        throw;
    }
}

// Tag 0 means no class, or one whose record is given directly. A tag without a definition must be
// known already. One with a definition creates a record, and further ones for the definitions
// nested in it.
const LoadedClass* ArchiveClassMaps::matchReference(const ClassReference& reference, const ClassPlace& place,
                                                    const AArchiveImpl& archive) {
    if (reference.tag == 0) return reference.record;
    if (!reference.definition) return findTag(reference.tag, archive);
    checkNewTag(reference.tag, archive);
    return &matchDefinition(*reference.definition, place, archive);
}

const LoadedClass* ArchiveClassMaps::findTag(std::uint16_t tag, const AArchiveImpl& archive) const {
    // Files of the version just before ClassTagsFromTwelve number their classes from one less, so
    // their tag s_firstClassTag - 1 becomes s_firstClassTag. Lower tags stay as they are.
    if (archive.getVersion() == Archive::Version::ClassTagsFromTwelve - 1 &&
        tag >= DDImpl::s_firstClassTag - 1)
        ++tag;
    const PersistentClass* const record = lookupTag(tag);
    if (!record)
        archive.fail(Archive::BadClass,
                     AString().format("can't find PersistentClass for classTag=%u.", unsigned(tag)));
    // Lower entries can be records of data types. From s_firstClassTag on, newLoadedClass has put
    // LoadedClass objects into the array, which the cast below relies on.
    if (tag < DDImpl::s_firstClassTag)
        archive.fail(Archive::CorruptData, "a data type in the place of a class");
    return static_cast<const LoadedClass*>(record);
}

// newLoadedClass appends to m_classLoadArray, so its size is the next tag. If it is 20, a
// definition must carry 0x8000 + 20 = 0x8014 once bytes were skipped.
void ArchiveClassMaps::checkNewTag(std::uint16_t tag, const AArchiveImpl& archive) const {
    if (m_mayLackDefinitions && std::size_t(tag & ~ClassReference::s_newClassBit) != m_classLoadArray.size())
        archive.fail(Archive::BadClass, "classes are defined in a section that was not loaded");
}

// With a separate format stream, or once the map is latched, new definitions are not expected from
// the contents, so skipping bytes there loses none.
void ArchiveClassMaps::noteUnreadBytes(const AArchiveImpl& archive) {
    if (!archive.HasFormatArchive() && !isLoaded()) m_mayLackDefinitions = true;
}

const LoadedClass& ArchiveClassMaps::addDefinition(const ClassDefinition& definition, const ClassPlace& place,
                                                   const AArchiveImpl& archive) {
    // These sizes mark where to undo. Nested definitions add their records behind them, so one
    // number for each list is enough to remove them all.
    const std::size_t first = m_loadedClasses.size();
    const std::size_t firstAgain = m_matchedAgain.size();
    try {
        const LoadedClass& record = matchDefinition(definition, place, archive);
        // Waits until the outermost definition is matched, since a nested class may refer to one
        // whose fields are still incomplete.
        settleClassesFrom(first, firstAgain, archive);
        return record;
    } catch (...) {
        // The entries below s_firstClassTag stay, so with three earlier classes the array keeps
        // s_firstClassTag + 3. It holds plain pointers and shrinks before their owners do.
        m_classLoadArray.resize(DDImpl::s_firstClassTag + first);
        m_loadedClasses.resize(first);
        m_matchedAgain.resize(firstAgain);
        m_definedNames.resize(first);
        throw;
    }
}

// Nested definitions get their tags in the order in which they stand in the file.
LoadedClass& ArchiveClassMaps::matchDefinition(const ClassDefinition& definition, const ClassPlace& place,
                                               const AArchiveImpl& archive) {
    // Has to run before newLoadedClass, because findRunningClass takes the number of loaded
    // classes as the index of this one while the maps are being generated.
    const ARuntimeClass* const cls = findRunningClass(definition, place, archive);
    if (!cls)
        report(AString().format("Class %s is obsolete.", definition.name.c_str()));
    else if (definition.name != cls->getClassPersistentName())
        reportChangedClass(definition.name.c_str());

    // The record takes its tag before the base and the fields are matched, in the order in which
    // readDefinition lists the names. Nested definitions can thus refer to it by tag while it is
    // incomplete.
    LoadedClass& record = newLoadedClass(cls, definition.name.c_str());
    std::ranges::transform(definition.fields, std::back_inserter(record.definedFields), &DefinedField::name);
    matchBaseClass(definition, record, archive);
    matchTable(definition, record, archive);
    if (m_warnOnClassMismatch) warnOfFieldsMovedFromBases(record);
    // Their tags come after those of definitions nested in ordinary fields, so a file must have
    // its referred classes last.
    for (const ClassReference& referred : definition.referredClasses)
        matchReference(referred, {nullptr, ClassPlace::Reference}, archive);
    return record;
}

const ARuntimeClass* ArchiveClassMaps::findRunningClass(const ClassDefinition& definition,
                                                        const ClassPlace& place,
                                                        const AArchiveImpl& archive) {
    if (m_isGenerating) return m_storedClasses[m_loadedClasses.size()]->runtimeClass;
    return chooseRunningClass(definition, place, *this, archive);
}

LoadedClass& ArchiveClassMaps::newLoadedClass(const ARuntimeClass* cls, const char* storedName) {
    if (m_stableLoadMap.isLatched()) dbgWarn("class being loaded after classLoadArray stabilized");
    LoadedClass& record = *m_loadedClasses.emplace_back(std::make_unique<LoadedClass>(cls, storedName));
    m_classLoadArray.push_back(&record);
    return record;
}

void ArchiveClassMaps::matchBaseClass(const ClassDefinition& definition, LoadedClass& record,
                                      const AArchiveImpl& archive) {
    // The running base need not be the stored one: a place of use Base also admits its ancestors,
    // as when a class has been put in between since the file was stored.
    const ARuntimeClass* const running = record.runtimeClass ? record.runtimeClass->getBaseClass() : nullptr;
    const LoadedClass* const base = matchReference(definition.base, {running, ClassPlace::Base}, archive);
    std::size_t count = 0;
    // A nested definition may name this class as its base. If A brings B along and B has the base
    // A, then B passes while A still has no base; back in A, the walk from B reaches A and fails.
    // Without this check, later walks along getBase would not end.
    for (const LoadedClass* above = base; above; above = above->getBase()) {
        if (above == &record) archive.fail(Archive::InvalidDD, "a class is its own base");
        if (++count > LoadedClass::s_maxBaseClasses)
            archive.fail(Archive::CorruptData, "too many base classes");
    }
    record.base = const_cast<LoadedClass*>(base);
    record.is3PartyClass = base && base->runtimeClass == A3PartyObject::s_GetARunTimeClass();
}

void ArchiveClassMaps::matchTable(const ClassDefinition& definition, LoadedClass& record,
                                  const AArchiveImpl& archive) {
    const int schemaNumber = definition.schemaNumber;
    record.setVersion(schemaNumber);
    const ADDTable* const table = record.runtimeClass ? record.runtimeClass->getDDTable() : nullptr;
    if (table && table->getSchemaNumber() < schemaNumber) {
        FYI::fyiComment(AString().format("readADDTable from future: m_SchemaNumber = %d < %d for %s",
                                         table->getSchemaNumber(), schemaNumber,
                                         record.runtimeClass->getName()));
        archive.fail(Archive::FutureFile);
    }

    FieldMatcher fields(*this, archive, record);
    for (const DefinedField& field : definition.fields) fields.addField(field);
    matchUpgrades(definition, record, table, archive);
    record.findUpgrades();
    if (table) detectChange(record, *table);
}

// Compares both lists of upgrades. With A and B in the file and B and C in the table, C is added
// to the upgrades to run, and A must be known as obsolete, or the file counts as one from the
// future.
void ArchiveClassMaps::matchUpgrades(const ClassDefinition& definition, LoadedClass& record,
                                     const ADDTable* table, const AArchiveImpl& archive) {
    Arr<GUIDvalue> stored = definition.upgrades;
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

    // Numbers alone decide: 5 stored fields against 4 storable ones set the flag, but one field
    // replaced by another does not.
    if (record.getFields().size() > storable.size()) m_discardedFields = true;
    // The order counts too: fields stored as a, b against a table with b, a are a change.
    if (table.getSchemaNumber() > record.getVersion() ||
        !std::ranges::equal(record.getFields(), storable, {}, &PersistentClass::FieldInfo::entry))
        reportChangedClass(record.getClassStoredName());
}

// A new record has neither base nor fields, and settleClassesFrom must fill it in before use. The
// reference stays valid when the vector grows, since each record has an allocation of its own.
const LoadedClass& ArchiveClassMaps::matchAgain(const LoadedClass& stored, const ARuntimeClass* cls) {
    for (const MatchedAgain& known : m_matchedAgain)
        if (known.stored == &stored && known.present->runtimeClass == cls) return *known.present;
    auto present = std::make_unique<LoadedClass>(cls, stored.definedName.c_str());
    return *m_matchedAgain.emplace_back(MatchedAgain{&stored, std::move(present)}).present;
}

void ArchiveClassMaps::settleClassesFrom(std::size_t first, std::size_t firstAgain,
                                         const AArchiveImpl& archive) {
    std::vector<LoadedClass*> classes;
    for (std::size_t i = first; i < m_loadedClasses.size(); ++i) classes.push_back(m_loadedClasses[i].get());
    // The size is read again on each pass, so records appended during matchTable are settled as
    // well. The references below are to the records themselves, which do not move when the vector
    // grows.
    for (std::size_t i = firstAgain; i < m_matchedAgain.size(); ++i) {
        const LoadedClass& stored = *m_matchedAgain[i].stored;
        LoadedClass& present = *m_matchedAgain[i].present;
        present.base = stored.base;
        matchTable(definitionOf(stored), present, archive);
        classes.push_back(&present);
    }
    planLoads(classes, archive);

    for (const LoadedClass* record : classes) {
        if (record->hasDroppedBase) reportChangedClass(record->getClassStoredName());
        for (const StoredField& field : record->storedFields) {
            const LoadedClass* const embedded = field.innermost().embeddedClass;
            // Each container level has a dictionary entry of its own, so an array of arrays of
            // objects records the same class for the outer and the inner one. If an entry turns up
            // twice, the first record stays, and newly loaded classes come before those matched
            // again.
            for (const StoredField* level = &field; embedded && level; level = level->element.get())
                recordEmbeddedClassUse(level->entry, embedded);
        }
    }
}

void ArchiveClassMaps::loadAllClasses(AArchive& archive, bool reportAdded) {
    dictionaryAnalysis().initialize();
    std::vector<ClassDefinition> definitions; // all, so that every name is known when the classes are chosen
    do definitions.push_back(readClassDefinition(*archive.m_impl, m_definedNames));
    while (!definitions.back().name.empty());
    definitions.pop_back();
    for (const ClassDefinition& definition : definitions) addDefinition(definition, {}, *archive.m_impl);
    for (const std::unique_ptr<LoadedClass>& record : m_loadedClasses)
        inspectClassForUnforgettableMembers(*record);

    ClassMap byClass = {{nullptr, nullptr}};
    // Two stored classes can mean the same running class; the one with the higher tag then wins.
    for (const PersistentClass* record : m_classLoadArray)
        if (record && record->runtimeClass) byClass[record->runtimeClass] = record;
    m_stableLoadMap.latch(std::move(byClass));

    const auto isAdded = [&](const ARuntimeClass* cls) {
        return cls->getDDTable() && !lookupLoadedClass(cls);
    };
    if (reportAdded && !m_oldLoadFormat && std::ranges::any_of(classesToStore(), isAdded))
        reportAddedClasses();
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

// The flag is set in any case; the debug mode decides just about the message.
void ArchiveClassMaps::report(const AString& change) {
    m_oldLoadFormat = true;
    if (DebugModes::ReportChangedDataDictionary.isSet())
        FYI::fyiComment(AString().format("DDINFO: %s", change));
}
