// Remembers which names large folders hold, in any letter case, so that looking for a new name does not read
// the whole folder each time. The system reports every name that is added, whoever adds it. Thread-safe;
// takes native paths.
#pragma once

#include <string>

namespace platform::FolderIndex {

// Smaller folders are read faster than they are remembered.
inline constexpr std::size_t fewestEntries = 256;

// False only when the folder is remembered and certainly has no such entry.
bool mayContain(const std::string& folder, const std::string& name);

// Reads the folder anew. Does nothing where changes would go unreported, as on a network volume.
void remember(const std::string& folder);

} // namespace platform::FolderIndex
