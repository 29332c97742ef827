// Runs a stream of items through a sequence of stages, several items at once where the settings allow it. A
// derived controller describes the stages, runs them, and rethrows their exceptions:
//
//     void CompactPages::run() {
//         const auto read = [&](void*) { return nextPage(); };
//         PipelineSpec spec(*this);
//         spec.stagespecs() = {{PipelineFilterMode::SerialInOrder, readCost, read},
//                              {PipelineFilterMode::ParallelIfAllowed, packCost, pack},
//                              {PipelineFilterMode::SerialInOrder, writeCost, write}};
//         runPipelineFromSpec(spec);
//         propagateExceptions();
//     }
#pragma once

#include "Bedrock/Tasks/Parallel/ChannelSwitchingTask.h"
#include "Bedrock/Tasks/Parallel/ThreadMonitor.h"

#include <vector>

class PipelineController;

// A stage receives an item from the previous stage and returns the item for the next. The first stage
// receives null, and ends the stream by returning null.
struct PipelineStageSpec {
    using Function = std::function<void*(void*)>;
    PipelineStageSpec(PipelineFilterMode mode, CostAccumulator& cost, Function function)
        : mode(mode), costAccumulator(&cost), function(std::move(function)) {}

    PipelineFilterMode mode;
    CostAccumulator* costAccumulator;
    Function function;
};

class PipelineSpec {
public:
    explicit PipelineSpec(PipelineController& controller) : m_controller(controller) {}

    PipelineController& controller() const { return m_controller; }
    std::vector<PipelineStageSpec>& stagespecs() { return m_stages; }
    const std::vector<PipelineStageSpec>& stagespecs() const { return m_stages; }

private:
    PipelineController& m_controller;
    std::vector<PipelineStageSpec> m_stages;
};

class PipelineController : public Mux::ChannelSwitchingTask {
public:
    explicit PipelineController(ThreadMonitor& monitor, AArchive* archive = nullptr);

    virtual bool okForParallel() const { return m_monitor.okForParallel(); }
    virtual std::size_t getInFlightCharacteristic() const { return m_monitor.getInFlightCharacteristic(); }
    virtual PipelineFilterMode getOrderingCharacteristic() const {
        return m_monitor.getOrderingCharacteristic();
    }

    ThreadMonitor& monitor() const { return m_monitor; }
    // Puts a definite mode in the place of one that leaves the choice to the controller.
    void adjustFilterMode(PipelineFilterMode& mode) const;

protected:
    // Returns when the last item has left the last stage. An item whose stage throws goes no further, and the
    // first stage is not called again. Without an archive the exception comes out here; with one it is
    // recorded, for propagateExceptions(), and the items that are under way go on; call xcache().clear()
    // before the next run.
    void runPipelineFromSpec(const PipelineSpec& spec);

private:
    ThreadMonitor& m_monitor;
};
