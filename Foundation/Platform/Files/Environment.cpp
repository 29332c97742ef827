/*
 * Answers Windows-style questions about variables, special folders, the user and the computer from
 * the POSIX environment and the user database. Variable names match in any letter case, and PATH
 * and the temporary folder are converted between native and Windows form on the way. Most folders
 * hang below `stateFolder`, which is settled at its first use from PLATFORM_STATE or the home
 * folder. The search for a temporary folder takes the environment's lock itself, so its callers
 * must not hold it.
 */
#include "Platform/Files/Environment.h"

#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Base/SecretWork.h"
#include "Platform/Base/Utf8.h"
#include "Platform/Files/Paths.h"

#include <cerrno>
#include <cstdlib>
#include <fstream>
#include <mutex>
#include <pwd.h>
#include <string>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

namespace {

// Held while variables are looked up by name or changed. A pointer from `getenv` may become
// invalid with the next `setenv`, so values are copied before it is released.
constinit std::mutex s_environment;

// The name as the environment spells it: exactly as given where that exists, else in any letter case.
std::string spelledName(const TCHAR* name) {
    const std::string exact = platform::utf8(name);
    if (getenv(exact.c_str())) return exact;
    for (char** entry = environ; entry && *entry; ++entry) {
        const std::string_view variable(*entry);
        const std::string candidate(variable.substr(0, variable.find('=')));
        if (CString(candidate.c_str()).CompareNoCase(name) == 0) return candidate;
    }
    // A name that does not exist yet is created as the caller wrote it.
    return exact;
}

// A list of paths, taken apart at one separator and joined with the other.
template <class Piece, class Convert>
auto convertList(const Piece& list, auto from, auto to, Convert convert) {
    // "/bin:/opt" gives the converted "/bin", a semicolon and the converted "/opt". Empty pieces
    // are kept. For the last piece `end` is `npos`, and `substr` cuts the huge count to what is
    // left.
    decltype(convert(list)) result;
    for (size_t start = 0;;) {
        const size_t end = list.find(from, start);
        result += convert(list.substr(start, end - start));
        if (end == list.npos) return result;
        result += to;
        start = end + 1;
    }
}

// What the system records of the user; empty if it does not know him.
std::string recordOfUser(char* passwd::* field) {
    passwd record;
    passwd* found = nullptr;
    std::vector<char> texts(1024);
    // The strings of the record lie in `texts`. ERANGE means that they did not fit, so the room
    // doubles from 1024 and the call is repeated.
    while (getpwuid_r(getuid(), &record, texts.data(), texts.size(), &found) == ERANGE)
        texts.resize(texts.size() * 2);
    return found ? record.*field : "";
}

const std::string& homeFolder() {
    // Settled once: a later change of HOME has no effect. An empty HOME counts as missing.
    static const NeverDestroyed<std::string> folder([] {
        const char* const home = getenv("HOME");
        return home && *home ? home : recordOfUser(&passwd::pw_dir);
    }());
    return *folder;
}

bool makeFolders(const std::string& path, mode_t mode) {
    // Starts at 1 to skip the leading slash; "/a/b" makes "/a" and then "/a/b". Failures of
    // `mkdir` are ignored, since a folder may exist already, and the final `stat` decides. The
    // mode applies to new folders only.
    for (size_t end = path.find('/', 1); end != path.npos; end = path.find('/', end + 1))
        mkdir(path.substr(0, end).c_str(), mode);
    mkdir(path.c_str(), mode);
    struct stat status;
    return stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

// Fixed names are written there, so it must not be one that other users share.
std::string makePrivateTemporaryFolder() {
    const std::string path = "/tmp/ostin-" + std::to_string(geteuid());
    mkdir(path.c_str(), 0700);
    struct stat status;
    // `lstat` does not follow a link, so one in this place is not accepted. The folder must belong
    // to the effective user and give no rights to group or others; otherwise one below the state
    // folder is used.
    if (lstat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == geteuid() &&
        !(status.st_mode & 077))
        return path;
    const std::string substitute = platform::stateFolder() + "/Temp";
    makeFolders(substitute, 0700);
    return substitute;
}

// After `su`, variables may name a folder of another user.
bool isWritableFolder(const std::string& path) {
    const std::string native = platform::toNative(CString(path.c_str()));
    // `eaccess` tests with the effective user, unlike `access`. The added slash makes it fail for
    // anything but a folder.
    return !native.empty() && eaccess((native + "/").c_str(), W_OK | X_OK) == 0;
}

// Where the desktop has it, if that is there: XDG_DOCUMENTS_DIR="$HOME/Dokumente" in its settings.
std::string documentsFolder() {
    constexpr std::string_view key = "XDG_DOCUMENTS_DIR=\"", home = "$HOME";
    std::string folder = homeFolder() + "/Documents";
    std::ifstream settings(homeFolder() + "/.config/user-dirs.dirs");
    for (std::string line; std::getline(settings, line);) {
        if (!line.starts_with(key)) continue;
        // The key has 19 characters. For "$HOME/Dokumente" the closing quote is at 34, which
        // leaves 15 characters. Without a closing quote the rest of the line is taken.
        std::string value = line.substr(key.size(), line.find('"', key.size()) - key.size());
        if (value.starts_with(home)) value.replace(0, home.size(), homeFolder());
        while (value.size() > 1 && value.ends_with('/')) value.pop_back();
        // A relative or missing folder is passed over and the earlier choice stays. Of several
        // usable lines the last one wins.
        if (value.starts_with('/') && access(value.c_str(), F_OK) == 0) folder = value;
    }
    return folder;
}

std::string allUsersFolder() {
    const char* const chosen = getenv("PLATFORM_STATE");
    const bool isChosen = chosen && *chosen;
    const std::string ofSystem = "/var/lib/Ostin"; // an administrator has made it
    // A folder set in PLATFORM_STATE takes precedence over the one of the system.
    return !isChosen && access((ofSystem + "/").c_str(), X_OK) == 0 ? ofSystem
                                                                    : platform::stateFolder() + "/AllUsers";
}

} // namespace

BOOL GetEnvironmentVariableW(const TCHAR* name, CString& value) {
    std::unique_lock lock(s_environment);
    const std::string spelled = spelledName(name);
    const bool isTemporary = _wcsicmp(name, u"TEMP") == 0 || _wcsicmp(name, u"TMP") == 0;
    const char* const found = getenv(spelled.c_str());
    if (isTemporary && (!found || !*found)) {
        // `usableTemporaryFolder` locks the same mutex, which is not recursive.
        lock.unlock();
        value = platform::usableTemporaryFolder();
        return true;
    }
    // An empty variable other than the temporary ones is found, with an empty value.
    if (!found) return false;
    // Compares the spelling in the environment, so a request for "path" that found PATH is
    // converted too.
    if (spelled == "PATH")
        value = convertList(std::string(found), ':', u';', platform::fromNative);
    else
        value = isTemporary ? platform::fromNative(found) : CString(found);
    return true;
}

BOOL SetEnvironmentVariableW(const TCHAR* name, const TCHAR* value) {
    const std::lock_guard lock(s_environment);
    const std::string spelled = spelledName(name);
    // A null value removes the variable, while an empty one sets it to nothing.
    if (!value) return unsetenv(spelled.c_str()) == 0;
    const auto native = [](const std::u16string& path) { return platform::toNative(path.c_str()); };
    const std::string text =
        spelled == "PATH" ? convertList(std::u16string(value), u';', ':', native) : platform::utf8(value);
    return setenv(spelled.c_str(), text.c_str(), 1) == 0;
}

CString ExpandEnvironmentStringsW(const TCHAR* text) {
    CString expanded;
    for (const TCHAR* rest = text; *rest;) {
        const TCHAR* const end = *rest == u'%' ? wcschr(rest + 1, u'%') : nullptr;
        CString value;
        // Where no variable is found, only the percent sign is copied, and its partner can open
        // the next name: in "%x%TEMP%" with no variable x, "%x" stays and "%TEMP%" is expanded.
        // Inserted values are not expanded again.
        if (end && GetEnvironmentVariableW(CString(rest + 1, int(end - rest - 1)), value)) {
            expanded += value;
            rest = end + 1;
        } else {
            expanded += *rest++;
        }
    }
    return expanded;
}

BOOL SHGetSpecialFolderPathW(CString& path, int folder, BOOL create) {
    std::string native;
    switch (folder) {
    case CSIDL_PERSONAL:
        native = documentsFolder();
        break;
    case CSIDL_APPDATA:
        native = platform::stateFolder() + "/Roaming";
        break;
    case CSIDL_LOCAL_APPDATA:
        native = platform::stateFolder() + "/Local";
        break;
    case CSIDL_COMMON_APPDATA:
        native = allUsersFolder();
        break;
    case CSIDL_PROGRAM_FILES_COMMON:
        native = "/usr/share";
        break;
    default:
        return false;
    }
    // With `create` the folder is made if necessary; without it, a missing one is a failure.
    if (create ? !makeFolders(native, 0700) : access(native.c_str(), F_OK) != 0) return false;
    path = platform::fromNative(native);
    return true;
}

CString GetSystemDirectoryW() { return u"C:\\usr\\lib"; }
CString GetWindowsDirectoryW() { return u"C:\\usr"; }

CString GetUserNameW() {
    const std::string name = recordOfUser(&passwd::pw_name);
    // A user without a record is named by his number.
    return CString((name.empty() ? std::to_string(getuid()) : name).c_str());
}

CString GetComputerNameW() {
    char name[256] = "";
    // One byte less than the array has, which is filled with zeros, so even a name that is cut off
    // stays terminated.
    gethostname(name, sizeof name - 1);
    return CString(name);
}

CString platform::usableTemporaryFolder() {
    const SecretWork work; // the search passes by variables that hold passwords
    std::vector<std::string> chosen;
    { // Whoever asks for a variable does not wait for the server of a folder.
        const std::lock_guard lock(s_environment);
        // The order is the preference: the first of these that names a writable folder is used.
        for (const std::string& name : {spelledName(u"TMP"), std::string("TEMP"), std::string("TMPDIR")})
            if (const char* const folder = getenv(name.c_str())) chosen.push_back(folder);
    }
    for (const std::string& folder : chosen)
        if (isWritableFolder(folder)) return fromNative(folder);
    return fromNative(makePrivateTemporaryFolder()); // each time, since systems remove old folders from /tmp
}

const std::string& platform::stateFolder() {
    static const NeverDestroyed<std::string> folder([] {
        const char* const chosen = getenv("PLATFORM_STATE");
        const std::string path = chosen && *chosen ? chosen : homeFolder() + "/.local/share/Ostin";
        makeFolders(path, 0700);
        return path;
    }());
    return *folder;
}
