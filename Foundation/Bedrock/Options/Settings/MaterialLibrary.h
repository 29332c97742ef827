// Finds the library of rendering materials: the installed one, or a copy of one version, as developers keep
// it.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Text/AString.h"

#include <optional>

namespace MaterialLibrary {

// Returns the file that the registry names, if it exists.
std::optional<AString> findInstalled();

// Where copies are looked for: the folder in the variable "MatLibRoot", then the two usual ones.
Arr<AString> searchFolders();

struct Copy {
    AString file;
    AString textureFolder;
};
// Returns the first copy of that version. `textureFolder` is relative to the search folder and may be empty.
std::optional<Copy> findCopy(const Arr<AString>& folders, const AString& version,
                             const AString& textureFolder);

} // namespace MaterialLibrary
