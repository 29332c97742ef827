/*
 * Runs work on the calling thread, after entering the main channel if there was one when the task
 * was made, and leaves its exceptions to the record that copies share.
 */
#include "Bedrock/Tasks/Parallel/ChannelSwitchingTask.h"

#include "Bedrock/Tasks/Timing/CostAccumulation.h"

namespace Mux {

Channel* (*ChannelSwitchingTask::s_enterMainChannel)() = nullptr;

ChannelSwitchingTask::ChannelSwitchingTask(AArchive* archive) : m_archive(archive) {
    if (archive) m_exceptions->propagationPolicy(ExceptionPropagationPolicy::Record);
}

Err ChannelSwitchingTask::executeRuntimeTask(Err ifUnfinished, const std::function<void()>& work,
                                             const std::function<void()>& onCrash) const {
    if (m_homeChannel) s_enterMainChannel();
    return m_exceptions->structuredTry(work, onCrash, ifUnfinished);
}

Err ChannelSwitchingTask::executeRuntimeTask(Err ifUnfinished, CostAccumulator& cost,
                                             const std::function<void()>& work,
                                             const std::function<void()>& onCrash) const {
    // Opened first, so that entering the channel falls within the scope too.
    const ThreadTaskScope scope(cost);
    return executeRuntimeTask(ifUnfinished, work, onCrash);
}

} // namespace Mux
