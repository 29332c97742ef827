// Expanding elements of 4 KB from eight files through the compaction pipeline, with one and two stages, on
// one thread and on eight. The measure is the ratio to the run on one thread.
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Mux/Marshalling/CompactPipelineController.h"
#include "Bedrock/Mux/Marshalling/SerializationBedrock.h"
#include "Bedrock/Mux/Marshalling/SerializationRoster.h"
#include "Bedrock/Mux/Objects/ChannelAccess.h"
#include "Bedrock/Mux/Objects/CoPart.h"
#include "Bedrock/Mux/Objects/Instance.h"
#include "Bedrock/Mux/Objects/StoragePlex.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Threads/TaskingServices.h"

#include <benchmark/benchmark.h>
#include <tbb/task_arena.h>

// Stores one slab 10,000 times in compact memory and times how fast the pipeline expands all of
// them. The preparation goes in a fixed order: a document with a cached roster, a serializer bound
// to the document's co-part, then the stored slabs, whose pointers are kept. Each timed pass
// engages the pipeline, enlists every pointer, closes the enlistment and runs the stages inside a
// task arena that limits the threads. The closure given to the pipeline does the expanding, one
// batch at a time.
class CompactedSlab : public AObject {
public:
    BEDROCK_PERSISTENT(CompactedSlab, AObject)

    Arr<AString> m_parameters;
    Arr<double> m_outline;
};

BEDROCK_DEFINE_PERSISTENT(CompactedSlab) {
    DD_ENTRY(m_parameters);
    DD_ENTRY(m_outline);
}

namespace {

constexpr int SlabCount = 10000;

// Fixes the constructor's argument at 1, so that the type can be made without arguments.
struct OneSlot : Mux::StoragePlex {
    OneSlot() : StoragePlex(1) {}
};

// The using declaration makes engageCaching public here, so that makeCachedDocument can call it.
struct CachingAccess : Mux::ChannelAccess {
    using ChannelAccess::engageCaching;
};

// Each call replaces the home, and with it the document of the call before.
Mux::Instance& makeCachedDocument() {
    // The same subtype is registered below and then passed to createInstance; the two must agree.
    constexpr Mux::SubType subType = Mux::subTypeOf(Mux::TypeId::Instance, 0);
    Mux::Instantiator<Mux::Instance> instances;
    Mux::Instantiator<Mux::CoPart> coParts;
    Mux::Instantiator<Mux::Roster, Mux::SerializationRoster> rosters;
    Mux::Instantiator<Mux::StoragePlex, OneSlot> storagePlexes;
    Mux::ChannelAccess::configureChannelAccess();
    Mux::registerInstantiator(subType, instances);
    Mux::registerInstantiator(Mux::SubType::InstanceCoPart, coParts);
    Mux::registerInstantiator(Mux::SubType::Roster, rosters);
    Mux::registerInstantiator(Mux::SubType::StoragePlex, storagePlexes);
    Mux::ChannelAccess::makeAHomeInCurrentThread();

    Mux::Instance* document = nullptr;
    Mux::ChannelAccess().createInstance(subType, /*templateSlot=*/0, &document);
    CachingAccess access;
    access.engageInstance(document);
    // The roster is reached through the document's co-part, so the document has to be created and
    // engaged first.
    access.engageCaching(document->coPart().getRoster(access), /*names=*/nullptr);
    return *document;
}

std::vector<CompactMemoryGenericPointer> storeSlabs(Mux::SerializationBedrock& serializer) {
    CompactedSlab slab;
    for (int i = 0; i < 40; ++i) slab.m_parameters.push_back("Fire rating: two hours");
    // 270 doubles take 2,160 bytes. The 40 strings of 22 characters add 1,760 at two bytes a
    // character, which brings the element to about 4 KB.
    slab.m_outline.resize(270);
    std::vector<CompactMemoryGenericPointer> stored;
    for (int i = 0; i < SlabCount; ++i) {
        // Slabs go round the accumulators in turn: slab 0 and slab AccumulatorCount both land in
        // the first. This spreads the work evenly over the files.
        serializer.selectLocatorByAccumulatorIndex(BYTE(i % CompactMemory::AccumulatorCount));
        stored.push_back(serializer.storeObjectIntoCompactDataSpace(&slab, *serializer.locator()));
    }
    return stored;
}

void compactPipeline(benchmark::State& state) {
    ManageThreadPool::singleton().onApplicationOpen();
    Mux::SerializationBedrock serializer;
    serializer.selectCoPart(makeCachedDocument().coPart());
    const std::vector<CompactMemoryGenericPointer> stored = storeSlabs(serializer);

    CompactPipelineController pipeline(ExpansionFlavor::ElementsOfOpeningView);
    pipeline.m_stageAccumulators = {&useProduceVisitBucketCostAccumulator(),
                                    &useConsumeVisitBucketCostAccumulator()};
    // Both stages are listed and the tail is cut off: argument 1 leaves just the produce stage, 2
    // keeps both.
    pipeline.m_stageAccumulators.shrink(int(state.range(0)));
    pipeline.m_closure = [&](CompactMemoryLocator& locator, Arr<CompactMemory::ToVisit>& batch) {
        // Batches may run on several threads at once, and selecting a locator changes the
        // serializer. Each call therefore works on its own copy and leaves the captured one as it
        // is.
        Mux::SerializationBedrock own = serializer;
        own.selectLocator(&locator);
        for (const CompactMemory::ToVisit& entry : batch) own.expand<CompactedSlab>(entry.pointer());
        return batch.size();
    };
    // The arena caps the threads that work on the pipeline, the calling one included, so with 1
    // the caller works alone.
    tbb::task_arena team(int(state.range(1)));
    const MultiThreadedScope scope;
    for (auto _ : state) {
        // The pointers are enlisted anew in every pass, and enlistment must be closed before the
        // pipeline runs. This part is timed too.
        pipeline.engagePipeline(serializer);
        for (const CompactMemoryGenericPointer& pointer : stored) pipeline.enlist(pointer);
        pipeline.finalizeEnlistmentAndReturnTotal();
        if (failed(team.execute([&] { return pipeline.runCompactPipeline(); })))
            return state.SkipWithError("not all elements were expanded");
    }
}
// Makes four runs, one for each pair of stages and threads. Processor time is summed over all
// threads of the process, so the speed-up shows in the real time.
BENCHMARK(compactPipeline)
    ->ArgNames({"stages", "threads"})
    ->ArgsProduct({{1, 2}, {1, 8}})
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

} // namespace
