/*
 * Builds load plans from the running dictionary instead of from definitions in the file. A request
 * first describes the class, and through it the bases and embedded classes it leads to, and then
 * plans all new descriptions together, since a plan may refer to another class's layout. The
 * layouts live in a map whose nodes do not move, so pointers between them stay valid while more
 * are added.
 */
#include "Bedrock/Archive/ClassMaps/SchemaLayouts.h"

#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/ClassMaps/SchemaClasses.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Graph/AArchiveImpl.h"
#include "Bedrock/Core/Life/AObject.h"

constinit Archive::SchemaClasses Archive::SchemaClasses::s_hooks;

bool Archive::SchemaClasses::areClassesAlike(const ARuntimeClass* cls, const ARuntimeClass* other) const {
    return cls->getESSchema() && other->getESSchema() && areAlike(*cls->getESSchema(), *other->getESSchema());
}

const LoadedClass& SchemaLayouts::layoutOf(const ARuntimeClass& schemaClass) {
    const LoadedClass& layout = describe(schemaClass);
    if (!m_unplanned.empty()) planLoads(std::exchange(m_unplanned, {}), m_archive);
    return layout;
}

const LoadedClass& SchemaLayouts::describe(const ARuntimeClass& cls) {
    // A class that the file defines keeps the file's own plan, since its stored fields may differ
    // from the running table.
    if (!cls.getESSchema())
        if (const LoadedClass* const stored = m_archive.getClassMaps()->findLoadedClass(&cls)) return *stored;
    // The layout is entered before its fields are described, so a class met again on the way
    // yields the same one, perhaps still unfinished, and the recursion ends.
    const auto [place, isNew] = m_layouts.try_emplace(&cls, &cls, nullptr);
    LoadedClass& layout = place->second;
    if (!isNew) return layout;
    m_unplanned.push_back(&layout);

    const ADDTable* const table = cls.getDDTable();
    if (!table) m_archive.fail(Archive::InvalidDD, "class " + cls.getName() + " is not persistent");
    layout.setVersion(table->getSchemaNumber());
    if (table->getUpgraders().wholeClass) layout.setRequiresUpgrade();
    const ARuntimeClass* const base = cls.getESSchema() ? nullptr : cls.getBaseClass();
    if (base && base != AObject::s_GetARunTimeClass())
        layout.base = const_cast<LoadedClass*>(&describe(*base));
    for (const ADDEntry& entry : table->fields()) {
        if (!entry.IsStorable()) continue;
        // Pushed first, because the next line takes the fixed count from it.
        layout.storedFields.push_back(describeField(entry));
        layout.addField({.entry = &entry, .fixedCount = layout.storedFields.back().fixedCount});
    }
    return layout;
}

StoredField SchemaLayouts::describeField(const ADDEntry& entry) {
    StoredField field(entry.getFieldDetails(), /*storedFixedCount=*/0, entry, m_archive.getVersion());
    if (field.kind == StoredField::Kind::Nested)
        field.element = std::make_unique<StoredField>(describeField(*entry.getSubEntry()));
    if (field.kind == StoredField::Kind::Embedded) field.embeddedClass = &describe(*entry.GetRefClass());
    return field;
}
