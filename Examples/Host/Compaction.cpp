// Moves a model's walls out of memory into the compact store, and expands them again on worker threads.
#include "Host.h"
#include "SampleModel.h"

#include "Bedrock/Archive/Walks/ObjectSameness.h"
#include "Bedrock/Mux/Marshalling/CompactPipelineController.h"
#include "Bedrock/Mux/Marshalling/SerializationBedrock.h"
#include "Bedrock/Mux/Marshalling/SerializationRoster.h"
#include "Bedrock/Mux/Objects/ChannelAccess.h"
#include "Bedrock/Mux/Objects/CoPart.h"
#include "Bedrock/Mux/Objects/Instance.h"
#include "Bedrock/Mux/Objects/StoragePlex.h"
#include "Bedrock/Tasks/Threads/TaskingServices.h"

#include <cstdio>

namespace {

// Stores the walls of a building in compact form, destroys them, and lets worker threads rebuild
// them. makeHome registers the factories for the objects of the store; then a document is created,
// and its CoPart is given to the serializer. Each wall is enlisted in a pipeline together with its
// index, and the pipeline's closure puts the rebuilt wall back at that index. A second building,
// newly made, serves as the original to compare with.
constexpr Mux::SubType DocumentSubType = Mux::subTypeOf(Mux::TypeId::Instance, 0);

// One slot is enough, as only one document is created, in slot 0.
struct DocumentList : Mux::StoragePlex {
    DocumentList() : StoragePlex(/*slotCount=*/1) {}
};

struct DocumentAccess : Mux::ChannelAccess {
    void engage(Mux::Instance& document) {
        // The instance is engaged first, then the caching, which takes its roster from the
        // document's CoPart.
        engageInstance(&document);
        engageCaching(document.coPart().getRoster(*this), /*names=*/nullptr);
    }
};

void makeHome() {
    // Static, so that the factories outlive this function, which only registers them.
    static Mux::Instantiator<Mux::Instance> documents;
    static Mux::Instantiator<Mux::CoPart> coParts;
    static Mux::Instantiator<Mux::Roster, Mux::SerializationRoster> rosters;
    static Mux::Instantiator<Mux::StoragePlex, DocumentList> documentLists;
    Mux::ChannelAccess::configureChannelAccess();
    Mux::registerInstantiator(DocumentSubType, documents);
    Mux::registerInstantiator(Mux::SubType::InstanceCoPart, coParts);
    Mux::registerInstantiator(Mux::SubType::Roster, rosters);
    Mux::registerInstantiator(Mux::SubType::StoragePlex, documentLists);
    Mux::ChannelAccess::makeAHomeInCurrentThread();
}

// The storey stays in memory, and so does the material that the walls share.
void compactAndExpand(Building& building, Mux::SerializationBedrock& serializer) {
    Arr<Owner<BuildingElement>>& elements = building.m_elements;
    // Holds a reference of its own, so the material survives when the last wall that uses it is
    // destroyed.
    const RefPtr<Material> material = static_cast<Wall&>(*elements[1]).m_material;
    // Both are named before the first wall is stored. The closure's copies of the serializer carry
    // the selection along, so that rebuilt walls refer to the same two objects.
    serializer.selectExternalPointer(elements[0].get());
    serializer.selectExternalPointer(material.get());

    CompactPipelineController pipeline(ExpansionFlavor::ElementsOfOpeningView);
    pipeline.m_stageAccumulators = {&useProduceVisitBucketCostAccumulator(),
                                    &useConsumeVisitBucketCostAccumulator()};
    pipeline.m_closure = [&](CompactMemoryLocator& locator, Arr<CompactMemory::ToVisit>& batch) {
        // Batches may run on several threads at once, and choosing a locator changes the
        // serializer, so each batch works on a copy.
        Mux::SerializationBedrock own = serializer;
        own.selectLocator(&locator);
        // The first word is the index given to enlist: wall 3 returns to element 3. No two entries
        // share an index, so the threads write to different elements.
        for (const CompactMemory::ToVisit& entry : batch)
            elements[int(entry.words[0])] = own.expand<Wall>(entry.pointer());
        return batch.size();
    };
    pipeline.engagePipeline(serializer);

    UINT bytes = 0;
    // Element 0 is the storey, which stays.
    for (int i = 1; i < elements.size(); ++i) {
        // Deals the walls out in turn: with 4 accumulators, walls 1 to 5 would go to 1, 2, 3, 0
        // and 1.
        serializer.selectLocatorByAccumulatorIndex(BYTE(i % CompactMemory::AccumulatorCount));
        const auto stored =
            serializer.storeObjectIntoCompactDataSpace(elements[i].get(), *serializer.locator());
        // Only after the wall is stored. The element stays in the array, empty, so the indexes of
        // the others do not shift.
        elements[i].destroy();
        bytes += serializer.tempFilespaceUsage(stored);
        pipeline.enlist(stored, i);
    }
    // Ends the enlisting, which must be complete before the pipeline runs.
    std::printf("%d walls have left memory for %u bytes of temporary files.\n",
                int(pipeline.finalizeEnlistmentAndReturnTotal()), bytes);

    // Lasts until the function returns, and so covers the whole run of the pipeline.
    const MultiThreadedScope scope;
    // After a failure some elements may still be empty; clearing them all makes the comparison in
    // showCompaction fail plainly.
    if (failed(pipeline.runCompactPipeline())) elements.clear();
}

} // namespace

void showCompaction() {
    makeHome();
    Mux::Instance* document = nullptr;
    Mux::ChannelAccess().createInstance(DocumentSubType, /*templateSlot=*/0, &document);
    DocumentAccess().engage(*document);
    Mux::SerializationBedrock serializer;
    // Chosen before anything is stored, since the walls go into this document's store.
    serializer.selectCoPart(document->coPart());

    const Owner<Building> building = makeBuilding();
    compactAndExpand(*building, serializer);
    if (check(areObjectsSame(building.get(), makeBuilding().get(), Building::s_GetARunTimeClass(),
                             ExactComparison),
              "compacted walls come back"))
        std::puts("Worker threads have expanded them, equal to the originals.");
    Mux::ChannelAccess().eraseInstance(document); // its files go with it
}
