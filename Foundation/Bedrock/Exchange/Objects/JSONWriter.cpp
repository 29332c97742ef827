/*
 * Turns objects into JSON in two passes over what reflection tells of their fields. `convert`
 * writes the tree and notes where each object behind a pointer was written and which pointers have
 * yet to refer to one. `resolveReferences` then numbers the objects that are referred to and fills
 * in those pointers; it has to come last, because a pointer may be met before its object. `toJSON`
 * and `toJSONAny` run both passes for a single value. The free functions settle the names, special
 * classes and depth limit that the walk relies on.
 */
#include "Bedrock/Exchange/Objects/JSONWriter.h"

#include "Bedrock/Archive/ClassMaps/SchemaClasses.h"
#include "Bedrock/Archive/Dictionary/DataAccessToken.h"
#include "Bedrock/Archive/Dictionary/DictionaryLookup.h"
#include "Bedrock/Archive/Dictionary/PseudoClasses.h"
#include "Bedrock/Archive/Graph/A3PartyObject.h"
#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Exchange/Json/JSONDocument.h"
#include "Bedrock/Exchange/Json/RapidJson.h"
#include "Bedrock/Exchange/Objects/JSONForm.h"
#include "Bedrock/Interface/PublicFrame.h"

#include <cmath>

namespace JSON {
namespace {

template <class T> const T& valueAt(const void* address) { return *static_cast<const T*>(address); }

RapidValue textValue(const std::string& text, RapidPool& pool) {
    // The length is passed so that a zero character inside the text does not end it, and the pool
    // so that the value keeps a copy after `text` is gone.
    return RapidValue(text.data(), unsigned(text.size()), pool);
}
RapidValue textValue(const AString& text, RapidPool& pool) {
    return textValue(StringUtil::toUtf8(text), pool);
}
RapidValue numberValue(double number) { return RapidValue(std::isnan(number) ? 0.0 : number); }

RapidValue basicValue(const void* address, const ARuntimeClass* cls, RapidPool& pool) {
    if (cls == AString::s_GetARunTimeClass()) return textValue(valueAt<AString>(address), pool);
    if (cls == GUIDvalue::s_GetARunTimeClass())
        return textValue(valueAt<GUIDvalue>(address).asAString(), pool);
    switch (DDImpl::getTypeOfPseudoClass(cls)) {
    case ADataType::Bool:
        return RapidValue(valueAt<bool>(address));
    case ADataType::Char:
        // Written as a signed number, not as a character: the byte 0xFF gives -1.
        return RapidValue(int(valueAt<std::int8_t>(address)));
    case ADataType::Short:
        return RapidValue(int(valueAt<std::int16_t>(address)));
    case ADataType::Int:
    case ADataType::Long:
        return RapidValue(valueAt<std::int32_t>(address));
    case ADataType::Float:
        return numberValue(valueAt<float>(address));
    case ADataType::Double:
        return numberValue(valueAt<double>(address));
    case ADataType::ClassRef:
        if (const auto* const referred = valueAt<const ARuntimeClass*>(address))
            return textValue(getClassPersistentName(referred), pool);
        return RapidValue();
    default:
        throw InternalException(THIS_FUNCTION_ID, "Unhandled basic type");
    }
}

// Runs on the finished tree, after `resolveReferences`: emptying an array earlier would break the
// paths that lead through it. It looks at the outermost object alone, so a FamilyInstance further
// down keeps its form.
void adjustApplicationClasses(Value& json) {
    const std::string type = classNameIn(json);
    if (type == "FamilyInstance") {
        std::optional<Value> symbolId = json.findMember("m_masterSymbolId"),
                             info = json.findMember("m_pInstanceInfo");
        if (symbolId && info && info->IsObject()) (*info)["m_symbolId"] = std::move(*symbolId);
    } else if (type == "BaseRailingSym") {
        for (const char* name : {"m_paramsAndIds", "m_usedBalusterSymIds", "m_balusterInstances"})
            if (std::optional<Value> member = json.findMember(name)) member->SetArray();
    }
}

// The class in the alternate name of a field: that of the object, which tells two fields apart, or that which
// declares the field if there are more of its name.
const ARuntimeClass* classInAlternateName(const ARuntimeClass* cls, const Reflection::Field& field) {
    int namesakes = 0;
    const ARuntimeClass* declaring = cls;
    for (const ARuntimeClass* level = cls; level; level = level->getBaseClass()) {
        for (const ADDEntry& entry : Archive::ownFieldsOf(level)) {
            if (entry.getNameStd() == field.getNameStd()) ++namesakes;
            if (field == Reflection::Field(&entry)) declaring = level;
        }
    }
    // Say A, its derived class B, and C, derived from B, each have an m_x. An object of C then has
    // three, so those of B and C become "B::m_x" and "C::m_x", while that of A, which repeats no
    // base, keeps its plain name. If only A and B have one, the count is two and B's becomes
    // "C::m_x", still distinct from "m_x".
    return namesakes > 2 ? declaring : cls;
}

// A text names a schema by its GUID, under which a reader has to find it. Looking for its own id registers an
// erased one again, whose entities an undo has brought back.
void keepLoadable(const ESSchema& schema) {
    const Archive::SchemaClasses& schemas = Archive::SchemaClasses::s_hooks;
    schemas.findClass(schemas.ownIdOf(schema), DataAccessTokenBase());
}

Value convertWhole(ToJSON writer, const void* address, const Reflection::Type& type) {
    if (!address) return {};
    Document json; // has a pool of its own
    json.SetNull();
    writer.convert(json, address, type);
    // Has to happen while `json` is still in place, since the writer remembers its root by
    // address.
    writer.resolveReferences();
    return json;
}

} // namespace

std::string memberNameOf(const ARuntimeClass* cls, const Reflection::Field& field) {
    AString alternate;
    return getAlternateFieldName(cls, field, &alternate) ? StringUtil::toUtf8(alternate) : field.getNameStd();
}

std::string classNameIn(const Value& object) {
    const std::optional<Value> type = object.findMember(typeMember);
    return type ? type->GetString() : "";
}

bool isReference(const Value& object) {
    const std::optional<Value> number = object.findMember(referenceMember);
    return number && !number->IsNull();
}

// Climbs through the bases, so that "Element" itself and what derives from it both count. Null
// gives false.
bool isElementClass(const ARuntimeClass* cls) {
    while (cls && std::string_view(cls->getClassPersistentName()) != "Element") cls = cls->getBaseClass();
    return cls != nullptr;
}

// Looks at this one class and not at its bases. `cls` must not be null.
bool isDocumentClass(const ARuntimeClass* cls) {
    return std::string_view(cls->getClassPersistentName()) == "ADocument";
}

// The outermost value has depth 0, so a limit of 3 would admit depths 0, 1 and 2.
void checkDepth(std::size_t depth) {
    CHECK_STATE(depth < Document::s_maxDepth, "The objects are nested too deeply for JSON.");
}

void defaultElementIdWriter(Value& out, ElementId id) { out = id.asInteger(); }

bool shouldSerializeField(const Reflection::Field& field) {
    // Looked up once, at the first call. Comparing with it, and not by name alone, keeps an
    // unsaved m_pGNode of another class out.
    static const FullADDEntryLookup geometryNode("GeomTabEntry", "m_pGNode");
    return !field.isNonsaved() || (field.getNameStd() == "m_pGNode" && field == geometryNode);
}

Value toJSON(const AObject* object, ElementIdWriter elementIdWriter, FieldFilter fieldFilter) {
    Value json = convertWhole(ToJSON(std::move(elementIdWriter), std::move(fieldFilter)), object,
                              Reflection::Type(AObject::s_GetARunTimeClass()));
    adjustApplicationClasses(json);
    return json;
}

Value toJSONAny(const void* address, const Reflection::Type& type) {
    return convertWhole(ToJSON(defaultElementIdWriter, shouldSerializeField), address, type);
}

AString getClassPersistentName(const ARuntimeClass* cls) {
    const ESSchema* const schema = cls->getESSchema();
    return schema ? Archive::SchemaClasses::s_hooks.guidOf(*schema).asAString() : cls->getPersistentName();
}

bool getAlternateFieldName(const ARuntimeClass* cls, const Reflection::Field& field, AString* name) {
    // Left plain, such a field could give the object a second "type", which `classNameIn` might
    // take for the class.
    const bool isNamedLikeType = cls->getESSchema() && field.getNameStd() == typeMember;
    if (!isNamedLikeType && !field.nameDuplicatesSomeBaseClassFieldName()) return false;
    if (name) name->format("%s::%s", classInAlternateName(cls, field)->getPersistentName(), field.getName());
    return true;
}

// The path holds one index for each level, and an empty one gives the root. In an object with the
// members "type", "m_height", "m_material" and "m_finish", {3} leads to the value of "m_finish"
// and {2, 0} to the first member of the material. The indices stay right because new members and
// elements go to the end.
RapidValue& ToJSON::Place::value() const {
    RapidValue* value = root;
    for (const unsigned index : path)
        value = value->IsArray() ? &(*value)[index] : &value->MemberBegin()[index].value;
    return *value;
}

void ToJSON::convert(Value& out, const void* address, const Reflection::Type& type) {
    // Only the place starts anew. The objects already written stay known, so that a later output
    // can refer to one in an earlier output.
    m_current = {&out.rjValue(), &out.rjPool(), {}};
    write(out.rjValue(), address, type);
}

void ToJSON::write(RapidValue& out, const void* address, const Reflection::Type& type) {
    if (type.isBasicType()) {
        out = basicValue(address, type.getRuntimeClass(), pool());
    } else if (type.isClass()) {
        writeObject(out, address, type);
    } else if (type.isCollection()) {
        const Reflection::Type contained = type.getContainedType();
        const Reflection::Collection collection = type.getCollection(address);
        out.SetArray().Reserve(unsigned(collection.size()), pool());
        for (const void* element : collection) {
            const unsigned index = out.Size();
            // The element is added as null and then filled in place, so that its index already
            // leads to it when a pointer inside is noted.
            writeChild(out.PushBack(RapidValue(), pool())[index], index, element, contained);
        }
    } else if (type.isPointer()) {
        writePointer(out, address, type);
    }
}

void ToJSON::writeChild(RapidValue& child, unsigned index, const void* address,
                        const Reflection::Type& type) {
    // The path must name the child before `write` runs, since `writePointer` copies it. Its length
    // also serves as the depth.
    m_current.path.push_back(index);
    checkDepth(m_current.path.size());
    write(child, address, type);
    m_current.path.pop_back();
}

void ToJSON::writeObject(RapidValue& out, const void* object, const Reflection::Type& type) {
    if (m_elementIdWriter && type.getRuntimeClass() == ElementId::s_GetARunTimeClass()) {
        Value id;
        m_elementIdWriter(id, valueAt<ElementId>(object));
        // `id` ends with this block, so its content is copied into the pool of the output.
        out = copyInto(pool(), id.rjValue());
        return;
    }
    const Reflection::Type actual = type.getActualType(object);
    if (actual.getRuntimeClass()->isDerivedFrom(A3PartyObject::s_GetARunTimeClass())) {
        out.SetNull();
        return dbgWarn(AString().format(
            "JSON cannot hold the data of outside components: an object of class %s is written as null.",
            actual.getRuntimeClass()->getName()));
    }
    if (const ESSchema* const schema = actual.getRuntimeClass()->getESSchema()) keepLoadable(*schema);
    out.SetObject();
    if (type.isPolymorphic())
        addMember(out, RapidValue(typeMember),
                  textValue(getClassPersistentName(actual.getRuntimeClass()), pool()), pool());
    for (const Reflection::Field field : actual) {
        if (!m_fieldFilter(field)) continue;
        const unsigned index = out.MemberCount();
        addMember(out, textValue(memberNameOf(actual.getRuntimeClass(), field), pool()), RapidValue(),
                  pool());
        // Fetched anew from `out`, because adding the member may have moved the others.
        writeChild(out.MemberBegin()[index].value, index, field.getSubObjectAddress(object), field.getType());
    }
}

void ToJSON::writePointer(RapidValue& out, const void* slot, const Reflection::Type& type) {
    // A pointer that is noted as a reference also stays null until `resolveReferences` finds its
    // object.
    out.SetNull();
    const void* const object = type.asPointer(slot);
    const Reflection::Type referenced = type.getReferencedType();
    const ARuntimeClass* const declared = referenced.getRuntimeClass();
    if (!object || isElementClass(declared) || isDocumentClass(declared)) return;

    const bool isWritten = m_writtenObjects.contains(object);
    // Copies of an entity share a block, though each counts as its owner, and no owner can be read from a
    // reference.
    if (isWritten && type.isOwner()) return write(out, object, referenced);
    // A pointer that neither owns nor shares waits even if its object is not written yet, since a
    // later pointer may be the one that writes it.
    if (isWritten || type.isReference()) {
        m_references.emplace(object, ObjectPlace{m_current, declared});
        return;
    }
    // Noted before it is written, so that a ring of shared pointers ends in a reference.
    ObjectPlace& written =
        m_writtenObjects[object] = {m_current, referenced.getActualType(object).getRuntimeClass()};
    write(out, object, referenced);
    // Counted on completion: an object inside another gets 1 and the outer one 2. `written` is
    // still valid here, as a map does not move its entries when the nested objects add theirs.
    written.number = ++m_numCompleted;
}

void ToJSON::resolveReferences() {
    for (const auto& [address, reference] : m_references) {
        const auto found = m_writtenObjects.find(address);
        // An object and its first member have the same address.
        if (found == m_writtenObjects.end() || !found->second.cls->isDerivedFrom(reference.cls)) continue;
        RapidValue& object = found->second.place.value();
        if (!object.IsObject()) continue; // an element id
        // Several references may lead to the object, but it receives its number once. Objects
        // without references receive none, so the numbers in a text may have gaps.
        if (!object.HasMember(numberMember))
            addMember(object, RapidValue(numberMember), RapidValue(found->second.number),
                      *found->second.place.pool);
        // The place is looked up only now, since adding the number may have moved values. Each
        // side uses the pool of its own output, as the two may differ after several calls of
        // `convert`.
        addMember(reference.place.value().SetObject(), RapidValue(referenceMember),
                  RapidValue(found->second.number), *reference.place.pool);
    }
}

} // namespace JSON
