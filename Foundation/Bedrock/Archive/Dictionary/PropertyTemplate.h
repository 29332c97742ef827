// How a persistent class appears as a property-set type. Every persistent class has one; a class that wants
// another name, version or list of fields derives its own and passes it to
// `ClassDescription::propertyTemplate`.
#pragma once

#include "Bedrock/Archive/Dictionary/ADDEntry.h"
#include "Bedrock/Core/Ownership/Owner.h"

#include <vector>

class PropertyTemplate {
public:
    static constexpr char DefaultNamespace[] = "corvanta.ostin";
    // Spells the name in a type id; supplied by the room that writes property sets.
    static AString (*s_getProperName)(const AString& name);

    explicit PropertyTemplate(const ARuntimeClass* cls) : m_class(cls) {}
    virtual ~PropertyTemplate() = default;

    virtual AString getName() const; // the run-time name of the class; empty without a class
    virtual AString getNamespace() const;
    virtual unsigned getMajorVersion() const { return 1; }
    virtual unsigned getMinorVersion() const { return 0; }
    virtual unsigned getPatchVersion() const { return 0; }
    // How a field of the dictionary appears; null drops it.
    virtual Owner<FieldDescription> getFieldDescriptionForTemplate(const FieldDescription& field) const;
    // The property-set type of a field; empty if it follows from the dictionary entry.
    virtual AString getFieldPropertySetsType(const FieldDescription& field) const;

    // The class's own fields in table order, then the additional ones. Empty for a class without a table.
    std::vector<FieldDescription> getFieldDescriptions() const;
    AString getTypeId() const; // "corvanta.ostin:Wall-1.0.0"

protected:
    const ARuntimeClass* getClass() const { return m_class; }

private:
    virtual std::vector<FieldDescription> getAdditionalFieldsForTemplate() const { return {}; }

    const ARuntimeClass* m_class;
};

Owner<PropertyTemplate> makePropertyTemplate(const ARuntimeClass* cls);
