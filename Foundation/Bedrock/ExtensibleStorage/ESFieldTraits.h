// What depends on the type of a field: how its value is made, copied and destroyed inside an entity's block,
// which dictionary entry describes it, and the walks over the element ids and sub-entities that it holds.
// There is one traits object for each supported type (ESFieldTypes.cpp), and a registry in which it is found.
//
// All traits register while the library loads. Afterwards the registry is only read, on any thread.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Containers/Closure.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Values/ElementId.h"
#include "Bedrock/Interface/ExtensibleStorageEnums.h"

class ADDEntry;
class ARuntimeClass;
class AString;
class ESSchema;

// `storage` is always the address of the field inside a block.
class ESFieldTraitsBase {
public:
    using DefaultConstructFn = void (*)(void* storage);
    using CopyConstructFn = void (*)(const void* source, void* target);
    using DestroyFn = void (*)(void* storage);

    // Registers the object, in place of an earlier one for the same two types. It must outlive every schema.
    ESFieldTraitsBase(ESContainerType::Enum containerType, const ARuntimeClass* fieldType,
                      DefaultConstructFn defaultConstruct, CopyConstructFn copyConstruct, DestroyFn destroy,
                      bool needsUnits);
    ESFieldTraitsBase(const ESFieldTraitsBase&) = delete;
    ESFieldTraitsBase& operator=(const ESFieldTraitsBase&) = delete;
    virtual ~ESFieldTraitsBase() = default;

    // Returns null for an unsupported class, and for a number that is no container type. A simple string
    // field is found by the class of `AString` and by the string pseudo class, an array of strings only by
    // the former.
    static const ESFieldTraitsBase* find(ESContainerType::Enum containerType, const ARuntimeClass* fieldType);
    // Returns the pair class, which is the field type of such a map; null if the map is not supported. A
    // string may be named by either of its classes.
    static const ARuntimeClass* findMapFieldType(const ARuntimeClass* keyClass,
                                                 const ARuntimeClass* valueClass);
    // A string must be named by its pseudo class.
    static void registerMapTraits(const ARuntimeClass* keyClass, const ARuntimeClass* valueClass,
                                  const ARuntimeClass* pairClass);

    // The entry has offset 0, and is blobbable if there is nothing to destroy.
    virtual ADDEntry makeADDEntry(const AString& name) const = 0;
    // These call the `ESEntity` operation of the same name on every sub-entity.
    virtual void eraseSubEntities(void* storage, ESSchema* subSchema, Arr<ESSchema*>& superSchemas) const = 0;
    // Also adds every element id, key or value, valid or not.
    virtual void addDeletionParents(const void* storage, vmk::Set<ElementId>* parents) const = 0;
    // Also makes deleted ids invalid, and erases the entries of a map whose key is deleted.
    virtual void updateForDeletion(void* storage, const vmk::Closure1<ElementId, bool>& isDeleted) const = 0;
    virtual void removeSharingOfCOWPtrs(void* storage) const = 0;
    // That of the deepest sub-entity; 0 if there is none.
    virtual int getNestingDepth(const void* storage) const = 0;

    // Takes zero-filled storage. Null if the default value is all zero bytes.
    const DefaultConstructFn defaultConstruct;
    // Takes a zero-filled target. Throws as `esCheckAndTranslateValue` does, and then leaves nothing to
    // destroy.
    const CopyConstructFn copyConstruct;
    // Null if nothing needs doing.
    const DestroyFn destroy;
    // The pseudo class or class of the values; for a map, its pair class.
    const ARuntimeClass* const fieldType;
    const bool needsUnits;
};
