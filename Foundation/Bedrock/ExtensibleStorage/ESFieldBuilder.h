// Completes a field that has just been added to an `ESSchemaBuilder`. It stays usable while further fields
// are added. Once the schema builder has finished or is gone, its queries return false and its setters throw
// InvalidOperationException.
#pragma once

#include "Bedrock/ExtensibleStorage/ESSchema.h"

class ESSchemaBuilder;

class ESFieldBuilder {
public:
    // `field` is one of the schema that the builder is building.
    ESFieldBuilder(ESField* field, const ESSchemaBuilder& schemaBuilder);
    Owner<ESFieldBuilder> copy() const { return makeOwner<ESFieldBuilder>(*this); }

    bool ready() const { return getField() != nullptr; }
    bool needsUnits() const;         // the values are double, float, UV or XYZ
    bool needsSubSchemaGUID() const; // the values are entities

    ESFieldBuilder& setDocumentation(const AString& documentation);
    // Each of these is required for a field that needs it, and throws InvalidOperationException for any
    // other.
    ESFieldBuilder& setUnitType(UnitType::Enum units); // UT_Custom: the numbers are never converted
    ESFieldBuilder& setSubSchemaGUID(GUIDvalue subSchemaGUID);

    // Null unless ready. The pointer is valid until the next field is added.
    ESField* getField() const;
    // Turns to another field of the same schema. With any other pointer, this builder is no longer ready.
    void setField(ESField* field);

private:
    static constexpr int s_noField = -1;

    ESSchema* schema() const;

    WeakPointer<ESSchemaBuilder> m_schemaBuilder;
    int m_position = s_noField;
};
