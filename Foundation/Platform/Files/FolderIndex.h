// Remembers which names large folders hold, so that looking for a name in any letter case does not read the
// whole folder each time. The system reports every name that comes or goes, whoever changes it. Thread-safe;
// takes native paths.
#pragma once

#include <dirent.h>
#include <optional>
#include <string>
#include <vector>

namespace platform::FolderIndex {

// Smaller folders are read faster than they are remembered.
inline constexpr std::size_t fewestEntries = 256;

// Returns the entries whose names differ from `name` at most in letter case; nothing when the folder is not
// remembered. An entry may have gone since.
std::optional<std::vector<std::string>> entriesLike(const std::string& folder, const std::string& name);

// Reads the open folder anew. Does nothing where changes would go unreported, as on a network volume.
void remember(DIR* folder);

} // namespace platform::FolderIndex
