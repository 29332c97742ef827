/*
 * Keeps the session counts and times in the "Statistics" registry key of the current user, below
 * the registry root from the bootstrap info. The functions open that key through a short-lived
 * `Statistics`, which tests false when metrics are off or the root is empty. Closing and crashing
 * both lead to `recordUptimes`, which adds the process times to the stored sums and leaves this
 * session's elapsed time in `g_calendarUptime` for the report. Two atomic flags keep a session
 * from being closed or timed twice.
 */
#include "Bedrock/Managers/Sessions/SessionMetrics.h"

#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Diagnostics/Measures/Instrument.h"
#include "Platform/Files/Registry.h"

#include <atomic>
#include <cstring>

namespace {

constinit bool g_areMetricsNeeded = false;
// Set by the first counted close. A crash leaves it alone, so a session that crashes and is then
// closed counts in both ways.
constinit std::atomic<bool> g_isSessionOver = false;
constinit std::atomic<bool> g_areUptimesRecorded = false;
constinit std::atomic<Int64> g_calendarUptime = 0; // of this session

// The stored figures.
class Statistics {
public:
    Statistics() {
        const AString& root = bootstrapInfo().registryRoot;
        if (g_areMetricsNeeded && !root.isEmpty())
            RegCreateKeyExW(HKEY_CURRENT_USER, root + u"\\Statistics", KEY_READ | KEY_WRITE, &m_key);
    }
    Statistics(const Statistics&) = delete;
    Statistics& operator=(const Statistics&) = delete;
    ~Statistics() {
        if (m_key) RegCloseKey(m_key);
    }
    explicit operator bool() const { return m_key != nullptr; }

    // A value of another size counts as missing: four stored bytes read into an Int64 leave
    // `value` as the caller set it.
    template <class T> void read(const AString& name, T& value) const {
        std::string data;
        if (RegQueryValueExW(m_key, name, nullptr, &data) == ERROR_SUCCESS && data.size() == sizeof value)
            std::memcpy(&value, data.data(), sizeof value);
    }
    template <class T> T add(const AString& name, T amount) const {
        // Must live until the write is done. If two sessions both read 5, both would store 6 and
        // one count would be lost.
        const platform::RegistryUpdate update; // other sessions count too
        T value = 0;
        read(name, value);
        value += amount;
        // An int count is stored as a DWORD and an Int64 time as a QWORD, so that the size check
        // in `read` accepts it later.
        RegSetValueExW(m_key, name, sizeof value == 4 ? REG_DWORD : REG_QWORD, &value, sizeof value);
        return value;
    }

private:
    HKEY m_key = nullptr;
};

} // namespace

bool& SessionMetrics::areMetricsNeeded() { return g_areMetricsNeeded; }
bool SessionMetrics::isSessionOver() { return g_isSessionOver; }

void SessionMetrics::onStartedSession() { incrementMetricCount(u"SessionStart"); }

void SessionMetrics::onClosedSession() {
    // The order matters: a call while metrics are off must not use up the flag.
    if (!g_areMetricsNeeded || g_isSessionOver.exchange(true)) return;
    recordUptimes();
    incrementMetricCount(u"CleanClose");
}

void SessionMetrics::onCrashedSession() {
    // Comes first, as `recordUptimes` may return early and the crash has to count even so.
    incrementMetricCount(u"Count");
    recordUptimes();
}

void SessionMetrics::recordUptimes() {
    // The flag is taken before anything is measured, so concurrent callers cannot both add the
    // times.
    if (!g_areMetricsNeeded || g_areUptimesRecorded.exchange(true)) return;
    Int64 creation, exit, kernel, user;
    if (!Instrument::getProcessTimes(&creation, &exit, &kernel, &user)) return;
    const Statistics statistics;
    if (!statistics) return;
    statistics.add(u"CpuUptime", kernel + user);
    // The process still runs, so its age is taken from the clock and `exit` is not used. A clock
    // that was set back can make the result negative, which must not reduce the sum.
    g_calendarUptime = Instrument::getSystemTime() - creation;
    if (g_calendarUptime > 0) statistics.add(u"CalendarUptime", g_calendarUptime.load());
}

int SessionMetrics::incrementMetricCount(const AString& name) {
    const Statistics statistics;
    return statistics ? statistics.add(name, 1) : 0;
}

int SessionMetrics::getMetricCount(const AString& name) {
    int count = 0;
    if (const Statistics statistics; statistics) statistics.read(name, count);
    return count;
}

bool SessionMetrics::getUptimes(Int64& processor, Int64& calendar) {
    const Statistics statistics;
    if (!statistics) return false;
    statistics.read(u"CpuUptime", processor);
    statistics.read(u"CalendarUptime", calendar);
    return true;
}

void SessionMetrics::getCrashStatistics(int* crashes, Int64* processor, Int64* calendar) {
    if (!g_areMetricsNeeded) return;
    getUptimes(*processor, *calendar);
    *crashes = getMetricCount(u"Count");
}

bool SessionMetrics::getSessionCountStrings(AString* started, AString* closed, AString* calendar) {
    if (!g_areMetricsNeeded) return false;
    started->format("%d", getMetricCount(u"SessionStart"));
    closed->format("%d", getMetricCount(u"CleanClose"));
    calendar->format("%I64i", g_calendarUptime.load());
    return true;
}

bool SessionMetrics::getUptimeValueStrings(AString* processor, AString* calendar) {
    // Brings this session into the sums before they are read. A later close or crash then adds no
    // time.
    recordUptimes();
    Int64 processorTime = 0, calendarTime = 0;
    if (!getUptimes(processorTime, calendarTime)) return false;
    if (processorTime) processor->format("%I64i", processorTime);
    if (calendarTime) calendar->format("%I64i", calendarTime);
    return true;
}
