// Joining and splitting strings.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Text/AString.h"

AString joinStrings(const AString& separator, const Arr<AString>& parts);
AString joinStrings(TCHAR separator, const Arr<AString>& parts);

// The pieces between the separators, also the empty ones: always one more than there are separators.
Arr<AString> splitString(const AString& text, TCHAR separator);

// Skips empty pieces; a piece that is not a number gives 0.
Arr<int> parseCommaSeparatedInts(const AString& text);
