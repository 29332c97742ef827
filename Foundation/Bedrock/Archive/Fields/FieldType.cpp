/*
 * Describes a field type in words by joining a collection prefix, a pointer prefix and the data
 * type's name, so the word 0x5107 gives "collection of owner of double".
 */
#include "Bedrock/Archive/Fields/FieldType.h"

#include "Bedrock/Core/Text/AString.h"

namespace {

const char* prefixOf(ACollType collection) {
    switch (collection) {
    case ACollType::None:
        return "";
    case ACollType::FixedArray:
        return "array of ";
    case ACollType::Collection:
        return "collection of ";
    case ACollType::String:
        return "string of ";
    // Reached by `Any` and by unnamed values from a file, such as -1.
    default:
        return "unknown collection of ";
    }
}

const char* prefixOf(APointerType pointer) {
    switch (pointer) {
    case APointerType::None:
        return "";
    case APointerType::Owner:
    case APointerType::ConstructedOwner:
        return "owner of ";
    case APointerType::Plain:
        return "pointer to ";
    case APointerType::RefCounted:
        return "ref-counted pointer to ";
    default:
        return "unknown pointer to ";
    }
}

} // namespace

AString FieldType::getDescription() const {
    // Starting from an AString makes each + a concatenation; two plain literals could not be
    // added.
    return AString(prefixOf(getCollType())) + prefixOf(getPointerType()) + nameOfDataType(getDataType());
}
