// What all properties that hold one value share. The template is no class of the dictionary: files know the
// classes on top of it as derived from AProperty. APropertyOf.cpp lists the types that `Value` may have.
#pragma once

#include "Bedrock/Properties/Assets/AProperty.h"

#include <algorithm>
#include <type_traits>

template <class Value> class APropertyOf : public AProperty {
public:
    // An array is passed as a pointer to its first element.
    using Passed = std::conditional_t<std::is_array_v<Value>, const std::remove_extent_t<Value>*, Value>;

    void assign(const AProperty& other) override;
    // Doubles may differ by 1e-9 of the larger one, and floats by 3e-5.
    bool isEqual(const AProperty& other) const override;
    bool write(AStorage& storage) const override;
    // Returns false at the first token that is no value; that element and those behind it stay as they were.
    bool read(AStorage& storage) override;

    Passed getValue() const requires std::is_copy_constructible_v<Passed> { return m_value; }
    // Stores the value without a check. A null pointer changes nothing.
    void setValueInternal(Passed value) requires std::is_copy_constructible_v<Passed> {
        setValueInternal_(std::move(value));
    }

protected:
    APropertyOf(const AString& name, Passed value) : AProperty(name) { setValueInternal_(std::move(value)); }
    APropertyOf(const APropertyOf& other);

    void setValueInternal_(Passed value) {
        if constexpr (!std::is_array_v<Value>)
            m_value = std::move(value);
        else if (value)
            std::copy_n(value, std::extent_v<Value>, m_value);
    }
    // Returns whether the asset that is being edited accepts the value; true outside an edit scope.
    bool isValidValue_(Passed value) const;

    Value m_value{};
};

// Stands first in the public section of a class derived from APropertyOf.
#define PROPERTY_VALUE_CLASS(Class, type)                                                                    \
    BEDROCK_PERSISTENT(Class, AProperty)                                                                     \
    Class* clone() const override { return new Class(*this); }                                               \
    PropertyType::Enum getType() const override { return PropertyType::type; }
