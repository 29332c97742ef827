#include "Platform/Files/AccessRights.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <linux/limits.h>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <memory>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <tuple>
#include <unistd.h>

namespace platform {

namespace {

constexpr const char* listName = "system.posix_acl_access";

// An access control list as the system stores it: the entries are ordered by tag and id.
struct AccessList {
    using Entry = posix_acl_xattr_entry;

    posix_acl_xattr_header header;
    Entry entries[XATTR_SIZE_MAX / sizeof(Entry) + 2]; // and room for a former owner and group

    // Takes a tag that every list has.
    auto& rightsOf(int tag) {
        return std::ranges::find(entries, tag, [](const Entry& entry) { return int(entry.e_tag); })->e_perm;
    }
};

// False if there is no list.
bool copyList(const std::string& path, const struct stat& former, const std::string& formerPath,
              bool hasOwner, bool hasGroup) {
    const auto list = std::make_unique_for_overwrite<AccessList>();
    const ssize_t size = getxattr(formerPath.c_str(), listName, list.get(), sizeof *list);
    if (size <= 0) return false;
    AccessList::Entry* end = list->entries + (std::size_t(size) - sizeof list->header) / sizeof *end;
    if (!hasOwner) *end++ = {ACL_USER, list->rightsOf(ACL_USER_OBJ), former.st_uid};
    if (!hasGroup && list->rightsOf(ACL_GROUP_OBJ) != 0) {
        *end++ = {ACL_GROUP, list->rightsOf(ACL_GROUP_OBJ), former.st_gid};
        list->rightsOf(ACL_GROUP_OBJ) = list->rightsOf(ACL_OTHER);
    }
    std::sort(list->entries, end, [](const auto& a, const auto& b) {
        return std::tuple(a.e_tag, a.e_id, b.e_perm) < std::tuple(b.e_tag, b.e_id, a.e_perm);
    });
    end = std::unique(list->entries, end,
                      [](const auto& a, const auto& b) { return a.e_tag == b.e_tag && a.e_id == b.e_id; });
    const char* const first = reinterpret_cast<const char*>(list.get());
    setxattr(path.c_str(), listName, first, std::size_t(reinterpret_cast<const char*>(end) - first), 0);
    return true;
}

} // namespace

bool isWritable(const std::string& path, const struct stat& status) {
    return (status.st_mode & S_IWUSR) && faccessat(AT_FDCWD, path.c_str(), W_OK, AT_EACCESS) == 0;
}

bool takeAccessRights(const std::string& path, const std::string& former) {
    struct stat old;
    if (stat(former.c_str(), &old) != 0) return true;
    if (!isWritable(former, old)) {
        errno = EACCES;
        return false;
    }
    // A user may give a file to a group of his, but not to another user.
    const bool hasGroup = chown(path.c_str(), uid_t(-1), old.st_gid) == 0;
    const bool hasOwner = chown(path.c_str(), old.st_uid, gid_t(-1)) == 0;
    mode_t mode = old.st_mode & (hasOwner && hasGroup ? 07777 : 0777);
    if (!copyList(path, old, former, hasOwner, hasGroup)) {
        removexattr(path.c_str(), listName); // one that the folder gives to new files
        const mode_t ofOthers = (mode & S_IRWXO) << 3;
        if (!hasGroup) mode = (mode & ~mode_t(S_IRWXG)) | ofOthers;
    }
    chmod(path.c_str(), mode);
    return true;
}

void copyAccessRights(int source, int target, mode_t mode) {
    const auto list = std::make_unique_for_overwrite<AccessList>();
    const ssize_t size = fgetxattr(source, listName, list.get(), sizeof *list);
    const bool isNeeded = size > 0 && fgetxattr(target, listName, nullptr, 0) <= 0;
    // With a list, the mode tells the rights of all whom it names as those of the group.
    if (isNeeded && fsetxattr(target, listName, list.get(), std::size_t(size), 0) != 0)
        mode &= ~mode_t(S_IRWXG) | mode_t(list->rightsOf(ACL_GROUP_OBJ) << 3);
    fchmod(target, mode);
}

} // namespace platform
