// A property that owns another of any class. Archives store the nested property; the text form does not.
#pragma once

#include "Bedrock/Properties/Assets/APropertyOf.h"

class APropertyReference : public APropertyOf<Owner<AProperty>> {
public:
    PROPERTY_VALUE_CLASS(APropertyReference, Reference)

    // Takes ownership of `nested`, which may be null.
    explicit APropertyReference(const AString& name = defaultName, AProperty* nested = nullptr)
        : APropertyOf(name, Owner<AProperty>(nested)) {}
    const AProperty* getValue() const { return m_value.get(); }
};
