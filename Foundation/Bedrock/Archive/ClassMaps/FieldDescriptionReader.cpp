/*
 * Reads the description of a stored field from the format stream and matches it with a field of
 * the running class. The name leads to a dictionary entry, then type, fixed count, nested element
 * and class are read in just that order, and the result goes into the LoadedClass record. A field
 * without a match is recorded as obsolete, so that its data still has a description. Whatever the
 * running program cannot take ends in m_archive.fail, and the steps after such a call rely on it
 * not returning.
 */
#include "Bedrock/Archive/ClassMaps/FieldDescriptionReader.h"

#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Fields/ContainerManager.h"
#include "Bedrock/Archive/Graph/AArchiveImpl.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <algorithm>

namespace {

using Kind = StoredField::Kind;

// Each name consists of the stored class name and the field name, as isCompatible builds it. An
// entry only silences the warning there; the field is accepted either way.
constexpr const TCHAR* formerAStringWrapperFields[] = {
    u"MaintainDatumPlaneNamesRule::m_prefix",         u"MaintainDatumPlaneNamesRule::m_suffix",
    u"MaintainDatumPlaneNamesRule::m_storedBaseName", u"MaintainDatumPlaneNamesRule::m_storedChildName",
    u"MaintainDatumPlaneNamesRule::m_origBaseName",   u"MaintainDatumPlaneNamesRule::m_origChildName",
    u"WallJoinDefaultSettingRecord::m_name",          u"WatchRule::m_comment",
};

bool isFixedArray(FieldType type) { return type.getCollType() == ACollType::FixedArray; }

bool isValid(FieldType type) {
    const ADataType data = type.getDataType();
    if (type.getPointerType() < APointerType::None || type.getPointerType() > APointerType::RefCounted)
        return false;
    // Types from Class upwards may be pointers. Those below may not, and must be either nested or
    // plain data.
    return data >= ADataType::Class ||
           (!type.IsPtrType() && (type.IsRecursive() || FieldType::IsPlainDataType(data)));
}

// Arrays of three doubles have become points, which are still read as such arrays.
bool hasBecomePoint(const StoredField& stored, const ADDEntry& running) {
    // Both sides must fit: the file has an array whose elements are fixed arrays of 3 doubles, and
    // the running class has exactly the size of 3 doubles, so the same bytes fill it.
    if (!stored.element || running.getDataType() != ADataType::Class) return false;
    const ARuntimeClass* const cls = running.GetRefClass();
    return stored.element->type.getDataType() == ADataType::Double && stored.element->fixedCount == 3 &&
           cls->getName() == u"XYZ" && cls->getSize() == 3 * sizeof(double);
}

} // namespace

ArchiveClassMaps::FieldReader::FieldReader(ArchiveClassMaps& maps, AArchiveImpl& archive, LoadedClass& record)
    : m_maps(maps), m_archive(archive), m_format(archive.getStream(ArchiveStream::Format)), m_record(record),
      m_version(archive.getVersion()) {}

void ArchiveClassMaps::FieldReader::readField() {
    const Match match = findField(readName());
    const auto isSameField = [&](const PersistentClass::FieldInfo& field) {
        return field.entry == match.entry;
    };
    // Two descriptions for one running field would both load into it. Fields without a match are
    // not compared, since they have no entry here.
    if (match.entry && std::ranges::any_of(m_record.getFields(), isSameField))
        m_archive.fail(Archive::InvalidDD, "field " + match.entry->getName() + " is stored twice");

    StoredField stored = readADDEntry(match, Level::Field);
    // The flag is stored with the outermost type but concerns the innermost elements, so it is
    // handed down to them.
    const bool loadsOwnedInPlace = stored.type.hasFlag(FieldFlag::DepthFirst);
    stored.innermost().loadsOwnedInPlace = loadsOwnedInPlace;
    if (match.entry) {
        m_record.addField({.entry = match.entry,
                           .fixedCount = stored.fixedCount,
                           .isDetached = match.isDetached,
                           .pointersHoldObjects = stored.innermost().kind == Kind::EmbeddedNowOwned,
                           .loadOwnedInPlace = loadsOwnedInPlace});
    }
    if (match.isDetached) m_record.detached = m_record.runtimeClass->getDDTable()->getDetached();
    // Obsolete fields are kept here too, in the order of the file, while addField above gets only
    // the matched ones.
    m_record.storedFields.push_back(std::move(stored));
}

AString ArchiveClassMaps::FieldReader::readName() {
    std::uint32_t length = 0;
    m_format >> length;
    // The length comes from the file and is checked before it is used for the buffer. The extra
    // zeroed byte ends the string, as the file has no terminator: a length of 3 fills name[0] to
    // name[2].
    if (length == 0 || length > s_maxNameLength) {
        m_archive.fail(
            Archive::CorruptData,
            AString().format("length of DDEntry name is out of range 0 and %u", unsigned(s_maxNameLength)));
    }
    char name[s_maxNameLength + 1] = {};
    if (m_format.Read(name, length) != length) m_archive.fail(Archive::CorruptData, "File is too short!");
    return name;
}

ArchiveClassMaps::FieldReader::Match ArchiveClassMaps::FieldReader::findField(const AString& name) const {
    const ARuntimeClass* const running = m_record.runtimeClass;
    if (!running || !running->getDDTable()) return {};
    // The search starts at the most derived class and goes up, so a field that has moved to a base
    // is still found. The detached table comes last and cannot hide a regular field.
    for (const ARuntimeClass* cls = running; cls; cls = cls->getBaseClass()) {
        const ADDTable* const table = cls->getDDTable();
        if (const ADDEntry* const entry = table ? table->findDDEntry(name) : nullptr) return {entry, cls};
    }
    const ADetached* const detached = running->getDDTable()->getDetached();
    const ADDEntry* const entry = detached ? detached->getTable()->findDDEntry(name) : nullptr;
    return {.entry = entry, .owner = running, .isDetached = entry != nullptr};
}

// Reads what follows the name.
StoredField ArchiveClassMaps::FieldReader::readADDEntry(const Match& match, Level level) {
    const NestingLevel nesting(m_maps.m_definitionDepth, m_archive);
    std::uint32_t word = 0;
    m_format >> word;
    const FieldType type = FieldType::fromWord(word);
    if (!isValid(type)) m_archive.fail(Archive::InvalidDD, "no field can be " + type.getDescription());
    std::uint32_t fixedCount = 0;
    // Older files have no count at this place, so reading one would shift everything after it. The
    // count then stays 0.
    if (isFixedArray(type) && m_version >= Archive::Version::FixedCountsInClasses) m_format >> fixedCount;

    std::unique_ptr<StoredField> element;
    if (type.IsRecursive()) {
        // The name of an element must be read to get past it but is not used, since the element
        // belongs to the sub-entry of the matched field.
        readName();
        const Match elementMatch = {match.entry ? match.entry->getSubEntry() : nullptr, match.owner};
        element = std::make_unique<StoredField>(readADDEntry(elementMatch, Level::Element));
    }

    const ADDEntry* entry = match.entry;
    if (!entry) {
        // The recursion above has already added the obsolete element, so `typedefOfLast` can refer
        // to it. Elements add no field of their own, only an entry.
        entry = m_record.addObsoleteField(type, fixedCount, /*entryOnly=*/level == Level::Element,
                                          /*typedefOfLast=*/type.IsRecursive(),
                                          type.hasFlag(FieldFlag::DepthFirst));
    }
    StoredField stored(type, fixedCount, *entry, m_version);
    stored.element = std::move(element);
    // The types are compared before the class is read, so a mismatch is reported for the member
    // itself.
    if (match.entry) checkCompatible(stored, match, level);
    if (stored.innermost().type.IsEmbeddedObject()) readEmbeddedClass(stored, match);
    return stored;
}

void ArchiveClassMaps::FieldReader::checkCompatible(const StoredField& stored, const Match& match,
                                                    Level level) {
    const ADDEntry& running = *match.entry;
    if (!isCompatible(stored, running)) {
        if (m_maps.m_warnOnClassMismatch) {
            dbgWarn(AString().format(
                "Invalid data dictionaries. The member %s::%s has type <%s>, while on disk it has type <%s>.",
                match.owner->GetDebugName(), running.getName(), running.getFieldDetails().getDescription(),
                stored.type.getDescription()));
        }
        m_archive.fail(Archive::InvalidDD);
    }
    // Only the outermost array may have another length than in the file; readField records its
    // stored count. An inner array of 3 in the file and 4 in the program fails.
    if (level == Level::Element && stored.count == StoredField::Count::Fixed &&
        stored.fixedCount != running.getContainerManager()->size(nullptr))
        m_archive.fail(Archive::InvalidDD, "an inner array has another length than in the file");
    if (stored.kind == Kind::EmbeddedNowOwned && !m_maps.m_oldLoadFormat)
        m_maps.reportChangedClass(running.getRefClassName());
}

bool ArchiveClassMaps::FieldReader::isCompatible(const StoredField& stored, const ADDEntry& running) {
    const FieldType was = stored.type;
    const FieldType is = running.getFieldDetails();
    // A fixed array has no count in the stream, and a collection has.
    const bool hasSameShape =
        was.IsCollType() == is.IsCollType() &&
        (m_version < Archive::Version::FixedCountsInClasses || isFixedArray(was) == isFixedArray(is));

    if (hasBecomePoint(stored, running)) return hasSameShape && !is.IsPtrType();
    // With the same data type and shape, a pointer on one side only is accepted if the running
    // field owns its object, as when an embedded object has become an owned one.
    if (was.getDataType() == is.getDataType() && hasSameShape)
        return was.IsPtrType() == is.IsPtrType() || running.IsOwner();

    const bool wasWrapper = was.getDataType() == ADataType::Class && !was.IsPtrType() && !was.IsCollType();
    if (!wasWrapper || stored.kind != Kind::String) return false;
    const AString& name = running.getName();
    const AString qualified = AString().format("%s::%s", m_record.getClassStoredName(), name);
    const bool isKnown = std::ranges::any_of(formerAStringWrapperFields,
                                             [&](const TCHAR* field) { return qualified == field; });
    // The members of a pair are exempt from the warning, because their names say nothing about the
    // class they came from.
    if (!isKnown && name != u"first" && name != u"second") {
        dbgWarn(AString().format(
            "The field %s has changed from <old class> to AString. If <old class> == "
            "AStringWrapper, add the field to formerAStringWrapperFields. Otherwise, the data "
            "dictionaries are invalid.",
            qualified));
    }
    return true;
}

// Every level of a nested container names the class again; the innermost one counts.
void ArchiveClassMaps::FieldReader::readEmbeddedClass(StoredField& stored, const Match& match) {
    const bool isObject = stored.kind == Kind::Embedded || stored.kind == Kind::EmbeddedNowOwned;
    const ARuntimeClass* const running = isObject && match.entry ? match.entry->GetRefClass() : nullptr;
    // The class is read even if the field is now a string, because it is in the stream and the
    // next read starts after it.
    const LoadedClass* const embedded = m_maps.loadClass(ArchiveStream::Format, m_archive, running);
    if (!embedded) m_archive.fail(Archive::InvalidDD, "an embedded object has no class");
    if (!isObject) return;
    stored.embeddedClass = embedded;
    if (!match.entry) return m_record.updateObsoleteField(embedded->getClassStoredName());

    if (embedded->runtimeClass == running) return;
    // An owning pointer can hold an object of a derived class, while an embedded object must have
    // exactly the running class.
    if (stored.kind == Kind::EmbeddedNowOwned && embedded->runtimeClass &&
        embedded->runtimeClass->isDerivedFrom(running))
        return;
    if (m_maps.m_warnOnClassMismatch) {
        dbgWarn(AString().format("Invalid data dictionaries. The member %s::%s is of the class <%s> with the "
                                 "persistent name <%s>, while the file says it has type <%s>.",
                                 match.owner->GetDebugName(), match.entry->getName(), running->getName(),
                                 running->getPersistentName(), embedded->getClassStoredName()));
    }
    m_archive.fail(Archive::InvalidDD);
}
