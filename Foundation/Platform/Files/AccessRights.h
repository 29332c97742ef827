// Who may read and write a file.
#pragma once

#include <string>
#include <sys/stat.h>

namespace platform {

// Whether this user may write the file. Nobody may write a read-only one, not even the superuser.
bool isWritable(const std::string& path, const struct stat& status);

// Call this before a new file is written, and again just before it takes the place of a former one. It gives
// the new file the group, owner, access control list and mode of the former, each as far as this user may; an
// owner or group that cannot stay keeps its access through the list, where there is one. False, with errno
// set, if the former file is not writable; true if there is none.
bool takeAccessRights(const std::string& path, const std::string& former);

// Gives a new, still empty copy of a file the mode, and the access control list of its source unless the
// folder has given it one.
void copyAccessRights(int source, int target, mode_t mode);

} // namespace platform
