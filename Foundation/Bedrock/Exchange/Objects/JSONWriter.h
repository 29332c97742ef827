// Any persistent object as JSON.
//
//     {"type": "Wall", "m_height": 2.5, "m_material": {"type": "Material", "&": 1}, "m_finish": {"*": 1}}
//
// An object has a member for each field, and before them "type" if its declared class is an AObject; a field
// of that name is then the second one. A collection is an array. An object is written in place at the first
// pointer that owns or shares it; other pointers refer to its number. Pointers to elements, to the document
// and to objects that are not written at a pointer, such as the outermost one and embedded ones, become null,
// and so do, with a warning, objects of outside components (A3PartyObject.h). NaN becomes 0. An infinite
// number is written as null, and so comes back as the constructor's value.
//
// Writing throws InternalException for a field that is a single TCHAR, and InvalidOperationException for
// nesting beyond `Document::s_maxDepth`.
#pragma once

#include "Bedrock/Archive/Reflection/Reflection.h"
#include "Bedrock/Core/Values/ElementId.h"
#include "Bedrock/Exchange/Json/JSONValue.h"

#include <functional>
#include <map>
#include <vector>

class AObject;

namespace JSON {

// If it is empty, an id is written as any other object.
using ElementIdWriter = std::function<void(Value& out, ElementId id)>;
// Accepts the fields that take part. It must not be empty.
using FieldFilter = std::function<bool(const Reflection::Field& field)>;

// Writes the id as an integer.
void defaultElementIdWriter(Value& out, ElementId id);
// Accepts the fields that archives save, and GeomTabEntry::m_pGNode.
bool shouldSerializeField(const Reflection::Field& field);

// Both return null for a null object. The first also rearranges a FamilyInstance, and drops what a
// BaseRailingSym can compute again.
Value toJSON(const AObject* object, ElementIdWriter elementIdWriter = defaultElementIdWriter,
             FieldFilter fieldFilter = shouldSerializeField);
Value toJSONAny(const void* address, const Reflection::Type& type);

// The persistent name or, for the class of a schema, the schema's GUID.
AString getClassPersistentName(const ARuntimeClass* cls);
// Tells whether the field is written as "Class::field", because a base class has one of the same name or
// because a schema calls it "type". `name`, if given, then receives that text. The class is `cls`, that of
// the object; with more than two fields of one name, it is the class that declares the field.
bool getAlternateFieldName(const ARuntimeClass* cls, const Reflection::Field& field, AString* name);

// Writes several values that may point to each other's objects: call `convert` for each, then
// `resolveReferences` once. The outputs must stay where they are until then.
class ToJSON {
public:
    ToJSON() = default; // before `convert`, assign one that has a filter
    ToJSON(ElementIdWriter elementIdWriter, FieldFilter fieldFilter)
        : m_elementIdWriter(std::move(elementIdWriter)), m_fieldFilter(std::move(fieldFilter)) {}

    void convert(Value& out, const void* address, const Reflection::Type& type);
    void resolveReferences();

private:
    // Values move when their container grows, so they are remembered by the indices that lead to them.
    struct Place {
        RapidValue& value() const;

        RapidValue* root = nullptr;
        RapidPool* pool = nullptr;
        std::vector<unsigned> path;
    };
    struct ObjectPlace {
        Place place;
        const ARuntimeClass* cls; // of the object; for a reference, what the pointer declares
        int number = 0;
    };

    RapidPool& pool() const { return *m_current.pool; }
    void write(RapidValue& out, const void* address, const Reflection::Type& type);
    void writeChild(RapidValue& child, unsigned index, const void* address, const Reflection::Type& type);
    void writeObject(RapidValue& out, const void* object, const Reflection::Type& type);
    void writePointer(RapidValue& out, const void* slot, const Reflection::Type& type);

    ElementIdWriter m_elementIdWriter;
    FieldFilter m_fieldFilter;
    std::map<const void*, ObjectPlace> m_writtenObjects;
    std::multimap<const void*, ObjectPlace> m_references;
    int m_numCompleted = 0;
    Place m_current;
};

} // namespace JSON
