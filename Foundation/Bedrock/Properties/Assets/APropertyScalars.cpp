/*
 * Guards changes to the properties that hold one number or string. A setter first makes sure that
 * the property is editable, then passes the new value through the public isValidValue of its
 * class, and only then stores it with setValueInternal_. The public check demands an edit scope
 * before it leaves the verdict to isValidValue_, so a value that is refused never replaces the old
 * one. The distance class also carries a unit, which is set on its own and goes through no edit
 * check.
 */
#include "Bedrock/Properties/Assets/APropertyScalars.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Properties/Assets/PropertyInternals.h"

BEDROCK_DEFINE_PERSISTENT(APropertyBoolean) { DD_ENTRY(m_value); }
BEDROCK_DEFINE_PERSISTENT(APropertyEnum) { DD_ENTRY(m_value); }
BEDROCK_DEFINE_PERSISTENT(APropertyInteger) { DD_ENTRY(m_value); }
BEDROCK_DEFINE_PERSISTENT(APropertyFloat) { DD_ENTRY(m_value); }
BEDROCK_DEFINE_PERSISTENT(APropertyDouble1) { DD_ENTRY(m_value); }
BEDROCK_DEFINE_PERSISTENT(APropertyString) { DD_ENTRY(m_value); }
// The unit is a second entry, so an archive brings it back although the text form does not.
BEDROCK_DEFINE_PERSISTENT(APropertyDistance) {
    DD_ENTRY(m_value);
    DD_ENTRY(m_unit);
}

bool APropertyBoolean::isValidValue(bool value) const {
    PUBLIC_TEXT("bool __cdecl APropertyBoolean::isValidValue(const bool) const");
    // Throwing here keeps "not being edited" apart from "refused by the scope", which is reported
    // as false.
    CHECK_IN_EDIT_SCOPE();
    return isValidValue_(value);
}

void APropertyBoolean::setValue(bool value) {
    CHECK_EDITABLE();
    // The macro calls the public isValidValue, so the scope is checked there before the value is
    // judged.
    CHECK_VALUE(value, "AssetPropertyBoolean");
    setValueInternal_(value);
}

bool APropertyEnum::isValidValue(int value) const {
    PUBLIC_TEXT("bool __cdecl APropertyEnum::isValidValue(const int) const");
    CHECK_IN_EDIT_SCOPE();
    return TRANSLATED(isValidValue_(value));
}

void APropertyEnum::setValue(int value) {
    CHECK_EDITABLE();
    CHECK_VALUE(value, "AssetPropertyEnum");
    setValueInternal_(value);
}

bool APropertyInteger::isValidValue(int value) const {
    PUBLIC_TEXT("bool __cdecl APropertyInteger::isValidValue(const int) const");
    CHECK_IN_EDIT_SCOPE();
    return TRANSLATED(isValidValue_(value));
}

void APropertyInteger::setValue(int value) {
    CHECK_EDITABLE();
    CHECK_VALUE(value, "AssetPropertyInteger");
    setValueInternal_(value);
}

bool APropertyFloat::isValidValue(float value) const {
    PUBLIC_TEXT("bool __cdecl APropertyFloat::isValidValue(const float) const");
    CHECK_IN_EDIT_SCOPE();
    return TRANSLATED(isValidValue_(value));
}

void APropertyFloat::setValue(float value) {
    CHECK_EDITABLE();
    CHECK_VALUE(value, "AssetPropertyFloat");
    setValueInternal_(value);
}

bool APropertyDouble1::isValidValue(double value) const {
    PUBLIC_TEXT("bool __cdecl APropertyDouble1::isValidValue(const double) const");
    CHECK_IN_EDIT_SCOPE();
    return TRANSLATED(isValidValue_(value));
}

void APropertyDouble1::setValue(double value) {
    CHECK_EDITABLE();
    CHECK_VALUE(value, "AssetPropertyDouble");
    setValueInternal_(value);
}

bool APropertyDistance::isValidValue(double value) const {
    PUBLIC_TEXT("bool __cdecl APropertyDistance::isValidValue(const double) const");
    CHECK_IN_EDIT_SCOPE();
    return TRANSLATED(isValidValue_(value));
}

void APropertyDistance::setValue(double value) {
    CHECK_EDITABLE();
    CHECK_VALUE(value, "AssetPropertyDistance");
    setValueInternal_(value);
}

bool APropertyString::isValidValue(AString value) const {
    PUBLIC_TEXT("bool __cdecl APropertyString::isValidValue(const class AString) const");
    CHECK_IN_EDIT_SCOPE();
    return TRANSLATED(isValidValue_(value));
}

void APropertyString::setValue(AString value) {
    CHECK_EDITABLE();
    CHECK_VALUE(value, "AssetPropertyString");
    // Moving is possible because isValidValue took its own copy, so the string is still whole
    // here.
    setValueInternal_(std::move(value));
}

APropertyDistance::APropertyDistance(const AString& name, double value, DisplayUnitType::Enum unit)
    : APropertyOf(name, value), m_unit(unit) {
    // The same check as in setUnit. The assign method copies the unit of another distance without
    // repeating it.
    CHECK_ENUM(unit);
}

void APropertyDistance::assign(const AProperty& other) {
    // The cast below relies on this test. An incompatible source changes neither value nor unit.
    if (!isCompatible(other)) return;
    // Read before the base assignment, so that `other` is not needed after it.
    const DisplayUnitType::Enum unit = static_cast<const APropertyDistance&>(other).m_unit;
    APropertyOf::assign(other);
    m_unit = unit;
}

void APropertyDistance::setUnit(DisplayUnitType::Enum unit) {
    CHECK_ENUM(unit);
    m_unit = unit;
}
