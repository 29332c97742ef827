#include "Platform/Files/FolderIndex.h"

#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Base/Text.h"

#include <algorithm>
#include <atomic>
#include <linux/magic.h>
#include <mutex>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <sys/statfs.h>
#include <unistd.h>
#include <vector>

namespace {

constexpr std::size_t mostFolders = 256;

// Names that differ at most in letter case have the same, whether or not they are stored in UTF-8.
std::uint64_t foldedHash(std::string_view name) {
    const auto hashOf = [](const auto& text) { // FNV-1a
        std::uint64_t hash = 0xCBF29CE484222325;
        for (const auto unit : text) hash = (hash ^ foldCase(unit)) * 0x100000001B3;
        return hash;
    };
    const bool isAscii = std::ranges::none_of(name, [](char byte) { return byte & 0x80; });
    if (isAscii) return hashOf(name);
    return hashOf(std::u16string_view(CString(name.data(), int(name.size())).GetString()));
}

// Takes hardly more memory than the text of the names.
class Names {
public:
    void add(std::string_view name) { (rowFor(foldedHash(name)) += name) += '/'; }

    void remove(const std::string& name) {
        std::string& row = rowFor(foldedHash(name));
        const std::size_t start = row.find('/' + name + '/');
        if (start != row.npos) row.erase(start, name.size() + 1);
    }

    std::vector<std::string> like(std::string_view name) {
        const std::uint64_t hash = foldedHash(name);
        const std::string_view row = rowFor(hash);
        std::vector<std::string> found;
        for (std::size_t start = 1, end; (end = row.find('/', start)) != row.npos; start = end + 1) {
            const std::string_view candidate = row.substr(start, end - start);
            if (foldedHash(candidate) == hash) found.emplace_back(candidate);
        }
        return found;
    }

private:
    std::string& rowFor(std::uint64_t hash) { return m_rows[hash % m_rows.size()]; }

    // Each name stands between slashes.
    std::vector<std::string> m_rows = std::vector<std::string>(1024, "/");
};

// The volume that was last seen not to report all changes. Asking it again may take a request to its server.
constinit std::atomic<dev_t> g_silentVolume = 0;

bool reportsAllChanges(int folder, dev_t device) {
    constexpr decltype(statfs::f_type) local[] = {EXT4_SUPER_MAGIC, XFS_SUPER_MAGIC,  BTRFS_SUPER_MAGIC,
                                                  TMPFS_MAGIC,      F2FS_SUPER_MAGIC, OVERLAYFS_SUPER_MAGIC};
    if (device == g_silentVolume) return false;
    struct statfs volume;
    if (fstatfs(folder, &volume) != 0) return false;
    if (std::ranges::count(local, volume.f_type) > 0) return true;
    g_silentVolume = device;
    return false;
}

constinit std::atomic<bool> g_isInUse = false; // a folder is being remembered, or was

class Index {
public:
    std::optional<std::vector<std::string>> entriesLike(const struct stat& status, const std::string& name) {
        update();
        const auto known = std::ranges::find_if(m_folders, [&](const Folder& each) {
            return each.device == status.st_dev && each.inode == status.st_ino;
        });
        if (known == m_folders.end()) return {};
        return known->names.like(name);
    }

    void remember(DIR* folder, const struct stat& status) {
        update();
        if (m_reports < 0) m_reports = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
        const std::string path = "/proc/self/fd/" + std::to_string(dirfd(folder));
        const int watch = inotify_add_watch(m_reports, path.c_str(), IN_CREATE | IN_MOVED_TO | IN_DELETE);
        if (watch < 0) return;

        Folder read{watch, status.st_dev, status.st_ino, {}};
        rewinddir(folder);
        while (const dirent* const entry = readdir(folder)) read.names.add(entry->d_name);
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
        // Former names of renamed entries stay: when two are exchanged, IN_MOVED_FROM is the last report of a
        // name that is still there.
        Names names;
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
                try {
                    apply(event);
                } catch (...) { // no memory: this change and those behind it are lost
                    clear();
                    throw;
                }
                at += sizeof event + event.len;
            }
        }
    }

    void apply(const inotify_event& event) {
        const auto folder = std::ranges::find(m_folders, event.wd, &Folder::watch);
        if (folder == m_folders.end()) return;
        if (event.len == 0) { // removed or unmounted
            m_folders.erase(folder);
            return;
        }
        folder->names.remove(event.name); // it may be there already
        if (!(event.mask & IN_DELETE)) folder->names.add(event.name);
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

std::optional<std::vector<std::string>> platform::FolderIndex::entriesLike(const std::string& folder,
                                                                           const std::string& name) {
    if (!g_isInUse) return {};
    struct stat status, later;
    if (stat(folder.c_str(), &status) != 0) return {}; // not under the lock: a server may take long to answer
    std::optional<std::vector<std::string>> entries;
    if (const auto lock = lockIndex()) entries = theIndex().entriesLike(status, name);
    // The path may have come to lead elsewhere while this thread waited for the lock.
    if (!entries || stat(folder.c_str(), &later) != 0) return {};
    if (later.st_dev != status.st_dev || later.st_ino != status.st_ino) return {};
    return entries;
}

void platform::FolderIndex::remember(DIR* folder) {
    struct stat status;
    if (fstat(dirfd(folder), &status) != 0 || !reportsAllChanges(dirfd(folder), status.st_dev)) return;
    g_isInUse = true;
    if (const auto lock = lockIndex()) theIndex().remember(folder, status);
}
