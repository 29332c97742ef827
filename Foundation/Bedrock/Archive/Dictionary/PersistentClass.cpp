/*
 * Keeps one archive's view of a class and supplies entries for stored fields that the running
 * class lacks. `addObsoleteField` makes such an entry together with the array manager it may point
 * to; for nested containers it is called for the element first and for the container right after,
 * and `updateObsoleteField` names the element's class. The upgrade functions collect the upgrades
 * to run and look up those that the file already reflects.
 */
#include "Bedrock/Archive/Dictionary/PersistentClass.h"

#include "Bedrock/Archive/Fields/ContainerManager.h"
#include "Bedrock/Archive/Fields/FieldSerializer.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <algorithm>
#include <cstring>

// The length of an array comes from a file, so its manager lives no longer than the record.
struct PersistentClass::ObsoleteField {
    explicit ObsoleteField(unsigned count) : arrayManager(count) {}

    const ContainerManager* managerFor(ACollType collection) const {
        switch (collection) {
        case ACollType::None:
            return SimpleFieldContainerManager::Instance();
        case ACollType::FixedArray:
            return &arrayManager;
        default:
            return ByteEatingCollectionManager::Instance();
        }
    }

    ObsoleteFixedArrayManager arrayManager;
    ADDEntry entry;
};

PersistentClass::PersistentClass() = default;

PersistentClass::PersistentClass(std::uint16_t classTag, bool is3Party)
    : tag(classTag), is3PartyClass(is3Party) {}

PersistentClass::PersistentClass(const ARuntimeClass* cls, const char* storedName) : runtimeClass(cls) {
    // Reads at most 64 characters, so a name that fills its buffer needs no terminating zero. With
    // neither a class nor a name, the stored name stays empty.
    if (!cls && storedName) m_storedName.assign(storedName, strnlen(storedName, s_maxStoredNameLength));
}

// Defined here, where `ObsoleteField` is complete, because the vector of `unique_ptr` must be able
// to delete its elements.
PersistentClass::~PersistentClass() = default;

const char* PersistentClass::getClassStoredName() const {
    return runtimeClass ? runtimeClass->getClassPersistentName() : m_storedName.c_str();
}

ADDEntry* PersistentClass::addObsoleteField(FieldType type, unsigned count, bool entryOnly,
                                            bool typedefOfLast, bool loadOwnedInPlace) {
    if (typedefOfLast && m_obsoleteFields.empty()) {
        dbgAssertionFailed();
        Archive::raiseInvalidDDException(nullptr);
    }
    const FieldSerializer* const serializer = serializerOfDataType(type.getDataType());
    if (!serializer && !FieldType::IsComplexDataType(type.getDataType()))
        Archive::raiseInvalidDDException(nullptr);

    // On the heap because addresses are handed out: `m_fields` and a following typedef point to
    // the entry, and the entry may point to the array manager beside it. Growth of the vector must
    // not move them.
    auto field = std::make_unique<ObsoleteField>(count);
    const ContainerManager* const manager = field->managerFor(type.getCollType());
    // The new field is not in the list yet, so `back()` is still the element that was added before
    // it.
    if (typedefOfLast)
        field->entry = ADDEntry("_", 0, type, manager, serializer, &m_obsoleteFields.back()->entry);
    else
        field->entry = ADDEntry("_", 0, type, manager, serializer, /*className=*/"");
    ADDEntry* const entry = &field->entry;
    m_obsoleteFields.push_back(std::move(field));
    if (!entryOnly)
        addField(
            {.entry = entry, .fixedCount = count, .isObsolete = true, .loadOwnedInPlace = loadOwnedInPlace});
    return entry;
}

// Searches from the back and skips typedefs: after an element and two typedefs around it, the
// element gets the name.
void PersistentClass::updateObsoleteField(const char* className) {
    // A typedef is added right after its element.
    const auto element = std::find_if(m_obsoleteFields.rbegin(), m_obsoleteFields.rend(),
                                      [](const auto& field) { return !field->entry.IsRecursive(); });
    if (element == m_obsoleteFields.rend()) return dbgAssertionFailed();
    (*element)->entry.setRefClassName(className, /*mustBeClass=*/false);
}

void PersistentClass::addClassUpgradeToRun(const DDImpl::ClassUpgrade& upgrade) {
    m_classUpgradesToRun.push_back(upgrade);
    setRequiresUpgrade();
}

bool PersistentClass::upgradeRanBeforeDocumentWasLastSaved(const GUIDvalue& upgrade) const {
    if (upgrade.isNull())
        throw InternalException(
            FunctionId(u"PersistentClass", __LINE__,
                       "bool __cdecl PersistentClass::upgradeRanBeforeDocumentWasLastSaved(const class "
                       "GUIDvalue &) const"),
            "Null or badly-formed GUID");
    // Relies on sorted order, which `swapFileGuids` does not establish, so its caller must hand
    // over a sorted list. An empty list gives false.
    return std::binary_search(m_fileGuids.begin(), m_fileGuids.end(), upgrade);
}
