/*
 * Turns the dictionary table of a class into the name, type id and field list of a property-set
 * type, with virtual functions where a derived template can differ.
 */
#include "Bedrock/Archive/Dictionary/PropertyTemplate.h"

#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"

AString (*PropertyTemplate::s_getProperName)(const AString&) = nullptr;

AString PropertyTemplate::getName() const { return m_class ? m_class->getName() : AString(); }

AString PropertyTemplate::getNamespace() const { return DefaultNamespace; }

AString PropertyTemplate::getTypeId() const {
    // `s_getProperName` starts null and is called without a check, so it must be set before a type
    // id is asked for.
    return AString().format("%s:%s-%u.%u.%u", getNamespace(), s_getProperName(getName()), getMajorVersion(),
                            getMinorVersion(), getPatchVersion());
}

Owner<FieldDescription>
PropertyTemplate::getFieldDescriptionForTemplate(const FieldDescription& field) const {
    return makeOwner<FieldDescription>(field);
}

AString PropertyTemplate::getFieldPropertySetsType(const FieldDescription&) const { return {}; }

std::vector<FieldDescription> PropertyTemplate::getFieldDescriptions() const {
    // Without a table, the additional fields are left out too.
    if (!m_class || !m_class->getDDTable()) return {};
    std::vector<FieldDescription> fields;
    for (const ADDEntry& entry : m_class->getDDTable()->fields())
        if (const Owner<FieldDescription> field = getFieldDescriptionForTemplate(entry))
            fields.push_back(*field);
    // These are added as they are, without passing through `getFieldDescriptionForTemplate`.
    for (const FieldDescription& field : getAdditionalFieldsForTemplate()) fields.push_back(field);
    return fields;
}

Owner<PropertyTemplate> makePropertyTemplate(const ARuntimeClass* cls) {
    return makeOwner<PropertyTemplate>(cls);
}
