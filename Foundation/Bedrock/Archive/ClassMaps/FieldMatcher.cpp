/*
 * Pairs the fields that a file defines for one class with those of the running class, and refuses
 * the ones whose values could not be loaded. A name is looked up in the running class and, if
 * allowed, its bases; then a StoredField is built from the innermost element outwards, with type
 * and length checked wherever a running entry exists and the class of an embedded object resolved
 * through the maps. Results go into the shared record, whose field list and storedFields must stay
 * parallel because load planning reads both with one index. canTake asks similar questions without
 * touching a record or failing.
 */
#include "Bedrock/Archive/ClassMaps/FieldMatcher.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Dictionary/PairSerialization.h"
#include "Bedrock/Archive/Fields/ContainerManager.h"
#include "Bedrock/Archive/Graph/AArchiveImpl.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <algorithm>

namespace {

using Kind = StoredField::Kind;

// Stored class name and field name, joined by "::", for which checkFormerWrapper stays silent. The
// comparison is exact. A field that is not listed still loads, but with a warning.
constexpr const TCHAR* formerAStringWrapperFields[] = {
    u"MaintainDatumPlaneNamesRule::m_prefix",         u"MaintainDatumPlaneNamesRule::m_suffix",
    u"MaintainDatumPlaneNamesRule::m_storedBaseName", u"MaintainDatumPlaneNamesRule::m_storedChildName",
    u"MaintainDatumPlaneNamesRule::m_origBaseName",   u"MaintainDatumPlaneNamesRule::m_origChildName",
    u"WallJoinDefaultSettingRecord::m_name",          u"WatchRule::m_comment",
};

bool isFixedArray(FieldType type) { return type.getCollType() == ACollType::FixedArray; }

// Arrays of three doubles have become points, which are still read as such arrays.
bool hasBecomePoint(const DefinedField& stored, const ADDEntry& running) {
    // The change concerns containers whose elements were themselves three doubles, so a stored
    // field without an element cannot qualify.
    if (!stored.element || running.getDataType() != ADataType::Class) return false;
    const ARuntimeClass* const cls = running.GetRefClass();
    // The size test makes sure that the class holds three doubles and nothing else, which is 24
    // bytes if a double has 8. Otherwise the stored triple would not cover the object exactly.
    return stored.element->type.getDataType() == ADataType::Double && stored.element->fixedCount == 3 &&
           cls->getName() == u"XYZ" && cls->getSize() == 3 * sizeof(double);
}

// Strings were once objects of a class of their own.
bool wasStringWrapper(const DefinedField& stored, const ADDEntry& running) {
    return stored.type.getDataType() == ADataType::Class && !stored.type.IsPtrType() &&
           !stored.type.IsCollType() && running.getContainerManager() == AStringCollectionManager::Instance();
}

// Compares one level of the type; canTake and match descend to the elements. The general rule
// wants equal data types and shapes, and two historical changes are let through beside it.
bool hasCompatibleType(const DefinedField& stored, const ADDEntry& running, int version) {
    const FieldType was = stored.type;
    // Example: a stored fixed array against a running growable collection passes in versions
    // before FixedCountsInClasses, when both had a count in the stream. From that version on it is
    // refused, because the reader would expect a count that is not there.
    const FieldType is = running.getFieldDetails();
    // A fixed array has no count in the stream, and a collection has.
    const bool hasSameShape =
        was.IsCollType() == is.IsCollType() &&
        (version < Archive::Version::FixedCountsInClasses || isFixedArray(was) == isFixedArray(is));

    // This must precede the general rule, which compares data types and would refuse doubles
    // against a class.
    if (hasBecomePoint(stored, running)) return hasSameShape && !is.IsPtrType();
    // If just one side is a pointer, the running entry has to be an owner. That admits an embedded
    // object that is now held by an owning pointer, which kindOf then calls EmbeddedNowOwned.
    if (was.getDataType() == is.getDataType() && hasSameShape)
        return was.IsPtrType() == is.IsPtrType() || running.IsOwner();
    return wasStringWrapper(stored, running);
}

// An array may change its length, unless it is an element itself.
bool hasCompatibleLength(const DefinedField& element, const ADDEntry& running, int version) {
    // A stored count of 0 means that the length is not known. It is accepted here, and the
    // StoredField constructor then takes over the running length.
    return !isFixedArray(element.type) || version < Archive::Version::FixedCountsInClasses ||
           element.fixedCount == 0 || element.fixedCount == running.getContainerManager()->size(nullptr);
}

// What had one owner may have one of another kind today.
bool hasSameOwnership(const ADDEntry& running, const DefinedField& stored) {
    // Judged at the innermost level, where a container keeps its pointers. Plain and
    // reference-counted pointers must match exactly, while other kinds may turn into any running
    // owner.
    const APointerType was = stored.innermost().type.getPointerType();
    const ADDEntry& is = running.innermostEntry();
    return is.getPointerType() == was ||
           (is.IsOwner() && was != APointerType::Plain && was != APointerType::RefCounted);
}

// Both names need to be pair names, but they need not be equal. Whether the pairs fit is left to
// the later match of the class.
bool arePairs(std::string_view storedName, const ARuntimeClass& running) {
    return PairSerialization::isPairName(storedName) &&
           PairSerialization::isPairName(running.getClassPersistentName());
}

// Turns a matched field back into a definition, recursively for nested containers. The class of an
// embedded object is passed on as the record that was already matched, not as a new definition,
// and each level refers to that same innermost class.
DefinedField definitionOf(const StoredField& stored, const std::string& name) {
    DefinedField defined;
    defined.name = name;
    defined.type = stored.type;
    defined.fixedCount = stored.fixedCount;
    if (stored.element) defined.element = std::make_unique<DefinedField>(definitionOf(*stored.element, "_"));
    defined.embeddedClass.record = stored.innermost().embeddedClass;
    return defined;
}

} // namespace

// Searches from the most derived class upwards, so the nearest field of that name wins, and within
// one class a current field wins over a detached one. An empty result means that the field is
// gone.
FieldMatch findRunningField(const ARuntimeClass* running, const std::string& storedName, InBases inBases) {
    const AString name(storedName.c_str());
    for (const ARuntimeClass* cls = running; cls; cls = cls->getBaseClass()) {
        const ADDTable* const table = cls->getDDTable();
        // A class without a table ends the whole search, even if bases were to be searched.
        if (!table) break;
        if (const ADDEntry* const entry = table->findDDEntry(name)) return {entry, cls};
        const ADetached* const detached = table->getDetached();
        if (const ADDEntry* const entry = detached ? detached->getTable()->findDDEntry(name) : nullptr)
            return {entry, cls, detached};
        if (inBases == InBases::Skip) break;
    }
    return {};
}

// The length is compared for elements but not for the outermost array, which may change its
// length. If the running entry has no sub-entry, the comparison of the outer level decides alone.
bool canTake(const ADDEntry& running, const DefinedField& stored, int version) {
    const ADDEntry* const element = stored.element ? running.getSubEntry() : nullptr;
    return hasCompatibleType(stored, running, version) &&
           (!element || (hasCompatibleLength(*stored.element, *element, version) &&
                         canTake(*element, *stored.element, version)));
}

// Relies on definedFields holding a name for each entry of storedFields, in the same order.
ClassDefinition definitionOf(const LoadedClass& cls) {
    ClassDefinition definition;
    definition.name = cls.definedName;
    definition.schemaNumber = cls.getVersion();
    for (std::size_t i = 0; i < cls.storedFields.size(); ++i)
        definition.fields.push_back(definitionOf(cls.storedFields[i], cls.definedFields[i]));
    definition.upgrades = cls.getFileGuids();
    return definition;
}

ArchiveClassMaps::FieldMatcher::FieldMatcher(ArchiveClassMaps& maps, const AArchiveImpl& archive,
                                             LoadedClass& record)
    : m_maps(maps), m_archive(archive), m_record(record), m_version(archive.getVersion()) {}

// On success this adds one entry to the field list of the record and one to storedFields. For a
// field that still exists the list entry is added below; for one that is gone, match adds an
// obsolete entry instead.
void ArchiveClassMaps::FieldMatcher::addField(const DefinedField& defined) {
    // Example: the file holds m_x for a class and also for its base, and today only the base has
    // it. A search in the bases would find the field that the base's own record already loads, so
    // it is skipped and the derived m_x becomes obsolete.
    FieldMatch running = findRunningField(m_record.runtimeClass, defined.name,
                                          isInStoredBase(defined.name) ? InBases::Skip : InBases::Search);
    // A detached field found in a base may merely share the name. Unless type, ownership and class
    // make it plausible, the stored field is treated as gone.
    if (running.detached && running.owner != m_record.runtimeClass) {
        if (!mayHaveGivenUp(*running.entry, defined))
            running = {};
        else if (!m_maps.isLoaded()) // else other threads may be reading the maps
            m_maps.noteDoubt(*running.entry->GetRefClass());
    }
    const auto isSameField = [&](const PersistentClass::FieldInfo& field) {
        return field.entry == running.entry;
    };
    // Two stored names can lead to one running entry, which would then be loaded twice. Fields
    // that are gone have no running entry and are exempt. Repeats across base classes are looked
    // for later, while the loads are planned.
    if (running.entry && std::ranges::any_of(m_record.getFields(), isSameField))
        m_archive.fail(Archive::InvalidDD, "field " + running.entry->getName() + " is stored twice");

    StoredField stored = match(defined, running, Level::Field);
    stored.detached = running.detached;
    // The flag sits on the outermost type, but the pointers are at the innermost level, so it is
    // copied there.
    const bool loadsOwnedInPlace = stored.type.hasFlag(FieldFlag::DepthFirst);
    stored.innermost().loadsOwnedInPlace = loadsOwnedInPlace;
    if (running.entry) {
        m_record.addField({.entry = running.entry,
                           .fixedCount = stored.fixedCount,
                           .isDetached = running.detached != nullptr,
                           .pointersHoldObjects = stored.innermost().kind == Kind::EmbeddedNowOwned,
                           .loadOwnedInPlace = loadsOwnedInPlace});
    }
    if (running.detached) m_record.setHasDetachedClasses();
    m_record.storedFields.push_back(std::move(stored));
}

// Whether the stored field may be the one that a base class has given up, and not just another of its name.
// If it holds pointers, only the objects can tell.
bool ArchiveClassMaps::FieldMatcher::mayHaveGivenUp(const ADDEntry& running,
                                                    const DefinedField& defined) const {
    if (!canTake(running, defined, m_version) || !hasSameOwnership(running, defined)) return false;
    const ADDEntry& element = running.innermostEntry();
    // Without an embedded object on the stored side and a class on the running side, the
    // definition has nothing more to compare.
    if (!defined.innermost().type.IsEmbeddedObject() || element.getDataType() != ADataType::Class)
        return true;
    // The reference either brings a definition, whose name can be read directly, or refers to a
    // class that the maps must look up.
    const ClassReference& embedded = defined.innermost().embeddedClass;
    std::string name;
    if (embedded.definition)
        name = embedded.definition->name;
    else if (const LoadedClass* const known = m_maps.matchReference(embedded, {}, m_archive))
        name = known->definedName;

    const ARuntimeClass* const cls = element.GetRefClass();
    if (arePairs(name, *cls)) return true;
    // An owning pointer may admit other classes than an embedded object does, so the place is
    // judged together with the class. One suitable candidate among the classes of that stored name
    // is enough.
    const ClassPlace place = {cls, element.IsPtrType() ? ClassPlace::Owned : ClassPlace::Embedded};
    return std::ranges::any_of(dictionaryAnalysis().findStoredName(name).classes,
                               [&](const ARuntimeClass* each) { return place.admits(each); });
}

// The field of a base class is loaded from what the file holds for that class.
bool ArchiveClassMaps::FieldMatcher::isInStoredBase(const std::string& name) const {
    // Bases count only if the running class still derives from them. Fields of a dropped base are
    // not loaded from there, so they must not keep the search from going on.
    const ARuntimeClass* const cls = m_record.runtimeClass;
    for (const LoadedClass* base = m_record.getBase(); cls && base; base = base->getBase()) {
        const bool isStillBase =
            base->runtimeClass && base->runtimeClass != cls && cls->isDerivedFrom(base->runtimeClass);
        if (isStillBase && std::ranges::find(base->definedFields, name) != base->definedFields.end())
            return true;
    }
    return false;
}

// Recurses into the element first, so that entries of obsolete nested types are added from the
// inside out and a recursive container can be declared in terms of the last one. Elements add an
// entry only, not a field, which keeps the field list parallel to storedFields.
StoredField ArchiveClassMaps::FieldMatcher::match(const DefinedField& defined, const FieldMatch& running,
                                                  Level level) {
    std::unique_ptr<StoredField> element;
    if (defined.element) {
        const FieldMatch runningElement = {running.entry ? running.entry->getSubEntry() : nullptr,
                                           running.owner};
        element = std::make_unique<StoredField>(match(*defined.element, runningElement, Level::Element));
    }

    const ADDEntry* entry = running.entry;
    if (!entry) {
        entry = m_record.addObsoleteField(defined.type, defined.fixedCount,
                                          /*entryOnly=*/level == Level::Element,
                                          /*typedefOfLast=*/defined.type.IsRecursive(),
                                          defined.type.hasFlag(FieldFlag::DepthFirst));
    }
    // For a field that is gone, the entry is the obsolete one just added, so later code can rely
    // on an entry being present.
    StoredField stored(defined.type, defined.fixedCount, *entry, m_version);
    stored.element = std::move(element);
    if (running.entry) {
        checkCompatible(defined, running, level);
        if (stored.kind == Kind::EmbeddedNowOwned && !m_maps.m_oldLoadFormat)
            m_maps.reportChangedClass(entry->getRefClassName());
    }
    // This also runs for a field that is gone: its bytes are still in the stream, and the class is
    // needed to know what they are.
    if (defined.innermost().type.IsEmbeddedObject())
        matchEmbeddedClass(defined.embeddedClass, stored, running);
    return stored;
}

// Needs a running entry. A mismatch ends the matching of the class with InvalidDD; the optional
// warning comes first, because it alone names the field and both types.
void ArchiveClassMaps::FieldMatcher::checkCompatible(const DefinedField& defined, const FieldMatch& running,
                                                     Level level) const {
    const ADDEntry& entry = *running.entry;
    if (!hasCompatibleType(defined, entry, m_version)) {
        if (m_maps.m_warnOnClassMismatch) {
            dbgWarn(AString().format(
                "Invalid data dictionaries. The member %s::%s has type <%s>, while on disk it has type <%s>.",
                running.owner->GetDebugName(), entry.getName(), entry.getFieldDetails().getDescription(),
                defined.type.getDescription()));
        }
        m_archive.fail(Archive::InvalidDD);
    }
    if (level == Level::Element && !hasCompatibleLength(defined, entry, m_version))
        m_archive.fail(Archive::InvalidDD, "an inner array has another length than in the file");
    if (wasStringWrapper(defined, entry)) checkFormerWrapper(entry.getName());
}

// Warns but does not fail, since the file does not prove that the former class was the string
// wrapper. The members of pairs, first and second, are exempt whatever class they are in.
void ArchiveClassMaps::FieldMatcher::checkFormerWrapper(const AString& name) const {
    const AString qualified = AString().format("%s::%s", m_record.getClassStoredName(), name);
    const bool isKnown = std::ranges::any_of(formerAStringWrapperFields,
                                             [&](const TCHAR* field) { return qualified == field; });
    if (isKnown || name == u"first" || name == u"second") return;
    dbgWarn(AString().format("The field %s has changed from <old class> to AString. If <old class> == "
                             "AStringWrapper, add the field to formerAStringWrapperFields. Otherwise, the "
                             "data dictionaries are invalid.",
                             qualified));
}

// Every level of a nested container names the class again; the innermost one counts.
void ArchiveClassMaps::FieldMatcher::matchEmbeddedClass(const ClassReference& reference, StoredField& stored,
                                                        const FieldMatch& match) {
    // At a container level, or for a string that was once a wrapper, the reference is still
    // resolved, but the class is not kept in the field.
    const bool isObject = stored.kind == Kind::Embedded || stored.kind == Kind::EmbeddedNowOwned;
    const ARuntimeClass* const running = isObject && match.entry ? match.entry->GetRefClass() : nullptr;
    const auto use = stored.kind == Kind::Embedded ? ClassPlace::Embedded : ClassPlace::Owned;
    const LoadedClass* const embedded = m_maps.matchReference(reference, {running, use}, m_archive);
    if (!embedded) m_archive.fail(Archive::InvalidDD, "an embedded object has no class");
    if (!isObject) return;
    stored.embeddedClass = embedded;
    if (!match.entry) return m_record.updateObsoleteField(embedded->getClassStoredName());

    if (embedded->runtimeClass == running) return;
    // An owning pointer can hold an object of a derived class, so for a formerly embedded object
    // the stored class may be more special than the declared one. An object embedded in place has
    // no such freedom.
    if (stored.kind == Kind::EmbeddedNowOwned && embedded->runtimeClass &&
        embedded->runtimeClass->isDerivedFrom(running))
        return;
    // The stored name can stand for several running classes. If the class of this field is among
    // them, or both are pairs, the record is matched anew against the class that the field really
    // has.
    if (arePairs(embedded->getClassStoredName(), *running) || embedded->mayBe(running)) {
        stored.embeddedClass = &m_maps.matchAgain(*embedded, running);
        return;
    }
    if (m_maps.m_warnOnClassMismatch) {
        dbgWarn(AString().format("Invalid data dictionaries. The member %s::%s is of the class <%s> with the "
                                 "persistent name <%s>, while the file says it has type <%s>.",
                                 match.owner->GetDebugName(), match.entry->getName(), running->getName(),
                                 running->getPersistentName(), embedded->getClassStoredName()));
    }
    m_archive.fail(Archive::InvalidDD);
}
