/*
 * Passes the events of all providers to one sink, which they share together with its level.
 */
#include "Platform/Faults/Tracing.h"

#include <atomic>

namespace platform {

namespace {
constinit std::atomic<TraceSink> g_sink = nullptr;
constinit std::atomic<int> g_level = 0;
} // namespace

bool TraceProvider::isEnabled(int level) const { return level <= g_level; }

void TraceProvider::write(int level, const char* event, std::initializer_list<TraceField> fields) const {
    // Loaded once, so that a setTraceSink(nullptr) on another thread cannot come between the test
    // and the call.
    const TraceSink sink = g_sink;
    if (sink && isEnabled(level)) sink(*this, level, event, fields);
}

void setTraceSink(TraceSink sink, int level) {
    g_sink = sink;
    g_level = sink ? level : 0;
}

} // namespace platform
