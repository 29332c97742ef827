// Every dictionary entry refers to a class, so each of the ten plain data types has a pseudo class. It is
// named after the type and has one field of it; `createObject` returns null.
#pragma once

#include "Bedrock/Archive/Fields/FieldType.h"

class ARuntimeClass;
class PersistentClass;

namespace DDImpl {

// Raises `Archive::SoftwareProblem` unless the type is plain. Usable before any initialiser has run.
const ARuntimeClass* getPseudoClass(ADataType type);
// `ADataType::None` for any other class.
ADataType getTypeOfPseudoClass(const ARuntimeClass* cls);

// In every archive, the class tags 1 to 10 are those of the pseudo classes, by data type. Tag 11 is never
// used.
inline constexpr std::uint16_t s_firstClassTag = 12;
// The record of a pseudo class, shared by all archives and not to be changed; null unless the tag is 1 to 10.
PersistentClass* getPseudoPersistentClass(unsigned tag);

} // namespace DDImpl
