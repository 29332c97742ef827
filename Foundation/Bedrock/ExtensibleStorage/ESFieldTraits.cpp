/*
 * Keeps two tables: from a container type and a field type to the traits object, and from a map's
 * key and value classes to its pair class. A traits object enters itself in the first when it is
 * constructed. The traits of a map are found in two steps: `findMapFieldType` gives the pair
 * class, and `find` takes that as the field type. Nothing here locks, so registration must be over
 * before other threads search.
 */
#include "Bedrock/ExtensibleStorage/ESFieldTraits.h"

#include "Bedrock/Archive/Dictionary/PseudoClasses.h"
#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Core/Text/AString.h"

#include <map>

namespace {

class FieldTraitsRegistry final : public Published<FieldTraitsRegistry> {
public:
    std::map<std::pair<ESContainerType::Enum, const ARuntimeClass*>, const ESFieldTraitsBase*>
        traitsByContainer;
    std::map<std::pair<const ARuntimeClass*, const ARuntimeClass*>, const ARuntimeClass*> mapFieldTypes;
};

FieldTraitsRegistry& getRegistry() { return FieldTraitsRegistry::singleton(); }

template <class Table>
typename Table::mapped_type valueOrNull(const Table& table, typename Table::key_type key) {
    // `operator[]` would insert a null entry for an unknown key, and so write to a table that
    // other threads may be reading.
    const auto found = table.find(key);
    return found == table.end() ? nullptr : found->second;
}

const ARuntimeClass* stringAsPseudoClass(const ARuntimeClass* cls) {
    return cls == AString::s_GetARunTimeClass() ? DDImpl::getPseudoClass(ADataType::TChar) : cls;
}

} // namespace

ESFieldTraitsBase::ESFieldTraitsBase(ESContainerType::Enum containerType, const ARuntimeClass* fieldType,
                                     DefaultConstructFn defaultConstruct, CopyConstructFn copyConstruct,
                                     DestroyFn destroy, bool needsUnits)
    : defaultConstruct(defaultConstruct), copyConstruct(copyConstruct), destroy(destroy),
      fieldType(fieldType), needsUnits(needsUnits) {
    // The derived part does not exist yet, so no virtual method may be called through the table
    // until construction has ended.
    getRegistry().traitsByContainer[{containerType, fieldType}] = this;
}

const ESFieldTraitsBase* ESFieldTraitsBase::find(ESContainerType::Enum containerType,
                                                 const ARuntimeClass* fieldType) {
    // A simple string field is registered under the pseudo class, an array of strings under the
    // class of `AString`. Translating for arrays as well would make the latter impossible to find.
    if (containerType != ESContainerType::Array) fieldType = stringAsPseudoClass(fieldType);
    return valueOrNull(getRegistry().traitsByContainer, {containerType, fieldType});
}

const ARuntimeClass* ESFieldTraitsBase::findMapFieldType(const ARuntimeClass* keyClass,
                                                         const ARuntimeClass* valueClass) {
    return valueOrNull(getRegistry().mapFieldTypes,
                       {stringAsPseudoClass(keyClass), stringAsPseudoClass(valueClass)});
}

void ESFieldTraitsBase::registerMapTraits(const ARuntimeClass* keyClass, const ARuntimeClass* valueClass,
                                          const ARuntimeClass* pairClass) {
    // The classes are stored untranslated, whereas `findMapFieldType` translates before it
    // searches. An entry made with the class of `AString` would never be found.
    getRegistry().mapFieldTypes[{keyClass, valueClass}] = pairClass;
}
