/*
 * Builds the dictionary entries for the kinds of fields, each combining a type with the container
 * manager, serializer and class that handle it. Container entries are derived from the entry of
 * their element, either by merging the two or by nesting one in the other.
 */
#include "Bedrock/Archive/Dictionary/FieldTraits.h"

#include "Bedrock/Archive/Dictionary/PseudoClasses.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"

// Raw blocks rely on these layouts.
static_assert(sizeof(ThreadSafeReferenceCount) == sizeof(int));
static_assert(sizeof(Owner<int>) == sizeof(void*) && sizeof(AString) == sizeof(void*));

namespace DDImpl {

ADDEntry makePlainEntry(const AString& name, int offset, ADataType type) {
    return {name,
            offset,
            type,
            SimpleFieldContainerManager::Instance(),
            serializerOfDataType(type),
            getPseudoClass(type)};
}

// A string is described as a collection of characters, which is how `makeContainerEntry`
// recognises it.
ADDEntry makeStringEntry(const AString& name, int offset) {
    return {name,
            offset,
            FieldType(ADataType::TChar, APointerType::None, ACollType::String),
            AStringCollectionManager::Instance(),
            TCHARSerializer::Instance(),
            getPseudoClass(ADataType::TChar)};
}

// Typed as an int, which the size check above permits, but flagged and given a serializer of its
// own.
ADDEntry makeReferenceCountEntry(const AString& name, int offset) {
    FieldType type(ADataType::Int);
    type.setFlag(FieldFlag::ReferenceCount);
    return {name,
            offset,
            type,
            SimpleFieldContainerManager::Instance(),
            ReferenceCountSerializer::Instance(),
            getPseudoClass(ADataType::Int)};
}

// Has no field serializer; the class takes that role, so a null one is refused here.
ADDEntry makeClassEntry(const AString& name, int offset, APointerType pointer, const ARuntimeClass* cls) {
    if (!cls)
        Archive::throwException(Archive::InvalidDD,
                                "a new pair class is needed after the dictionary has been analysed", nullptr);
    return {name,    offset, FieldType(ADataType::Class, pointer), SimpleFieldContainerManager::Instance(),
            nullptr, cls};
}

ADDEntry makeContainerEntry(const AString& name, int offset, const ContainerManager* manager,
                            ADDEntry element) {
    // Strings are replaced before the collection test below, so an array of strings becomes a
    // collection of `AString` class objects. The offset is 0 because an element has no fixed place
    // in the owner.
    if (element.getFieldDetails().getCollType() == ACollType::String)
        element = makeClassEntry(name, 0, APointerType::None, AString::s_GetARunTimeClass());
    const ACollType collection = manager->getCollType();
    // An array of int arrays takes this path: the outer entry is a `Typedef` that holds the inner
    // entry. An array of ints is merged instead, into one entry with type `Int`, the array's
    // manager and the int's serializer.
    if (element.IsCollType())
        return {name, offset, FieldType(ADataType::Typedef, APointerType::None, collection), manager,
                std::make_shared<const ADDEntry>(std::move(element))};
    return {name,
            offset,
            FieldType(element.getDataType(), element.getPointerType(), collection),
            manager,
            element.getFieldSerializer(),
            element.getRefClassRaw()};
}

} // namespace DDImpl
