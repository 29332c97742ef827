// GUIDs as 26 digits of base 32, short enough for names of temporary files.
#pragma once

#include "Bedrock/Core/Values/GUIDvalue.h"

namespace ConversionBetweenGUIDandRadix32 {

CString guidAsRadix32(const GUIDvalue& guid);
// Digits in either case. Warns when the result is the null GUID, which any other text gives.
GUIDvalue radix32AsGuid(const AString& text);
CString createARadix32String(); // of a new GUID

} // namespace ConversionBetweenGUIDandRadix32
