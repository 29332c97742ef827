#include "Platform/System/ChildProcess.h"

#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Base/Utf8.h"
#include "Platform/Files/Paths.h"

#include <cerrno>
#include <csignal>
#include <mutex>
#include <spawn.h>
#include <string>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

bool isBlank(TCHAR unit) { return unit == u' ' || unit == u'\t'; }

// Reads one word and moves `rest` behind it.
CString takeWord(const TCHAR*& rest, bool hasEscapes) {
    CString word;
    bool isQuoted = false;
    while (*rest && (isQuoted || !isBlank(*rest))) {
        int backslashes = 0;
        while (hasEscapes && rest[backslashes] == u'\\') ++backslashes;
        if (rest[backslashes] == u'"') {
            word += CString(u'\\', backslashes / 2);
            if (backslashes % 2)
                word += u'"';
            else
                isQuoted = !isQuoted;
            rest += backslashes + 1;
        } else {
            word += *rest++;
        }
    }
    return word;
}

// Each open document holds several files, more than the usual limit has room for. Other programs may rely on
// that limit, and get it back.
rlimit g_usualFileLimit;

[[gnu::constructor]] void raiseFileLimit() {
    getrlimit(RLIMIT_NOFILE, &g_usualFileLimit);
    const rlimit highest = {g_usualFileLimit.rlim_max, g_usualFileLimit.rlim_max};
    setrlimit(RLIMIT_NOFILE, &highest);
}

// Children that nobody waits for stay in the system's table until they are asked for their exit code.
void collectLater(pid_t child) {
    static constinit std::mutex s_mutex;
    const std::unique_lock lock(s_mutex, std::try_to_lock); // its holder may have crashed
    if (!lock) return;
    static NeverDestroyed<std::vector<pid_t>> running;
    running->push_back(child);
    std::erase_if(*running, [](pid_t id) { return waitpid(id, nullptr, WNOHANG) != 0; });
}

} // namespace

std::vector<CString> CommandLineToArgvW(const TCHAR* commandLine) {
    std::vector<CString> words;
    for (const TCHAR* rest = commandLine;;) {
        while (isBlank(*rest)) ++rest;
        if (!*rest) return words;
        words.push_back(takeWord(rest, /*hasEscapes=*/!words.empty()));
    }
}

namespace platform {

ChildProcess::ChildProcess(const TCHAR* program, const std::vector<CString>& arguments) {
    std::vector<std::string> texts;
    for (const CString& argument : arguments) texts.push_back(utf8(argument.GetString()));
    std::vector<char*> pointers;
    for (std::string& text : texts) pointers.push_back(text.data());
    pointers.push_back(nullptr);
    const std::string path = toNative(program);

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);

    // A crash handler runs with signals blocked, which the child must not inherit.
    sigset_t none, all;
    sigemptyset(&none);
    sigfillset(&all);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setsigmask(&attributes, &none);
    posix_spawnattr_setsigdefault(&attributes, &all);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);

    if (posix_spawn(&m_id, path.c_str(), &files, &attributes, pointers.data(), environ) != 0) m_id = 0;
    if (isStarted()) prlimit(m_id, RLIMIT_NOFILE, &g_usualFileLimit, nullptr);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);
}

ChildProcess::~ChildProcess() {
    try {
        if (isStarted() && !m_hasEnded) collectLater(m_id);
    } catch (const std::bad_alloc&) { // it stays in the table until this process ends
    }
}

std::optional<int> ChildProcess::wait() {
    if (!isStarted() || m_hasEnded) return std::nullopt;
    m_hasEnded = true;
    int status = 0;
    while (waitpid(m_id, &status, 0) < 0)
        if (errno != EINTR) return std::nullopt;
    return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}

} // namespace platform
