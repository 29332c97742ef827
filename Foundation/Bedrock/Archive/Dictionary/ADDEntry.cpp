/*
 * Builds, checks and measures the entries that describe persistent fields. The constructors that
 * take a class or a sub-entry go through a private one that checks nothing, and Checkup runs once
 * the rest is filled in; others copy an entry and change one aspect. Copies share the sub-entry
 * but clone the handler. Questions about a typedef, such as its class or alignment, pass down the
 * chain of sub-entries, while a class given by name is looked up on first use and then cached.
 */
#include "Bedrock/Archive/Dictionary/ADDEntry.h"

#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Dictionary/PseudoClasses.h"
#include "Bedrock/Archive/Fields/ContainerManager.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Core/Life/ProcessSlot.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Core/Values/Limits.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"

namespace {

void warnOfWrongConstructor() { dbgWarn("Invalid ADDEntry constructor used!"); }

// The field holds a pointer to its elements.
bool holdsHandle(FieldType type) { return type.getCollType() >= ACollType::Collection; }

// Pointers and reference counts must not be duplicated byte by byte, and a block copy could not
// leave out a field that is flagged as not saved or not copied.
bool allowsRawCopy(FieldType type) {
    return !type.IsPtrType() && type.getDataType() != ADataType::ClassRef &&
           !type.hasFlag(FieldFlag::Nonsaved) && !type.hasFlag(FieldFlag::Noncopied) &&
           !type.hasFlag(FieldFlag::ReferenceCount);
}

} // namespace

ADDEntry::ADDEntry() = default;
ADDEntry::ADDEntry(const ADDEntry&) = default;
ADDEntry::ADDEntry(ADDEntry&&) noexcept = default;
ADDEntry& ADDEntry::operator=(const ADDEntry&) = default;
ADDEntry& ADDEntry::operator=(ADDEntry&&) noexcept = default;
ADDEntry::~ADDEntry() = default;

ADDEntry::ADDEntry(const AString& name, int offset, FieldType type, const ContainerManager* manager,
                   const FieldSerializer* serializer)
    : FieldDescription(name, unsigned(offset), type), m_manager(manager), m_serializer(serializer),
      m_nameStd(StringUtil::toUtf8(name)) {}

ADDEntry::ADDEntry(const AString& name, int offset, FieldType type, const ContainerManager* manager,
                   const FieldSerializer* serializer, const ARuntimeClass* refClass)
    : ADDEntry(name, offset, type, manager, serializer) {
    m_refClass = refClass;
    Checkup();
}

ADDEntry::ADDEntry(const AString& name, int offset, FieldType type, const ContainerManager* manager,
                   const FieldSerializer* serializer, const char* className)
    : ADDEntry(name, offset, type, manager, serializer) {
    if (IsRecursive()) warnOfWrongConstructor();
    if (className) m_refClassName = className;
    Checkup();
}

// A shared_ptr made from an empty owner and a raw pointer deletes nothing, so the sub-entry stays
// the caller's. The serializer is set in the body because the constructor delegated to passes null
// for it.
ADDEntry::ADDEntry(const AString& name, int offset, FieldType type, const ContainerManager* manager,
                   const FieldSerializer* serializer, const ADDEntry* subEntry)
    : ADDEntry(name, offset, type, manager,
               std::shared_ptr<const ADDEntry>(std::shared_ptr<void>(), subEntry)) {
    m_serializer = serializer;
}

ADDEntry::ADDEntry(const AString& name, int offset, FieldType type, const ContainerManager* manager,
                   std::shared_ptr<const ADDEntry> subEntry)
    : ADDEntry(name, offset, type, manager, static_cast<const FieldSerializer*>(nullptr)) {
    if (IsRecursive())
        m_subEntry = std::move(subEntry);
    else
        warnOfWrongConstructor();
    Checkup();
}

ADDEntry::ADDEntry(const ADDEntry& other, const ADDEntryOptions_& options) : ADDEntry(other) {
    m_type.setFlag(FieldFlag::Reserved, false);
    m_type.setFlag(FieldFlag::Nonsaved, options.nonsaved);
    m_type.setFlag(FieldFlag::Noncopied, options.noncopied);
    if (!options.secondOwner) return;
    if (getPointerType() == APointerType::Owner)
        m_type.setPointerType(APointerType::ConstructedOwner);
    else
        dbgAssertionFailed();
}

ADDEntry::ADDEntry(const ADDEntry& other, OnDetachedFieldBase* handler) : ADDEntry(other) {
    // The copy already holds a clone of the other entry's handler. Taking that handler itself
    // would give it two owners, so it is refused before `reset` adopts it. A null handler just
    // removes the clone.
    if (handler && handler == other.getOnDetachedField()) throw DualOwnership();
    m_onDetachedField.handler.reset(handler);
}

ADDEntry::ADDEntry(const ADDEntry& other, UpgradeFn upgrade) : ADDEntry(other) { m_upgrade = upgrade; }

ADDEntry::ADDEntry(const ADDEntry& other, Int64 delta) : ADDEntry(other) {
    m_offset += limit_cast<unsigned>(delta, "ADDEntry", __LINE__);
}

// Reports only the first problem found. The length counts bytes of UTF-8, not characters: 31
// letters of two bytes each make 62 and pass, while 32 of them make 64 and fail.
void ADDEntry::Checkup() const {
    const char* problem = nullptr;
    if (IsPtrType() && getDataType() < ADataType::Class)
        problem = "points to something other than a class";
    else if (m_nameStd.empty() || m_nameStd.size() > s_maxNameLength)
        problem = "needs a name of 1 to 63 bytes";
    else if (IsRecursive() && !m_subEntry)
        problem = "is a typedef without a sub-entry";
    if (problem)
        Archive::throwException(Archive::InvalidDD, AString().format("field \"%s\" %s", m_name, problem),
                                nullptr);
}

void ADDEntry::setUnstoredName(const AString& name) {
    m_nameStd = StringUtil::toUtf8(name);
    m_name = name;
}

ACollType ADDEntry::getCollType() const {
    const ACollType managed = m_manager ? m_manager->getCollType() : ACollType::None;
    // A missing manager counts as None, and one that answers Any agrees with every type. A
    // mismatch is only noted; the type word decides the result.
    if (managed != m_type.getCollType() && managed != ACollType::Any) FYI::fyiComment("ACollType difference");
    return m_type.getCollType();
}

const ARuntimeClass* ADDEntry::resolveRefClass() const {
    // A typedef leaves both the lookup and the caching to its innermost entry; its own
    // `m_refClass` is not filled here.
    if (IsRecursive()) return innermostEntry().GetRefClass();
    const ARuntimeClass* const cls =
        FieldType::IsComplexDataType(getDataType())
            ? ARuntimeClass::findClassByPersistentName(m_refClassName.c_str(), /*quiet=*/false)
            : DDImpl::getPseudoClass(getDataType());
    if (!cls)
        Archive::throwException(Archive::InvalidDD, AString().format("field \"%s\" has no class", m_name),
                                nullptr);
    // The module is pinned before the pointer is published, so that no reader gets a class whose
    // module may still go away. The release store pairs with the acquire load in `getRefClassRaw`;
    // threads that arrive here together each do the lookup.
    keepModuleLoaded(cls);
    __atomic_store_n(&m_refClass, cls, __ATOMIC_RELEASE);
    return cls;
}

const char* ADDEntry::getRefClassName() const {
    const ADDEntry& element = innermostEntry();
    const ARuntimeClass* const cls = element.getRefClassRaw();
    return element.m_refClassName.empty() && cls ? cls->getClassPersistentName()
                                                 : element.m_refClassName.c_str();
}

void ADDEntry::setRefClassName(const char* name, bool mustBeClass) {
    if (!name) return;
    if (mustBeClass && getDataType() != ADataType::Class) return dbgAssertionFailed();
    m_refClassName = name;
    m_refClass = nullptr;
}

std::size_t ADDEntry::sizeOfElement() const {
    if (IsRecursive()) {
        if (m_subEntry->m_type.getCollType() != ACollType::FixedArray) dbgAssertionFailed();
        return m_subEntry->sizeOfField();
    }
    return IsPtrType() ? sizeof(void*) : std::size_t(GetRefClass()->getSize());
}

// A collection held by a handle takes one pointer, however many elements it has. A fixed array
// multiplies: 3 elements that are fixed arrays of 4 eight-byte values take 3 * (4 * 8) = 96 bytes.
std::size_t ADDEntry::sizeOfField() const {
    if (holdsHandle(m_type)) return sizeof(void*);
    // An array may hold collections, so its elements are measured as fields.
    const std::size_t element = IsRecursive() ? m_subEntry->sizeOfField() : sizeOfElement();
    return m_type.getCollType() == ACollType::FixedArray ? element * m_manager->size(nullptr) : element;
}

std::size_t ADDEntry::alignmentOfField() const {
    if (IsPtrType() || holdsHandle(m_type)) return alignof(void*);
    if (IsRecursive()) return m_subEntry->alignmentOfField();
    const ADDTable* const table = GetRefClass()->getDDTable();
    return table ? table->getAlignment() : alignof(void*);
}

// The manager and the field concern the outer container, which only needs contiguous elements.
// Below it, each typedef level must be a fixed array, because a handle in the copied bytes would
// bring along a pointer and not the elements.
bool ADDEntry::isBlobbable(bool embeddedAllowed, const ADDEntry* entry, const ContainerManager* manager,
                           void* field) {
    if (!allowsRawCopy(entry->m_type) || !manager->contiguousStorage(field)) return false;
    while (entry->IsRecursive()) {
        entry = entry->getSubEntry();
        if (!allowsRawCopy(entry->m_type) || entry->m_type.getCollType() != ACollType::FixedArray)
            return false;
    }
    return embeddedAllowed || !entry->IsEmbeddedObject();
}

// The offset is 0, so the address of the root pointer itself serves as the address of the object
// that holds this field.
ADDEntry makeRootEntry(const ARuntimeClass* rootClass) {
    return {"_",
            0,
            FieldType(ADataType::Class, APointerType::Owner),
            SimpleFieldContainerManager::Instance(),
            nullptr,
            rootClass};
}
