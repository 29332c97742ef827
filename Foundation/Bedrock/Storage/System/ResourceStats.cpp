/*
 * Counts the graphics objects and windows of the process and reports them as a journal line or as
 * fractions of a common capacity. Both functions take their numbers from `count()`, which refuses
 * a nested call on the same thread.
 */
#include "Bedrock/Storage/System/ResourceStats.h"

#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Platform/Graphics/GdiObject.h"
#include "Platform/Threads/Messages.h"

#include <optional>

namespace {

constexpr int capacity = 10'000;

struct Counts {
    int gdi, user;
};

// A report of a failure inside the counting may ask for the counts again.
std::optional<Counts> count() {
    // One flag per thread, so counting on one thread does not make another fail. Without it, a
    // report made during the counting could recurse without end.
    static constinit thread_local bool s_isCounting = false;
    if (s_isCounting) return std::nullopt;
    const TemporaryValueSetter<bool> counting(s_isCounting, true);
    return Counts{platform::liveGdiObjectCount(), platform::liveWindowCount()};
}

} // namespace

Err SysUtil::fyiGUIResourceStats() {
    const std::optional<Counts> counts = count();
    if (!counts) return Err::AlreadyRunning;
    FYI::fyiComment(AString().format("GUI Resource Usage GDI: Avail %I32d, Used %I32d, User: Used %I32d",
                                     capacity - counts->gdi, counts->gdi, counts->user));
    return Err::Success;
}

Err SysUtil::getGDIAndUserObjectUsagesOverCapacity(double* gdi, double* user) {
    const std::optional<Counts> counts = count();
    // A failure reads as a full process, not an empty one.
    if (gdi) *gdi = counts ? double(counts->gdi) / capacity : 1;
    if (user) *user = counts ? double(counts->user) / capacity : 1;
    if (counts) return Err::Success;
    dbgWarn("Could not obtain valid GUI resource counts");
    return Err::Failure;
}
