/*
 * Writes the data dictionary as text, either as class listings or, through the functions in
 * s_hooks, as property sets. dumpDD goes through the serializable classes, and dumpRuntimeClass
 * writes one of them: heading, flags, fields, then upgrades. Declarations come from
 * renderVariableWithFieldType, for which renderFieldType and renderElementType call each other
 * until the innermost element is reached. A Shape passed down that recursion selects the
 * property-set form, in which array bounds and Owner are left out of the text. The hooks start as
 * null and must be filled before property sets or the subset are asked for.
 */
#include "Bedrock/Archive/Reflection/DumpRuntimeClass.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Fields/ContainerManager.h"
#include "Bedrock/Core/Values/Limits.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"

// Constant initialization puts the nulls in place before any dynamic initializer runs, so hooks
// filled in during start-up are not overwritten.
constinit PropertySetRendering PropertySetRendering::s_hooks = {};

namespace {

constexpr int indentation = 3;

// C++ writes array bounds after the name, so a type has two parts: for "double m_ends[2][2]" they
// are "double" and "[2][2]".
struct TypeText {
    AString beforeName;
    AString behindName;
};

// What a property set needs to know of the containers of a field.
struct Shape {
    ACollType kind = ACollType::None;
    // Zero also tells an enclosing fixed array that there is no inner count to multiply by.
    int count = 0;
};

AString wrapped(const AString& wrapper, const AString& text) {
    return AString().format("%s<%s>", wrapper, text);
}

// Declared ahead because an element can itself be a container, which leads back here.
TypeText renderFieldType(const ADDEntry& entry, Shape* shape);

TypeText renderElementType(const ADDEntry& entry, Shape* shape) {
    if (entry.IsRecursive()) return renderFieldType(*entry.getSubEntry(), shape);
    const AString name = entry.GetRefClass()->getName();
    switch (entry.getPointerType()) {
    case APointerType::None:
        return {name, {}};
    case APointerType::Owner:
    case APointerType::ConstructedOwner:
        // A property set gets the bare class name for an owned object, while a listing says
        // "Owner<Door>". The other pointer types read the same in both forms.
        return {shape ? name : wrapped("Owner", name), {}};
    case APointerType::Plain:
        return {AString().format("%s*", name), {}};
    case APointerType::RefCounted:
        return {wrapped("RefPtr", name), {}};
    }
    // Reached only by a value that has no case above. The text makes it visible in the dump
    // without stopping it.
    return {wrapped("UnknownPointer", name), {}};
}

TypeText renderFieldType(const ADDEntry& entry, Shape* shape) {
    const ContainerManager* const manager = entry.getContainerManager();
    const ACollType kind = manager ? manager->getCollType() : ACollType::None;
    if (kind == ACollType::String) return {"AString", {}};
    // The element is rendered first, so the shape already describes the inner containers when this
    // level updates it.
    const TypeText element = renderElementType(entry, shape);
    if (kind == ACollType::None) return element;

    if (kind == ACollType::FixedArray) {
        // A fixed array has its size from its type, so its manager is asked without a container.
        const int count = limit_cast<int>(manager->size(nullptr), "DumpRuntimeClass", __LINE__);
        // The outer bound goes in front of the inner ones: for "[2][3]" the element yields "[3]",
        // and this level makes "[2][3]" of it. With a shape, the same field gets the count 3 and
        // then 2 * 3 = 6.
        if (!shape) return {element.beforeName, AString().format("[%d]%s", count, element.behindName)};
        *shape = {kind, shape->count != 0 ? shape->count * count : count};
        return {element.beforeName, {}};
    }
    if (kind != ACollType::Collection)
        return {wrapped("UnknownContainer", element.beforeName), element.behindName};
    const AString name = manager->getName();
    // Replaces whatever an inner container has put into the shape, so the outermost container
    // decides the kind.
    if (shape) *shape = {kind, name == "Arr" ? 1 : 0};
    return {wrapped(name.isEmpty() ? AString("DDCT_EXARRAY") : name, element.beforeName), element.behindName};
}

AString declarationOf(const ADDEntry& entry) {
    return renderField(entry, /*propertySets=*/false, nullptr, nullptr);
}

void dumpFlags(ADumpContext& dc, const ARuntimeClass& cls) {
    static constexpr std::pair<const char*, ClassFlag> flags[] = {
        {"isDerivedFromAObject", ClassFlag::KindOfAObject},
        {"isDerivedFromA3PartyObject", ClassFlag::KindOfA3PartyObject},
        {"classContainsPointers", ClassFlag::HoldsPointers},
        {"referenceable", ClassFlag::Referenceable},
        {"isByteCountedClass", ClassFlag::ByteCounted},
        {"forgettable", ClassFlag::Forgettable},
        {"strictlyForgettable", ClassFlag::PointerFree}};
    for (const auto& [name, flag] : flags) dc.printf("# %s = %d\n", name, int(cls.hasFlag(flag)));
}

// Both ends of a blob's range belong to it: one from 2 to 4 holds the entries 2, 3 and 4. Returns
// null for an entry outside every blob.
const ADDTable::NewBlob* findBlobOf(const ADDTable& table, int entryIndex) {
    for (int i = 0; i < table.getNumBlobs(); ++i)
        if (const ADDTable::NewBlob& blob = table.getBlob(i);
            blob.firstEntry <= entryIndex && entryIndex <= blob.lastEntry)
            return &blob;
    return nullptr;
}

void dumpFields(ADumpContext& dc, const ADDTable& table, bool withSerialization, bool withLayout) {
    for (int i = 0; i < table.numEntries(); ++i) {
        const ADDEntry& entry = table.entries()[i];
        const ADDTable::NewBlob* const blob = withLayout ? findBlobOf(table, i) : nullptr;
        // A blob with a single field gets both its begin and its end line around that field.
        if (blob && blob->firstEntry == i) dc.printf("\n# Begin blob (size = %d bytes)\n", int(blob->size));
        dc.printf("var %s\n", declarationOf(entry));
        {
            // Ends with this inner block, so that the end line of the blob is not indented with
            // the field's attributes.
            const auto indented = dc.addIndent(indentation);
            if (withSerialization && !entry.IsStorable()) dc.printf("nonsaved\n");
            if (withSerialization && entry.getFieldDetails().hasFlag(FieldFlag::Noncopied))
                dc.printf("noncopied\n");
            // The alignment is taken from the table of the field's class; without a table, an X is
            // written in its place.
            if (blob && entry.GetRefClass()->getDDTable())
                dc.printf("# align = %d\n", int(entry.GetRefClass()->getDDTable()->getAlignment()));
            else if (blob)
                dc.printf("# align = X\n");
        }
        if (blob && blob->lastEntry == i) dc.printf("# End blob\n\n");
    }
}

void dumpUpgrades(ADumpContext& dc, const ADDTable& table) {
    const std::span<const ADDEntry> detached =
        table.getDetached() ? table.getDetached()->getTable()->fields() : std::span<const ADDEntry>();
    const std::vector<ADDUpgrader>& upgraders = table.getUpgraders().upgraders;
    if (!detached.empty() || !upgraders.empty()) dc.printf("\n");
    for (const ADDEntry& entry : detached) dc.printf("detached %s\n", declarationOf(entry));
    for (const ADDUpgrader& upgrader : upgraders) {
        // A lower bound of 0 is left out: 0 to 7 gives "upgrade 7", and 3 to 7 gives "upgrade 3
        // 7".
        if (upgrader.lowestSchema == 0)
            dc.printf("upgrade %d\n", int(upgrader.highestSchema));
        else
            dc.printf("upgrade %d %d\n", int(upgrader.lowestSchema), int(upgrader.highestSchema));
    }
}

} // namespace

void dumpRuntimeClass(ADumpContext& dc, const ARuntimeClass* cls, const AString* displayName,
                      bool withSerialization, bool withLayout) {
    dc.printf("class %s\n", displayName ? *displayName : cls->getName());
    // Stays in force to the end of the function, so everything below the heading is indented.
    const auto indented = dc.addIndent(indentation);
    if (cls->getBaseClass()) dc.printf("super %s\n", cls->getBaseClass()->getName());
    const ADDTable* const table = cls->getDDTable();
    if (table && withSerialization) {
        dc.printf("serializable\n");
        dc.printf("version %d\n", table->getSchemaNumber());
        if (cls->hasFlag(ClassFlag::Renamed)) dc.printf("serialized_name %s\n", cls->getPersistentName());
    }
    if (withLayout) dumpFlags(dc, *cls);
    // A class without a table has no fields or upgraders to list, so its text ends with the
    // heading and flags.
    if (!table) return;
    if (withSerialization || withLayout) dc.printf("\n");
    dumpFields(dc, *table, withSerialization, withLayout);
    if (withSerialization) dumpUpgrades(dc, *table);
}

void dumpDD(ADumpContext& dc, bool propertySets) {
    // This debug mode replaces the whole dump, for listings as well as for property sets.
    if (DebugModes::DD2Vorlo_subset.isSet())
        return PropertySetRendering::s_hooks.dumpSubset(dc, propertySets);
    for (const ARuntimeClass* cls : dictionaryAnalysis().getSerializableClasses()) {
        if (propertySets)
            dc.printf("%s\n", PropertySetRendering::s_hooks.generateTemplate(cls));
        else
            dumpRuntimeClass(dc, cls, nullptr, /*withSerialization=*/true, /*withLayout=*/true);
    }
}

AString renderField(const ADDEntry& entry, bool propertySets, const AString* typeNamespace,
                    const AString* nameOverride) {
    return renderVariableWithFieldType(entry, nameOverride ? *nameOverride : entry.getName(), propertySets,
                                       typeNamespace);
}

AString renderVariableWithFieldType(const ADDEntry& entry, const AString& name, bool propertySets,
                                    const AString* typeNamespace) {
    // Filled in only for property sets. The text before the name then goes to the hook with the
    // kind and count, and the text behind it is not used.
    Shape shape;
    const TypeText type = renderFieldType(entry, propertySets ? &shape : nullptr);
    if (!propertySets) return AString().format("%s %s%s", type.beforeName, name, type.behindName);
    return PropertySetRendering::s_hooks.renderField(&entry, name, type.beforeName, typeNamespace, shape.kind,
                                                     shape.count);
}
