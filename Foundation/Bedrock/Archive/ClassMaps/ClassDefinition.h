// Class references and definitions as they stand in a file, before they are matched against the running
// classes. See "Classes" in FORMAT.md.
#pragma once

#include "Bedrock/Archive/Fields/FieldType.h"
#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Values/GUIDvalue.h"

#include <memory>
#include <string>
#include <vector>

class AArchiveImpl;
class LoadedClass;
struct ClassDefinition;

struct ClassReference {
    static constexpr std::uint16_t s_newClassBit = 0x8000;
    static constexpr std::size_t s_maxTag = 0x7FFF;

    std::uint16_t tag = 0;                       // with the bit, if it is set
    std::unique_ptr<ClassDefinition> definition; // follows the first reference to a class
    const LoadedClass* record = nullptr;         // if the class is known without a tag
};

// A field, or the element of one whose elements are containers themselves.
struct DefinedField {
    // The name of a field that only defines a class.
    static constexpr char s_referredClass[] = "class";

    std::string name;
    FieldType type;
    std::uint32_t fixedCount = 0;
    std::unique_ptr<DefinedField> element;
    ClassReference embeddedClass; // if the innermost element is an embedded object

    const DefinedField& innermost() const { return element ? element->innermost() : *this; }
};

struct ClassDefinition {
    static constexpr std::uint32_t s_maxNameLength = 63; // in bytes, of a class or a field

    std::string name; // empty at the end mark, which has nothing else
    ClassReference base;
    std::int32_t schemaNumber = 0;
    std::vector<DefinedField> fields;
    std::vector<ClassReference> referredClasses;
    Arr<GUIDvalue> upgrades; // sorted
};

// Reads a definition from the format stream, with all that are nested in it, and appends their names in the
// order of their tags. Throws for what no version of this program has written.
ClassDefinition readClassDefinition(AArchiveImpl& archive, std::vector<std::string>& definedNames);
