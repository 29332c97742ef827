#include "Platform/Files/FolderIndex.h"

#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Base/Text.h"

#include <algorithm>
#include <dirent.h>
#include <linux/magic.h>
#include <memory>
#include <mutex>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <sys/statfs.h>
#include <unistd.h>
#include <unordered_set>
#include <vector>

namespace {

constexpr std::size_t mostFolders = 32;

std::size_t foldedHash(const char* name) {
    std::u16string text(CString(name).GetString());
    for (TCHAR& unit : text) unit = foldCase(unit);
    return std::hash<std::u16string>()(text);
}

bool reportsAllChanges(const std::string& folder) {
    constexpr decltype(statfs::f_type) local[] = {EXT4_SUPER_MAGIC, XFS_SUPER_MAGIC,  BTRFS_SUPER_MAGIC,
                                                  TMPFS_MAGIC,      F2FS_SUPER_MAGIC, OVERLAYFS_SUPER_MAGIC};
    struct statfs volume;
    return statfs(folder.c_str(), &volume) == 0 && std::ranges::count(local, volume.f_type) > 0;
}

class Index {
public:
    bool mayContain(const std::string& folder, const std::string& name) {
        update();
        struct stat status;
        if (m_folders.empty() || stat(folder.c_str(), &status) != 0) return true;
        const auto known = std::ranges::find_if(m_folders, [&](const Folder& each) {
            return each.device == status.st_dev && each.inode == status.st_ino;
        });
        return known == m_folders.end() || known->names.contains(foldedHash(name.c_str()));
    }

    void remember(const std::string& folder) {
        update();
        if (m_reports < 0) m_reports = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
        const int watch = inotify_add_watch(m_reports, folder.c_str(), IN_CREATE | IN_MOVED_TO);
        const std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.c_str()), closedir);
        struct stat status;
        if (watch < 0 || !entries || fstat(dirfd(entries.get()), &status) != 0) return;

        Folder read{watch, status.st_dev, status.st_ino, {}};
        while (const dirent* const entry = readdir(entries.get()))
            read.names.insert(foldedHash(entry->d_name));
        std::erase_if(m_folders, [&](const Folder& each) { return each.watch == watch; });
        if (m_folders.size() == mostFolders) {
            inotify_rm_watch(m_reports, m_folders.front().watch);
            m_folders.erase(m_folders.begin());
        }
        m_folders.push_back(std::move(read));
    }

private:
    struct Folder {
        int watch;
        dev_t device;
        ino_t inode;
        std::unordered_set<std::size_t> names; // hashes; those of removed entries stay
    };

    void clear() {
        if (m_reports >= 0) close(m_reports);
        m_reports = -1;
        m_folders.clear();
    }

    void update() {
        if (m_process != getpid()) clear(); // a forked process would take its parent's reports
        m_process = getpid();
        alignas(inotify_event) char buffer[4096];
        for (ssize_t size; m_reports >= 0 && (size = read(m_reports, buffer, sizeof buffer)) > 0;) {
            for (const char* at = buffer; at < buffer + size;) {
                const auto& event = *reinterpret_cast<const inotify_event*>(at);
                if (event.mask & IN_Q_OVERFLOW) return clear();
                apply(event);
                at += sizeof event + event.len;
            }
        }
    }

    void apply(const inotify_event& event) {
        const auto folder = std::ranges::find(m_folders, event.wd, &Folder::watch);
        if (folder == m_folders.end()) return;
        if (event.len)
            folder->names.insert(foldedHash(event.name));
        else
            m_folders.erase(folder); // removed or unmounted
    }

    pid_t m_process = 0;
    int m_reports = -1;
    std::vector<Folder> m_folders; // the oldest first
};

constinit std::timed_mutex g_lock;

// Crash handling makes files, and the crash may have hit with the lock held: do without the index then.
std::unique_lock<std::timed_mutex> lockIndex() {
    return {g_lock, std::chrono::system_clock::now() + std::chrono::milliseconds(50)};
}

Index& theIndex() {
    static NeverDestroyed<Index> index;
    return *index;
}

} // namespace

bool platform::FolderIndex::mayContain(const std::string& folder, const std::string& name) {
    const auto lock = lockIndex();
    return !lock || theIndex().mayContain(folder, name);
}

void platform::FolderIndex::remember(const std::string& folder) {
    if (!reportsAllChanges(folder)) return;
    if (const auto lock = lockIndex()) theIndex().remember(folder);
}
