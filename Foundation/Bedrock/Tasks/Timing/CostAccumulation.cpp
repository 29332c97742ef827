/*
 * Keeps a registry of cost accumulators, adds up what is booked to them and writes a summary line
 * for those that have run. An accumulator enters the registry when constructed and leaves it when
 * destroyed, both under the registry's mutex. ThreadTaskScope makes one of them current for a
 * scope and broadcasts the task's start and end.
 */
#include "Bedrock/Tasks/Timing/CostAccumulation.h"

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Diagnostics/Measures/Samples.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Tasks/Threads/ManageTasking.h"
#include "Bedrock/Tasks/Timing/ManageCostAccumulation.h"
#include "Platform/Base/IgnoreFailure.h"
#include "Platform/Base/NeverDestroyed.h"

#include <cmath>
#include <mutex>

using Tasking::EnterOrLeave;
using Tasking::TransitionKind;

namespace {

// Never destroyed: accumulators of other libraries come and go at any time.
struct Registry {
    std::mutex mutex;
    std::vector<const CostAccumulator*> accumulators;
};

Registry& registry() {
    // Created on first use, so accumulators with static storage can register in whatever order
    // they are initialized.
    static NeverDestroyed<Registry> all;
    return *all;
}

} // namespace

CostDataType& CostDataType::operator+=(const CostDataType& other) {
    m_selfTicks += other.m_selfTicks;
    m_rollupTicks += other.m_rollupTicks;
    m_serialExecutions += other.m_serialExecutions;
    m_parallelExecutions += other.m_parallelExecutions;
    m_unhandledExceptions += other.m_unhandledExceptions;
    return *this;
}

CostAccumulator::CostAccumulator(const char* name) : m_name(name) {
    const std::lock_guard lock(registry().mutex);
    registry().accumulators.push_back(this);
}

CostAccumulator::~CostAccumulator() {
    {
        const std::lock_guard lock(registry().mutex);
        std::erase(registry().accumulators, this);
    }
    // Called after the registry's mutex is released, and only if a manager exists, as an
    // accumulator may go when there is none.
    if (ManageCostAccumulation* const manager = ManageCostAccumulation::singletonIfExists())
        manager->forget(*this);
}

CostAccumulator& CostAccumulator::operator+=(const CostDataType& cost) {
    m_total += cost;
    return *this;
}

AString CostAccumulator::getExecutionSummary() const {
    const unsigned parallel = m_total.parallelExecutions();
    const unsigned executions = m_total.serialExecutions() + parallel;
    // The empty text makes reportAll() skip the accumulator and keeps the averages below from
    // dividing by zero.
    if (executions == 0) return {};
    AString summary;
    summary.format("exec=%6d (parallel=%6d) %s", executions, parallel,
                   m_total.unhandledExceptions() ? "*" : " ");
    if (m_name[0] == 'b') return summary;

    const double self = ticksToSeconds(m_total.selfTicks()), rollup = ticksToSeconds(m_total.rollupTicks());
    summary += AString().format(" self= %11.6f sec (avg= %6.3f)", self, self / executions);
    // With 2 s of self time, the rollup appears once it differs by more than 0.002 s.
    if (std::abs(self - rollup) > 0.001 * self)
        summary += AString().format(" rollup=%11.6f (avg= %6.3f)", rollup, rollup / executions);
    return summary;
}

void CostAccumulator::reportAll() {
    vmk::Map<AString, AString> summaries;
    {
        // Held only while the summaries are gathered; the output follows without the lock.
        const std::lock_guard lock(registry().mutex);
        for (const CostAccumulator* const accumulator : registry().accumulators) {
            const AString summary = accumulator->getExecutionSummary();
            if (!summary.isEmpty()) summaries[accumulator->getTaskName()] = summary;
        }
    }
    for (const auto& [name, summary] : summaries) FYI::fyiComment(AString().format("%30s %s", name, summary));
}

// The accumulator is handed to m_current before the Enter broadcast. Leave is broadcast in the
// destructor's body, which runs before the members are destroyed.
ThreadTaskScope::ThreadTaskScope(CostAccumulator& accumulator, unsigned scopeNumber)
    : TaskScope(scopeNumber), m_current(*tasking().pushpopCostAccumulator(), &accumulator) {
    ManageCostAccumulation::singleton().local(); // a thread that has none is notified of no task
    m_transition.broadcastTransition(TransitionKind::Task, EnterOrLeave::Enter);
}

// An exception that escaped from a destructor would terminate the program, so a failing broadcast
// is contained here.
ThreadTaskScope::~ThreadTaskScope() {
    // A service that fails does not keep the task from ending.
    ignoreFailure([&] { m_transition.broadcastTransition(TransitionKind::Task, EnterOrLeave::Leave); });
}
