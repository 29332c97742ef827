// What the sources of the property classes share. Not for callers.
#pragma once

#include "Bedrock/Interface/PublicFrame.h"
#include "Bedrock/Properties/Assets/AProperty.h"

#define CHECK_EDITABLE() CHECK_STATE(isEditable(), "The asset property is not editable.")
#define CHECK_IN_EDIT_SCOPE()                                                                                \
    CHECK_STATE(canValidate(),                                                                               \
                "Cannot check validity for a property not being edited in AppearanceAssetEditScope.")
// `publicClass` is the name by which add-ins know the class.
#define CHECK_VALUE(parameter, publicClass)                                                                  \
    CHECK_ARGUMENT(isValidValue(parameter), parameter,                                                       \
                   "The input value is invalid for this " publicClass " property.")

namespace PropertyInternals {

inline constexpr const char* badIndex = "index is out of range.";

// Null stays null.
Owner<AProperty> cloneOf(const Owner<AProperty>& property);
OwnerArr<AProperty> clonesOf(const OwnerArr<AProperty>& properties);
// Returns the place of the first property with exactly that name, or -1.
int indexOfName(const OwnerArr<AProperty>& properties, const AString& name);
void setScopeOfAll(const OwnerArr<AProperty>& properties, AppearanceAssetEditScopeInterface* scope);
int countPresent(const OwnerArr<AProperty>& properties);

// Like `AProperty::getProperty`, but also makes the 64-bit types.
Owner<AProperty> createForReading(PropertyType::Enum type);

} // namespace PropertyInternals
