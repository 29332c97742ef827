#include "Platform/Faults/CrashLog.h"

#include "Platform/Files/Descriptor.h"
#include "Platform/Files/Files.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

namespace {

// Once taken, it is never closed, only directed elsewhere: a crashing thread uses it without a lock, and the
// number must not become another file's.
constinit std::atomic<int> g_descriptor = -1;
constinit std::atomic<const char*> g_prefix = "";

// In one piece, so that it does not tear other lines.
void writeLine(int descriptor, std::string_view prefix, std::string_view line) {
    char text[4096];
    char* end = text;
    for (const std::string_view part : {prefix, line})
        end = std::copy_n(part.data(), std::min(part.size(), std::size_t(text + sizeof text - 1 - end)), end);
    std::replace(text, end, '\n', ' ');
    *end++ = '\n';
    [[maybe_unused]] const ssize_t written = write(descriptor, text, std::size_t(end - text));
}

} // namespace

void platform::setCrashLog(HANDLE file, const char* prefix) {
    if (!file && g_descriptor < 0) return;
    const Descriptor none(open("/dev/null", O_WRONLY | O_CLOEXEC));
    const int journal = file ? descriptorOf(file) : -1, target = journal < 0 ? none.get() : journal;
    g_prefix = prefix;
    if (g_descriptor >= 0)
        dup3(target, g_descriptor, O_CLOEXEC);
    else
        g_descriptor = fcntl(target, F_DUPFD_CLOEXEC, STDERR_FILENO + 1);
}

void platform::writeToCrashLog(std::string_view line) {
    if (g_descriptor >= 0) writeLine(g_descriptor, g_prefix.load(), line);
    pollfd terminal = {.fd = STDERR_FILENO, .events = POLLOUT, .revents = 0};
    if (poll(&terminal, 1, 0) == 1 && terminal.revents & POLLOUT) writeLine(STDERR_FILENO, "", line);
}
