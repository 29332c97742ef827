#include "Bedrock/Properties/Assets/APropertyScalars.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Properties/Assets/PropertyInternals.h"

BEDROCK_DEFINE_PERSISTENT(APropertyBoolean) { DD_ENTRY(m_value); }
BEDROCK_DEFINE_PERSISTENT(APropertyEnum) { DD_ENTRY(m_value); }
BEDROCK_DEFINE_PERSISTENT(APropertyInteger) { DD_ENTRY(m_value); }
BEDROCK_DEFINE_PERSISTENT(APropertyFloat) { DD_ENTRY(m_value); }
BEDROCK_DEFINE_PERSISTENT(APropertyDouble1) { DD_ENTRY(m_value); }
BEDROCK_DEFINE_PERSISTENT(APropertyString) { DD_ENTRY(m_value); }
BEDROCK_DEFINE_PERSISTENT(APropertyDistance) {
    DD_ENTRY(m_value);
    DD_ENTRY(m_unit);
}

// `FRAME` is TRANSLATED, or UNTRANSLATED where exceptions of the edit scope reach the caller as they are.
#define DEFINE_CHECKED_FORMS(Class, Value, valueText, publicClass, FRAME)                                    \
    bool Class::isValidValue(Value value) const {                                                            \
        PUBLIC_TEXT("bool __cdecl " #Class "::isValidValue(const " valueText ") const");                     \
        CHECK_IN_EDIT_SCOPE();                                                                               \
        return FRAME(isValidValue_(value));                                                                  \
    }                                                                                                        \
    void Class::setValue(Value value) {                                                                      \
        CHECK_EDITABLE();                                                                                    \
        CHECK_VALUE(value, publicClass);                                                                     \
        setValueInternal_(std::move(value));                                                                 \
    }
#define UNTRANSLATED(call) (call)

DEFINE_CHECKED_FORMS(APropertyBoolean, bool, "bool", "AssetPropertyBoolean", UNTRANSLATED)
DEFINE_CHECKED_FORMS(APropertyEnum, int, "int", "AssetPropertyEnum", TRANSLATED)
DEFINE_CHECKED_FORMS(APropertyInteger, int, "int", "AssetPropertyInteger", TRANSLATED)
DEFINE_CHECKED_FORMS(APropertyFloat, float, "float", "AssetPropertyFloat", TRANSLATED)
DEFINE_CHECKED_FORMS(APropertyDouble1, double, "double", "AssetPropertyDouble", TRANSLATED)
DEFINE_CHECKED_FORMS(APropertyDistance, double, "double", "AssetPropertyDistance", TRANSLATED)
DEFINE_CHECKED_FORMS(APropertyString, AString, "class AString", "AssetPropertyString", TRANSLATED)

APropertyDistance::APropertyDistance(const AString& name, double value, DisplayUnitType::Enum unit)
    : APropertyOf(name, value), m_unit(unit) {
    CHECK_ENUM(unit);
}

void APropertyDistance::assign(const AProperty& other) {
    if (!isCompatible(other)) return;
    const DisplayUnitType::Enum unit = static_cast<const APropertyDistance&>(other).m_unit;
    APropertyOf::assign(other);
    m_unit = unit;
}

void APropertyDistance::setUnit(DisplayUnitType::Enum unit) {
    CHECK_ENUM(unit);
    m_unit = unit;
}
