// Lists of named paths, as the options store them in one value: "Metric=..\Metric.ozt,
// Imperial=C:\Imperial.ozt".
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Text/AString.h"

using NamedPath = std::pair<AString, AString>; // the name, then the path
using NamedPaths = Arr<NamedPath>;

enum class PathForm { Unchanged, Absolute, Relative }; // to the installation folder

// Drops entries without "="; a text that is only one path gives it the name "Default".
NamedPaths parsePairList(const AString& text, PathForm form);
AString joinPairList(const NamedPaths& list, PathForm form);

// Whether the joined text can be read back: no name holds "," or "=", and no path ",".
bool canJoinPairList(const NamedPaths& list, PathForm form);

// Replaces each %NAME% in a setting by the variable's value, but only for an installed product.
AString expandedIfInstalled(AString text);
