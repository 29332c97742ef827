// The libraries of the process that are loaded by name, and those whose files are read ahead of that.
// `ADynamicLinkLibrary` is how they are used.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Managers/Libraries/OstinBackgroundLoaderInterface.h"

#include <condition_variable>
#include <deque>
#include <future>
#include <map>
#include <mutex>
#include <optional>

class BroadcastManagerStateChange;

class ADynamicLinkLibraryMap final : public OstinBackgroundLoaderInterface {
public:
    static ADynamicLinkLibraryMap& instance();

    // Returns null if the library does not load and `mayFail` is set.
    HMODULE loadLibrary(const AString& name, bool mayFail);
    void freeLibrary(HMODULE module);

    void backgroundLoadLibrary(const AString& name) override;
    void awaitBackgroundLoad(const AString& name) override;
    // Drops the pending reads and waits for the running ones. Later requests are ignored.
    void terminateBackgroundLoading();

private:
    class BackgroundLoader;

    // A name, in any letter case, and who uses it. Two names may lead to one module.
    struct Entry {
        HMODULE module = nullptr;
        int users = 0;
        std::shared_future<void> isRead;
    };
    // Destroying the record releases the threads that wait for the file, whatever the outcome of the read.
    struct Reading {
        AString path;
        std::promise<void> isRead;
    };
    HMODULE addUser(const AString& name, HMODULE loaded = nullptr);
    bool queueReading(const AString& name, const AString& path,
                      int disk); // true when the disk needs a loader
    std::optional<Reading> nextReading(int disk);
    void dropReadings(int disk);

    // Never held while a library is loaded or unloaded: its own initialisers load others.
    std::mutex m_lock;
    vmk::Map<AString, Entry> m_entries;
    std::map<int, std::deque<Reading>> m_readings; // of each disk that has a loader at work
    std::condition_variable m_loaderHasEnded;
    bool m_isTerminated = false;
};

// Ends the reading when the managers end.
class ReceiverForTerminatingBackgroundLoading
    : public Published<ReceiverForTerminatingBackgroundLoading, Manage> {
public:
    const char* getManagerName() const override { return "ReceiverForTerminatingBackgroundLoading"; }
    static void establishPrecursors();
    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast);
};
