/*
 * Turns a list of stages into a TBB pipeline and runs it to the end. Each stage becomes a filter
 * that settles its mode with the controller, opens a cost scope and runs the stage's function as a
 * runtime task. The filters of a run share a failure flag: a stage whose exception is recorded
 * puts a marker in the item's place, later stages pass the marker on, and the first stage stops
 * the stream.
 */
#include "Bedrock/Tasks/Parallel/PipelineController.h"

#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Bedrock/Tasks/Parallel/ThreadPoolMonitor.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"
#include "Bedrock/Tasks/Timing/ManageCostAccumulation.h"

#include <algorithm>
#include <tbb/parallel_pipeline.h>

namespace {

// Goes through the remaining stages in the place of an item whose stage threw.
char g_failedItem;

class PipelineFilter {
public:
    PipelineFilter(const PipelineController& controller, const PipelineStageSpec& stage,
                   std::atomic<bool>& hasFailed)
        : m_controller(&controller), m_stage(&stage), m_hasFailed(&hasFailed), m_mode(stage.mode) {
        controller.adjustFilterMode(m_mode);
        // Needs the adjusted mode. A serial stage counts as parallel too where the controller
        // allows parallel work and its own ordering is out of order.
        m_countsAsParallel =
            isParallel() || (controller.okForParallel() &&
                             controller.getOrderingCharacteristic() == PipelineFilterMode::SerialOutOfOrder);
    }

    bool isParallel() const { return m_mode == PipelineFilterMode::Parallel; }
    tbb::filter_mode mode() const {
        return isParallel()                                     ? tbb::filter_mode::parallel
               : m_mode == PipelineFilterMode::SerialOutOfOrder ? tbb::filter_mode::serial_out_of_order
                                                                : tbb::filter_mode::serial_in_order;
    }

    void* operator()(void* item) const {
        if (item == &g_failedItem) return item;
        ThreadPoolMonitor::tagSchedulerThread();
        const ThreadTaskScope scope(*m_stage->costAccumulator, m_countsAsParallel);
        // Stays the marker unless the function returns, which is how a recorded exception is
        // noticed.
        void* result = &g_failedItem;
        m_controller->executeRuntimeTask(Err::Success, [&] { result = m_stage->function(item); }, {});
        if (result == &g_failedItem) *m_hasFailed = true;
        return result;
    }
    // The first stage.
    void* operator()(tbb::flow_control& flow) const {
        // A failure in any stage ends the stream here just as a null from the function does.
        void* const item = *m_hasFailed ? nullptr : (*this)(static_cast<void*>(nullptr));
        if (item && item != &g_failedItem) return item;
        flow.stop();
        return nullptr;
    }

private:
    const PipelineController* m_controller;
    const PipelineStageSpec* m_stage;
    std::atomic<bool>* m_hasFailed; // any stage of this run
    PipelineFilterMode m_mode;
    bool m_countsAsParallel;
};

} // namespace

PipelineController::PipelineController(ThreadMonitor& monitor, AArchive* archive)
    : ChannelSwitchingTask(archive), m_monitor(monitor) {
    monitor.refreshPrivateProfileSettings(false);
}

// ParallelIfAllowed falls back to the controller's ordering when parallel work is not allowed;
// ControllerOrdering takes it at once, and the other modes pass unchanged.
void PipelineController::adjustFilterMode(PipelineFilterMode& mode) const {
    if (mode == PipelineFilterMode::ParallelIfAllowed && okForParallel())
        mode = PipelineFilterMode::Parallel;
    else if (mode == PipelineFilterMode::ParallelIfAllowed || mode == PipelineFilterMode::ControllerOrdering)
        mode = getOrderingCharacteristic();
}

void PipelineController::runPipelineFromSpec(const PipelineSpec& spec) {
    std::atomic<bool> hasFailed = false;
    // Filled before the chain is built, because the lambdas below hold references to its elements,
    // which growth would move.
    std::vector<PipelineFilter> filters;
    for (const PipelineStageSpec& stage : spec.stagespecs())
        filters.emplace_back(spec.controller(), stage, hasFailed);
    const bool isParallel =
        std::any_of(filters.begin(), filters.end(), std::mem_fn(&PipelineFilter::isParallel));
    ++(isParallel ? _countParallel : _countSerial)();
    if (filters.empty()) return;

    tbb::filter<void, void*> chain = tbb::make_filter<void, void*>(
        filters[0].mode(), [&first = filters[0]](tbb::flow_control& flow) { return first(flow); });
    for (std::size_t i = 1; i < filters.size(); ++i)
        chain &= tbb::make_filter<void*, void*>(filters[i].mode(),
                                                [&filter = filters[i]](void* item) { return filter(item); });
    // Swallows the last stage's result, since a complete pipeline must run from void to void.
    const auto end = tbb::make_filter<void*, void>(tbb::filter_mode::parallel, [](void*) {});
    // With no parallel stage, one item at a time goes through the whole chain; otherwise the
    // controller sets the limit, such as 8 for the expansion monitor's default.
    tbb::parallel_pipeline(isParallel ? spec.controller().getInFlightCharacteristic() : 1, chain & end);
    ManageCostAccumulation::singleton().addUp();
}
