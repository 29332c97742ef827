/*
 * Lets code examine and change objects through their dictionary entries instead of their C++
 * types. A Type combines a class, the details of a field and its entry; it leads to a
 * FieldIterator over the fields, a Pointer to a slot or a Collection over a container. Operations
 * that suit only some types check this with require, which throws InvalidOperationException.
 * Assignment through a Pointer follows the declared kind of pointer, counting references and
 * destroying the former object where that is called for. Objects come as plain addresses, so the
 * caller must pair each with the Type that describes it.
 */
#include "Bedrock/Archive/Reflection/Reflection.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Dictionary/DictionaryLookup.h"
#include "Bedrock/Archive/Dictionary/PersistentClass.h"
#include "Bedrock/Archive/Dictionary/PseudoClasses.h"
#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Interface/PublicFrame.h"

#include <algorithm>

namespace Reflection {
namespace {

constexpr const char* notAPointer = "This type is not a pointer";
constexpr const char* notACollection = "This type is not a collection";

// How each operation names itself in its exception. Reports are matched by these, so they do not follow this
// file.
namespace Operation {
struct Id {
    int line;
    const char* signature;
};
constexpr Id refCount = {22, "class ThreadSafeReferenceCount &__cdecl Reflection::referenceCountOf(const "
                             "class Reflection::Type &,void *)"};
constexpr Id getRuntimeClass = {
    80, "const class ARuntimeClass *__cdecl Reflection::Type::getRuntimeClass(void) const"};
constexpr Id runUnconditionalUpgrades = {
    115, "void __cdecl Reflection::Type::runUnconditionalUpgrades(void *) const"};
constexpr Id begin = {145, "class Reflection::FieldIterator __cdecl Reflection::Type::begin(void) const"};
constexpr Id getReferencedType = {
    173, "class Reflection::Type __cdecl Reflection::Type::getReferencedType(void) const"};
constexpr Id getPointer = {182,
                           "class Reflection::Pointer __cdecl Reflection::Type::getPointer(void *) const"};
constexpr Id asPointer = {189, "const void *__cdecl Reflection::Type::asPointer(const void *) const"};
constexpr Id isOwner = {196, "bool __cdecl Reflection::Type::isOwner(void) const"};
constexpr Id isReference = {204, "bool __cdecl Reflection::Type::isReference(void) const"};
constexpr Id isShared = {211, "bool __cdecl Reflection::Type::isShared(void) const"};
constexpr Id isConstructedOwner = {218, "bool __cdecl Reflection::Type::isConstructedOwner(void) const"};
constexpr Id getContainedType = {
    237, "class Reflection::Type __cdecl Reflection::Type::getContainedType(void) const"};
constexpr Id getCollection = {
    249, "class Reflection::Collection __cdecl Reflection::Type::getCollection(const void *) const"};
constexpr Id nextField = {
    344, "class Reflection::FieldIterator &__cdecl Reflection::FieldIterator::operator ++(void)"};
} // namespace Operation

void require(const Operation::Id& operation, bool condition, const char* message) {
    if (!condition)
        throw InvalidOperationException(FunctionId("Reflection", operation.line, operation.signature),
                                        message);
}

// A type that is not a class gets the offset -1, so a single test covers it together with a class
// that has no count. The count lies inside the object: with an offset of 16, it starts 16 bytes
// after the object's address.
ThreadSafeReferenceCount& referenceCountOf(const Type& type, void* object) {
    const int offset = type.isClass() ? type.getRuntimeClass()->getRefCountOffset() : -1;
    require(Operation::refCount, offset >= 0, "No ref count associated with this type");
    return *reinterpret_cast<ThreadSafeReferenceCount*>(static_cast<std::byte*>(object) + offset);
}

// A polymorphic object is deleted as an AObject, so its class may be derived from the declared
// one. Any other object is destroyed by the declared class, which must therefore be its real
// class.
void destroy(const Type& type, void* object) {
    if (type.isPolymorphic())
        delete static_cast<AObject*>(object);
    else
        type.getRuntimeClass()->destroyObject(object);
}

void upgradeLevel(const ARuntimeClass* level, void* object, const ARuntimeClass* objectClass) {
    if (!level) return;
    // The base goes first, so the upgraders of a derived class find its part already upgraded.
    upgradeLevel(level->getBaseClass(), object, objectClass);
    const ADDTable* const table = level->getDDTable();
    if (!table) return;

    const ADDUpgraders& upgraders = table->getUpgraders();
    if (upgraders.wholeClass) upgraders.wholeClass(object, table->getSchemaNumber());
    // Takes the first upgrader whose upper bound is s_allSchemas. Upgraders with another upper
    // bound are passed over, since no stored version is known here to compare with their range.
    const auto upgrader =
        std::ranges::find(upgraders.upgraders, ADDUpgrader::s_allSchemas, &ADDUpgrader::highestSchema);
    if (upgrader == upgraders.upgraders.end()) return;
    if (upgrader->function) return upgrader->function(object);
    // A functor wants a context with a class and version as in a load. There is no load, so the
    // level is given its present schema number and the object itself serves as the top object.
    PersistentClass present(level, /*storedName=*/nullptr);
    present.setVersion(table->getSchemaNumber());
    if (upgrader->functor)
        upgrader->functor(object, ClassUpgradeContext(object, objectClass, &present, DocUpgradeKey()));
}

} // namespace

Type::Type(const ADDEntry* entry)
    : m_class(entry->GetRefClass()), m_type(entry->getFieldDetails()), m_entry(entry) {}

// A string also has a collection type, but counts as a basic value rather than as a container.
bool Type::isCollection() const {
    return m_type.getCollType() == ACollType::FixedArray || m_type.getCollType() == ACollType::Collection;
}

bool Type::isPolymorphic() const {
    return isClass() && m_class && m_class->isDerivedFrom(AObject::s_GetARunTimeClass());
}

// For null, or a class that does not derive from AObject, the declared class stays. Otherwise the
// address must be that of the AObject part, because it is cast without a check.
Type Type::getActualType(const void* object) const {
    Type actual = *this;
    if (object && isPolymorphic()) actual.m_class = static_cast<const AObject*>(object)->getRuntimeClass_();
    return actual;
}

bool Type::mayIndirectlyOwn(const ARuntimeClass* target) const {
    // Containers are peeled off one by one, so an array of arrays is judged by its innermost
    // element.
    if (isCollection()) return getContainedType().mayIndirectlyOwn(target);
    // A plain pointer owns nothing, so the search ends here. The order of the tests matters, as
    // isReference throws for a type that is not a pointer.
    if (isPointer() && isReference()) return false;
    const ARuntimeClass* const cls = (isPointer() ? getReferencedType() : *this).getRuntimeClass();
    return dictionaryAnalysis().isAccessible({/*ownerOf=*/isPointer(), cls}, target);
}

const ARuntimeClass* Type::getRuntimeClass() const {
    require(Operation::getRuntimeClass, isBasicType() || isClass(),
            "No ARuntimeClass associated with this type");
    // These three kinds have fixed classes of their own, which take precedence over the class from
    // the entry.
    if (m_type.getCollType() == ACollType::String) return AString::s_GetARunTimeClass();
    if (m_type.getDataType() == ADataType::Guid) return GUIDvalue::s_GetARunTimeClass();
    if (m_type.getDataType() == ADataType::ClassRef) return DDImpl::getPseudoClass(ADataType::ClassRef);
    return m_class;
}

FieldIterator Type::begin() const {
    require(Operation::begin, isClass(), "No fields associated with this type");
    // Starting at -1 lets the increment find the first field, so reference counts and classes
    // without fields are skipped here too.
    return ++FieldIterator(m_class, -1);
}

// The increment leaves this same state, a null class and index 0, once the last base class is used
// up.
FieldIterator Type::end() const { return FieldIterator(nullptr, 0); }

void Type::runUnconditionalUpgrades(void* object) const {
    require(Operation::runUnconditionalUpgrades, isClass(), "Not a Class");
    upgradeLevel(m_class, object, m_class);
}

bool Type::isOwner() const {
    require(Operation::isOwner, isPointer(), notAPointer);
    // A constructed owner is an owner too; what sets it apart is that assigning null gives it a
    // new object.
    return m_type.getPointerType() == APointerType::Owner || isConstructedOwner();
}

bool Type::isConstructedOwner() const {
    require(Operation::isConstructedOwner, isPointer(), notAPointer);
    return m_type.getPointerType() == APointerType::ConstructedOwner;
}

bool Type::isReference() const {
    require(Operation::isReference, isPointer(), notAPointer);
    return m_type.getPointerType() == APointerType::Plain;
}

bool Type::isShared() const {
    require(Operation::isShared, isPointer(), notAPointer);
    return m_type.getPointerType() == APointerType::RefCounted;
}

Type Type::getReferencedType() const {
    require(Operation::getReferencedType, isPointer(), notAPointer);
    // Only the pointer type is dropped. Class and entry stay, so the result still leads to the
    // fields of the object.
    Type referenced = *this;
    referenced.m_type.setPointerType(APointerType::None);
    return referenced;
}

Pointer Type::getPointer(void* slot) const {
    require(Operation::getPointer, isPointer(), notAPointer);
    return Pointer(slot, *this);
}

const void* Type::asPointer(const void* slot) const {
    require(Operation::asPointer, isPointer(), notAPointer);
    // The argument is the address of the pointer, not of the object, and must not be null.
    return *static_cast<const void* const*>(slot);
}

Type Type::getContainedType() const {
    require(Operation::getContainedType, isCollection(), notACollection);
    // A nested container has an entry of its own for its element. Otherwise the element differs
    // from this type only in the container, so an Arr of Owner<Door> yields Owner<Door>.
    if (const ADDEntry* const element = m_entry->getSubEntry()) return Type(element);
    Type contained = *this;
    contained.m_type.setCollType(ACollType::None);
    return contained;
}

Collection Type::getCollection(const void* container) const {
    require(Operation::getCollection, isCollection(), notACollection);
    return Collection(container, m_entry);
}

bool Field::nameDuplicatesSomeBaseClassFieldName() const {
    return dictionaryAnalysis().fieldNameDuplicatesSomeBaseClassFieldName(m_entry);
}

bool Field::operator==(const FullADDEntryLookup& lookup) const { return lookup.entry() == m_entry; }

// Valid only before the end, where there is still a class to take the entry from.
Field FieldIterator::operator*() const { return Field(&m_class->getDDTable()->entries()[m_index]); }

// Goes through the fields of the class itself and then those of each base. With two fields, index
// 1 becomes 2, which is past the last, and the search goes on at index 0 of the base. Reference
// counts are left out, as they belong to the memory management and not to the value.
FieldIterator& FieldIterator::operator++() {
    require(Operation::nextField, m_class != nullptr, "Past the end");
    for (++m_index; m_class; m_class = m_class->getBaseClass()) {
        const std::span<const ADDEntry> fields = Archive::ownFieldsOf(m_class);
        for (; m_index < int(fields.size()); ++m_index)
            if (!fields[m_index].getFieldDetails().hasFlag(FieldFlag::ReferenceCount)) return *this;
        m_index = 0;
    }
    return *this;
}

Pointer& Pointer::operator=(void* object) {
    // Without this, an owner given the object it already holds would destroy it and keep its
    // address. Null goes on, because a constructed owner must then get a new object.
    if (object == *m_slot && object) return *this;
    const Type referenced = getReferencedType();
    // Keeps a constructed owner from becoming null. The new object is of the declared class, even
    // if the former one was of a derived class.
    if (!object && isConstructedOwner()) object = referenced.getRuntimeClass()->createObject();
    // The former object goes last, because it may hold the only other reference to the new one.
    if (object && isShared()) referenceCountOf(referenced, object).addReference();
    // The slot holds the new object before the former one is destroyed, so a destructor that looks
    // at the slot does not find a dying object.
    void* const former = std::exchange(*m_slot, object);
    if (former && (isOwner() || (isShared() && referenceCountOf(referenced, former).removeReference())))
        destroy(referenced, former);
    return *this;
}

// Assigns the object, not the slot: both pointers stay bound to their own slots.
Pointer& Pointer::operator=(const Pointer& other) {
    if (m_slot == other.m_slot) return *this;
    // The class of the object itself counts, so a slot declared for a base can be assigned to one
    // for a derived class if its object fits. For a null object, the declared class is compared.
    const ARuntimeClass* const otherClass =
        other.getReferencedType().getActualType(*other.m_slot).getRuntimeClass();
    CHECK_STATE(otherClass->isDerivedFrom(getReferencedType().getRuntimeClass()),
                "The object is of another class");
    // An owning target is refused whatever the source is, and a shared one accepts only another
    // shared one.
    CHECK_STATE(isReference() || (isShared() && other.isShared()), "The object would have two owners");
    // The object is passed as a plain address, so the other assignment does the counting and
    // destroying.
    return *this = *other.m_slot;
}

CollectionIterator::CollectionIterator(const Polymorphic<FieldLocation>& location, std::size_t index,
                                       std::size_t size)
    : m_index(index), m_size(size) {
    // Each iterator has its own copy of the location, so advancing one does not move another. At
    // the end of a collection there is no location to copy.
    if (location.isEngaged()) location->copy(&m_location);
}

CollectionIterator& CollectionIterator::operator=(const CollectionIterator& other) {
    // The reset below would otherwise discard the location that is about to be copied.
    if (this == &other) return *this;
    m_location.reset();
    if (other.m_location.isEngaged()) other.m_location->copy(&m_location);
    m_index = other.m_index;
    m_size = other.m_size;
    return *this;
}

CollectionIterator& CollectionIterator::operator++() {
    // Needs a location, so an iterator from end() or from an empty collection must not be
    // advanced.
    ++*m_location;
    ++m_index;
    return *this;
}

std::size_t Collection::size() const { return manager().size(m_container); }

CollectionIterator Collection::begin() const {
    const SimpleFieldLocation<0> container(m_container);
    container.address(); // raises for a null container
    Polymorphic<FieldLocation> first;
    const std::size_t count = size();
    // An empty collection has no first element to locate. The iterator then has no location, index
    // 0 and size 0, just like the one from end().
    if (count != 0) manager().begin_(container, 0, /*lazy=*/false, &first);
    return CollectionIterator(first, 0, count);
}

CollectionIterator Collection::end() const {
    return CollectionIterator(Polymorphic<FieldLocation>(), size(), size());
}

void Collection::clearAndResize(std::size_t count) const { manager().clearAndResize(m_container, count); }

bool Collection::hasFixedSize() const { return manager().getCollType() == ACollType::FixedArray; }

bool Collection::fixOrdering() const {
    // The hard repair runs only if the order is wrong and the ordinary repair fails. False thus
    // means that it was needed, not that the collection is still out of order.
    if (manager().checkOrdering(m_container) || manager().fixOrdering(m_container)) return true;
    manager().fixOrderingHard(m_container);
    return false;
}

} // namespace Reflection
