// What parallel work takes along from the thread that describes it to the threads that run it: the home
// channel, the archive that it is done for, and the record of its exceptions. Copies are the same task: they
// share that record.
#pragma once

#include "Bedrock/Tasks/Pool/ExceptionPropagation.h"

class CostAccumulator;

namespace Mux {

class Channel;

class ChannelSwitchingTask {
public:
    // With an archive, exceptions of the work are recorded; without one they leave it.
    explicit ChannelSwitchingTask(AArchive* archive);
    virtual ~ChannelSwitchingTask() = default;

    // Runs `work` on the calling thread. The result is that of `ExceptionPropagation::structuredTry`.
    Err executeRuntimeTask(Err ifUnfinished, const std::function<void()>& work,
                           const std::function<void()>& onCrash) const;
    Err executeRuntimeTask(Err ifUnfinished, CostAccumulator& cost, const std::function<void()>& work,
                           const std::function<void()>& onCrash) const;

    const std::shared_ptr<ExceptionPropagation>& ep() const { return m_exceptions; }
    ExceptionCache& xcache() const { return m_exceptions->xcache(); }
    int numFatalExceptions() const { return xcache().numFatalExceptions(); }
    std::atomic<UInt64>& interruptions() const { return xcache().interruptions(); }
    AArchive* referenceAArchive() const { return m_archive; }
    // The main channel when the task was made, for a Mux::ChannelAccess; null if there was none.
    Channel* homeChannel() const { return m_homeChannel; }

    // Returns the main channel, or null if there is none. The calling thread gets its state for the channel,
    // so that operations which need access to it may run there.
    static Channel* (*s_enterMainChannel)(); // filled by Wiring.cpp

protected:
    // Throws what the work has thrown on other threads: the first exception of all.
    void propagateExceptions() const { xcache().propagateExceptions(m_archive); }

private:
    Channel* m_homeChannel = s_enterMainChannel();
    std::shared_ptr<ExceptionPropagation> m_exceptions = std::make_shared<ExceptionPropagation>();
    AArchive* m_archive;
};

} // namespace Mux
