/*
 * Walks JSON values side by side with the types they stand for, to hand out the element ids among
 * them, and tests the writer against the reader. `visit` chooses by the kind of the type and
 * passes classes to `visitObject`, which pairs fields with members and calls `visit` again one
 * level deeper. The visitor and the depth travel along as arguments, so the walk keeps no state of
 * its own. `testRoundTrip` goes from an object to JSON, from there to a new object, and then
 * compares the two objects.
 */
#include "Bedrock/Exchange/Objects/JSONTools.h"

#include "Bedrock/Archive/Walks/ObjectDifferences.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Exchange/Json/JSONUtil.h"
#include "Bedrock/Exchange/Objects/JSONForm.h"
#include "Bedrock/Exchange/Objects/JSONReader.h"
#include "Bedrock/Journal/Logs/DumpContexts.h"

namespace JSON {
namespace {

using Visitor = std::function<void(Value&)>;

void visit(Value& json, const Reflection::Type& type, const Visitor& visitor, const FieldFilter& filter,
           std::size_t depth);

void visitObject(Value& json, Reflection::Type type, const Visitor& visitor, const FieldFilter& filter,
                 std::size_t depth) {
    // Tested before `IsObject` below, since an id is by default a plain integer.
    if (type.getRuntimeClass() == ElementId::s_GetARunTimeClass()) {
        // Visitors use GetInt, which returns 0 for 5.0.
        if (const std::optional<int> id = wholeNumberIn(json); id && json.IsDouble()) json = *id;
        return visitor(json);
    }
    if (!json.IsObject()) return;
    if (type.isPolymorphic()) {
        const std::string name = classNameIn(json);
        const ARuntimeClass* const cls = getClassByPersistentName(name.c_str());
        if (!cls) return dbgWarn(AString().format("Unknown class: %s", name.c_str()));
        type = Reflection::Type(cls);
    }
    // Comes after the declared class has given way to the one that "type" names, as a derived
    // class may hold ids where its base has none.
    if (!type.mayIndirectlyOwn(ElementId::s_GetARunTimeClass())) return;
    Repetitions repetitions;
    for (const Reflection::Field field : type) {
        if (!filter(field)) continue;
        if (std::optional<Value> member = memberFor(field, type.getRuntimeClass(), json, repetitions))
            visit(*member, field.getType(), visitor, shouldSerializeField, depth + 1);
    }
}

void visit(Value& json, const Reflection::Type& type, const Visitor& visitor, const FieldFilter& filter,
           std::size_t depth) {
    checkDepth(depth);
    if (type.isClass()) {
        visitObject(json, type, visitor, filter, depth);
    } else if (type.isCollection() && json.IsArray()) {
        for (unsigned i = 0; i < json.Size(); ++i) {
            Value element = json[i];
            visit(element, type.getContainedType(), visitor, shouldSerializeField, depth + 1);
        }
    } else if (type.isPointer() && json.IsObject() && !isReference(json)) {
        // A pointer takes no level of its own, as in the writer, where the object stands in the
        // pointer's place.
        visit(json, type.getReferencedType(), visitor, shouldSerializeField, depth);
    }
}

} // namespace

void visitElementIds(Value& json, const Reflection::Type& type, const Visitor& visitor,
                     const FieldFilter& fieldFilter) {
    visit(json, type, visitor, fieldFilter, 0);
}

void testRoundTrip(const void* object, const ARuntimeClass* cls) {
    ADumpContext& dc = dbgOut(ADumpContext::Debugger | ADumpContext::Standard);
    const Reflection::Type type(cls);
    Value json = toJSONAny(object, type);
    dc.printf("json1 = %s\n", stringify(json));

    // A `void` pointer cannot be deleted by its type, so the class supplies the function that
    // destroys the copy.
    const std::unique_ptr<void, ARuntimeClass::DestroyFn> copy(cls->createObject(), cls->getDestroyFn());
    if (!copy) return dbgWarn(AString().format("Unable to instantiate '%s'", cls->getName()));
    fromJSON(copy.get(), type, json);
    debugObjectDifferences("", "", object, copy.get(), cls, /*warn=*/true, /*ignoredFields=*/nullptr,
                           nullptr);
    dc.printf("json2 = %s\n", stringify(toJSONAny(copy.get(), type)));
}

} // namespace JSON
