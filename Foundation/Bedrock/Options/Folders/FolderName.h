// Turns text from outside, such as the name of a user or of a client application, into the name of a folder.
#pragma once

#include "Bedrock/Core/Text/AString.h"

// Replaces separators, wildcards and control characters by "_". A text that would be empty, "." or ".."
// becomes "_".
AString asFolderName(AString text);
// The same for each level of a relative path, so that it cannot lead upwards.
AString asSubfolderPath(AString text);
