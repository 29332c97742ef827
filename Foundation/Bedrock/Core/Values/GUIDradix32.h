// GUIDs as 26 digits of base 32, short enough for names of temporary files.
#pragma once

#include "Bedrock/Core/Values/GUIDvalue.h"

namespace ConversionBetweenGUIDandRadix32 {

CString guidAsRadix32(const GUIDvalue& guid);
// Accepts digits in either case. An invalid string gives the null GUID; a null result is reported with a
// warning.
GUIDvalue radix32AsGuid(const AString& text);
CString createARadix32String(); // of a new GUID

} // namespace ConversionBetweenGUIDandRadix32
