/*
 * Launches a task from its own constructor once the object is complete, and lets a waiter run the
 * work if no launch has completed it.
 */
#include "Bedrock/Tasks/Pool/BackgroundTask.h"

#include "Bedrock/Tasks/Timing/CostAccumulation.h"

#include <chrono>
#include <thread>

void Initialisable::CheckForInitialise() {
    // While a base constructor runs, typeid gives that base's type, so its call does nothing.
    // Launching then could reach the still pure executeTask.
    if (typeid(*this) == m_completeType) Initialise();
}

BackgroundTask::BackgroundTask(bool executeTaskImmediatelyWhenDisabled, bool disabled,
                               unsigned delayInMilliseconds)
    : m_isDisabled(disabled), m_executeTaskImmediatelyWhenDisabled(executeTaskImmediatelyWhenDisabled),
      m_delay(delayInMilliseconds) {
    CheckForInitialise();
}

void BackgroundTask::Initialise() {
    if (!m_isDisabled)
        tryLaunchBackgroundThread();
    else if (m_executeTaskImmediatelyWhenDisabled)
        launchSameThread();
}

unsigned BackgroundTask::produceResults() {
    if (m_delay) std::this_thread::sleep_for(std::chrono::milliseconds(m_delay));
    executeTask();
    m_isCompleted = true;
    return 0;
}

CostAccumulator& BackgroundTask::getCostAccumulator() const { return costAccumulator<"bBackgroundTask">(); }

void BackgroundTask::waitTillTaskCompleted() {
    awaitResults();
    const std::lock_guard lock(m_catchingUp);
    // Checked under the lock, so a second waiter finds the first one's work completed.
    if (!m_isCompleted) launchSameThread();
}
