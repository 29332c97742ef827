// The data dictionary as text, for developers.
#pragma once

#include "Bedrock/Archive/Fields/FieldType.h"
#include "Bedrock/Core/Text/AString.h"

class ADDEntry;
class ADumpContext;
class ARuntimeClass;

// Writes the class with its fields, under `displayName` if that is given. `withSerialization` adds its
// version, detached fields and upgraders; `withLayout` adds what the dictionary analysis has found.
void dumpRuntimeClass(ADumpContext& dc, const ARuntimeClass* cls, const AString* displayName,
                      bool withSerialization, bool withLayout);
// Writes every serializable class, as a property-set template if `propertySets`.
void dumpDD(ADumpContext& dc, bool propertySets);

// Returns a declaration such as "Arr<Owner<Door>> m_doors" or "double m_ends[2][2]"; with `propertySets`, a
// property of a template instead. `typeNamespace` and `nameOverride` may be null.
AString renderField(const ADDEntry& entry, bool propertySets, const AString* typeNamespace,
                    const AString* nameOverride);
AString renderVariableWithFieldType(const ADDEntry& entry, const AString& name, bool propertySets,
                                    const AString* typeNamespace);

// The forms for property sets, which a higher room supplies.
struct PropertySetRendering {
    // `count` is the number of elements of a fixed array; of a collection, 1 for an Arr and else 0.
    AString (*renderField)(const ADDEntry* entry, const AString& name, const AString& typeText,
                           const AString* typeNamespace, ACollType kind, int count);
    AString (*generateTemplate)(const ARuntimeClass* cls);
    void (*dumpSubset)(ADumpContext& dc, bool propertySets);

    static PropertySetRendering s_hooks;
};
