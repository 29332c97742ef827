// Storing and loading many small objects in memory, beside a serializer written by hand for just these
// objects. Copying them should take no longer than that, and comparing them no longer than copying. The
// argument is whether each object points to a random other one or to the next.
// StreamBenchmark.cpp measures what compression adds.
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Graph/AArchive.h"
#include "Bedrock/Archive/Graph/AArchiveHeader.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Archive/Walks/CopyObject.h"
#include "Bedrock/Archive/Walks/ObjectSameness.h"
#include "Bedrock/Storage/MemoryFiles/MemFileHandle.h"
#include "Platform/Files/FileSystem.h"

#include <benchmark/benchmark.h>

#include <random>
#include <unordered_map>

namespace {

// Builds graphs of a million persistent objects, each naming a peer, and times a round trip
// through a memory file, a copy, and a comparison of a graph with its copy. The round trip is a
// template over a type with static store and load, so that the handwritten format and the archive
// go through the same loop. The graphs are made once, on first use, and shared as const, so a
// benchmark must work on a copy or on what it has loaded. The last benchmark leaves them aside and
// times the start of the dictionary analysis.
struct SmallObject : AObject {
    BEDROCK_PERSISTENT(SmallObject, AObject)
    AString m_name;
    SmallObject* m_peer = nullptr;
    double m_x = 0, m_y = 0, m_z = 0;
    int m_id = 0;
};
BEDROCK_DEFINE_PERSISTENT(SmallObject) {
    DD_ENTRY(m_name);
    DD_ENTRY(m_peer);
    DD_ENTRY(m_x);
    DD_ENTRY(m_y);
    DD_ENTRY(m_z);
    DD_ENTRY(m_id);
}

struct SmallObjects : AObject {
    BEDROCK_PERSISTENT(SmallObjects, AObject)
    Arr<Owner<SmallObject>> m_objects;
};
BEDROCK_DEFINE_PERSISTENT(SmallObjects) { DD_ENTRY(m_objects); }

Owner<SmallObjects> makeObjects(bool pointsAtRandom) {
    constexpr int count = 1'000'000;
    auto all = makeOwner<SmallObjects>();
    // Every object exists before the first peer is taken, since a peer may lie further on in the
    // array.
    all->m_objects.resize(count);
    for (Owner<SmallObject>& object : all->m_objects) object = new SmallObject;
    // The generator keeps its default seed, so the random graph is the same in every run.
    std::mt19937 random;
    for (int i = 0; i < count; ++i) {
        SmallObject& object = *all->m_objects[i];
        object.m_name.format("Wall %d", i);
        // Without random peers the graph is a ring: object 0 points to 1, and object 999,999 to
        // (999,999 + 1) % 1,000,000 = 0.
        object.m_peer = all->m_objects[int((pointsAtRandom ? random() : i + 1) % count)].get();
        object.m_x = i * 0.25;
        object.m_id = i;
    }
    return all;
}

const SmallObjects& objectsOf(const benchmark::State& state) {
    // The first call builds both graphs, whichever one it asks for, and they stay until the
    // program ends. Callers fetch their graph ahead of the timed loop, which keeps the building
    // out of the measurement.
    static const Owner<SmallObjects> linked = makeObjects(/*pointsAtRandom=*/false),
                                     random = makeObjects(/*pointsAtRandom=*/true);
    return state.range(0) ? *random : *linked;
}

struct ByHand {
    static void store(const SmallObjects& all, MyArchive& out) {
        std::unordered_map<const SmallObject*, unsigned> tags;
        tags.reserve(std::size_t(all.m_objects.size()) + 1);
        // Null takes tag 0, so a null peer needs no case of its own below. The map's size then
        // numbers the objects from 1: the object at index 0 gets tag 1.
        tags.emplace(nullptr, 0);
        for (const Owner<SmallObject>& object : all.m_objects)
            tags.emplace(object.get(), unsigned(tags.size()));
        // The count comes first because load has to create all objects before it can resolve any
        // peer.
        out << all.m_objects.size();
        for (const Owner<SmallObject>& object : all.m_objects) {
            out << object->m_name.getLength();
            out.Write(object->m_name.astr(), object->m_name.getLength() * sizeof(TCHAR));
            // A peer outside the array has no tag, and at() throws for it. The order of the fields
            // must match the one in load.
            out << tags.at(object->m_peer) << object->m_x << object->m_y << object->m_z << object->m_id;
        }
    }

    static Owner<SmallObjects> load(MyArchive& in) {
        auto all = makeOwner<SmallObjects>();
        int count = 0;
        in >> count;
        all->m_objects.resize(count);
        // A tag may refer to an object whose fields are read later, so all objects are created
        // before the reading starts.
        for (Owner<SmallObject>& object : all->m_objects) object = new SmallObject;
        for (const Owner<SmallObject>& object : all->m_objects) {
            int length = 0;
            int tag = 0;
            in >> length;
            in.Read(object->m_name.getBufferSetLength(length), length * sizeof(TCHAR));
            in >> tag >> object->m_x >> object->m_y >> object->m_z >> object->m_id;
            // Undoes the numbering of store: tag 0 is null, and tag 1 is the object at index 0.
            object->m_peer = tag ? all->m_objects[tag - 1].get() : nullptr;
        }
        return all;
    }
};

struct ByArchive {
    static void store(const SmallObjects& all, MyArchive& out) {
        // The archive is a temporary, gone at the end of this statement and so before the caller
        // closes the stream it writes to.
        AArchive(std::make_shared<ArchiveClassMaps>(), &out, nullptr).StoreModel(&all, {});
    }

    static Owner<SmallObjects> load(MyArchive& in) {
        AArchive archive(std::make_shared<ArchiveClassMaps>(), &in, AArchiveHeader::GetSysHdrInfo());
        // The loaded root gives up its ownership to the Owner returned here. The cast relies on
        // the stream having been written from a SmallObjects.
        return Owner<SmallObjects>(static_cast<SmallObjects*>(archive.LoadModel({}).relinquish()));
    }
};

template <class Serializer> void archiveStoreAndLoad(benchmark::State& state) {
    const SmallObjects& all = objectsOf(state);
    for (auto _ : state) {
        const MemFileHandle memory;
        MyArchive out(memory.getFile(), MyArchive::store);
        Serializer::store(all, out);
        // Writing is finished and the file rewound before the second stream opens, because both
        // work on the same memory file.
        out.Close();

        memory.getFile()->SeekToBegin();
        MyArchive in(memory.getFile(), MyArchive::load);
        Owner<SmallObjects> loaded = Serializer::load(in);
        // Freeing a million objects would blur the result, so the clock stands still meanwhile.
        // The memory file is released at the end of the pass, with the clock running again.
        state.PauseTiming();
        loaded.destroy();
        state.ResumeTiming();
    }
}

Owner<SmallObjects> copyOf(const SmallObjects& all) {
    return Owner<SmallObjects>(static_cast<SmallObjects*>(copyObject(&all)));
}

void archiveCopy(benchmark::State& state) {
    const SmallObjects& all = objectsOf(state);
    for (auto _ : state) {
        Owner<SmallObjects> copy = copyOf(all);
        state.PauseTiming();
        copy.destroy();
        state.ResumeTiming();
    }
}

void archiveCompare(benchmark::State& state) {
    const SmallObjects& all = objectsOf(state);
    // Copied once before the loop, so that only the comparison is timed.
    const Owner<SmallObjects> copy = copyOf(all);
    for (auto _ : state)
        if (!areObjectsSame(&all, copy.get(), SmallObjects::s_GetARunTimeClass(), ExactComparison))
            state.SkipWithError("the copy differs");
}

// Of the library's classes and the two above. The argument is whether the graph is cached.
void archiveFirstAnalysis(benchmark::State& state) {
    DictionaryAnalysis& analysis = dictionaryAnalysis();
    state.counters["classes"] = analysis.nClassesWithDictionaries();
    for (auto _ : state) {
        state.PauseTiming();
        // Each pass drops the finished analysis, or initialize would have nothing left to measure.
        // With argument 0 the graph's file is deleted as well; with 1 it is left in place.
        DictionaryAnalysis::invalidate(/*mustNotBeInitialized=*/false);
        if (!state.range(0)) DeleteFileW(DictionaryAnalysis::getDDGraphPath());
        state.ResumeTiming();
        analysis.initialize();
    }
}

void linkedAndRandom(benchmark::internal::Benchmark* benchmark) {
    // Runs a benchmark with 0 and with 1, the value that objectsOf reads to choose the graph.
    benchmark->ArgName("random")->DenseRange(0, 1)->Unit(benchmark::kMillisecond);
}
BENCHMARK(archiveStoreAndLoad<ByHand>)->Apply(linkedAndRandom);
BENCHMARK(archiveStoreAndLoad<ByArchive>)->Apply(linkedAndRandom);
BENCHMARK(archiveCopy)->Apply(linkedAndRandom);
BENCHMARK(archiveCompare)->Apply(linkedAndRandom);
BENCHMARK(archiveFirstAnalysis)->ArgName("cached")->DenseRange(0, 1)->Unit(benchmark::kMillisecond);

} // namespace
