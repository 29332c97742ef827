#include "Platform/Faults/DumpDescriptors.h"

#include "Platform/Faults/Faults.h"

#include <atomic>
#include <fcntl.h>
#include <unistd.h>

namespace {

// The dump itself, the list of threads, the file of one thread, and one for whatever else.
struct Reserve {
    std::atomic<int> descriptors[4] = {-1, -1, -1, -1};
};
constinit Reserve g_reserve;

} // namespace

void platform::DumpDescriptors::keep() {
    for (std::atomic<int>& descriptor : g_reserve.descriptors) {
        if (descriptor >= 0) continue;
        const int former = descriptor.exchange(open("/dev/null", O_RDONLY | O_CLOEXEC));
        if (former >= 0) close(former);
    }
}

platform::DumpDescriptors::DumpDescriptors() {
    for (std::atomic<int>& descriptor : g_reserve.descriptors)
        if (const int kept = descriptor.exchange(-1); kept >= 0) close(kept);
}

// The end of a crash needs files as well.
platform::DumpDescriptors::~DumpDescriptors() {
    if (!isHandlingFatalFault()) keep();
}
