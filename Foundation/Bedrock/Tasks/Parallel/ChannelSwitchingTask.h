// What parallel work takes along from the thread that describes it to the threads that run it: the archive
// that it is done for, and the record of its exceptions. Copies are the same task: they share that record.
#pragma once

#include "Bedrock/Tasks/Pool/ExceptionPropagation.h"

class CostAccumulator;

namespace Mux {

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

protected:
    // Throws what the work has thrown on other threads: the first exception of all.
    void propagateExceptions() const { xcache().propagateExceptions(m_archive); }

private:
    std::shared_ptr<ExceptionPropagation> m_exceptions = std::make_shared<ExceptionPropagation>();
    AArchive* m_archive;
};

} // namespace Mux
