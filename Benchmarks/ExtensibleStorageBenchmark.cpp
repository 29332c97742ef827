// Reading and setting a number through a field that has been looked up should each take at most 3 times a
// lookup in a hash map of strings. Storing and loading 100,000 entities in memory stands beside as many
// objects of a class with the same fields.
#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Graph/AArchive.h"
#include "Bedrock/Archive/Graph/AArchiveHeader.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/ExtensibleStorage/ESEntity.h"
#include "Bedrock/ExtensibleStorage/ESSchemaBuilder.h"
#include "Bedrock/Storage/MemoryFiles/MemFileHandle.h"

#include <benchmark/benchmark.h>

#include <string>
#include <unordered_map>

namespace {

using enum DisplayUnitType::Enum;

// Times reading and setting a field of an entity whose layout comes from a schema built at run
// time, and storing and loading many such entities. The schema has the same four fields as this
// class, whose default values also fill the entities, so both kinds carry equal data. The access
// benchmarks look their field up before the loop and reuse the pointer. The storage benchmark
// fills one of two arrays in a common holder, as its argument says.
struct PlainInspection : AObject {
    BEDROCK_PERSISTENT(PlainInspection, AObject)
    AString m_name = "north wall";
    Arr<int> m_years = {2019, 2024};
    double m_span = 2.4;
    int m_count = 7;
};
BEDROCK_DEFINE_PERSISTENT(PlainInspection) {
    DD_ENTRY(m_name);
    DD_ENTRY(m_years);
    DD_ENTRY(m_span);
    DD_ENTRY(m_count);
}

// One root class serves both runs. The array not under test stays empty, so it adds next to
// nothing to the stream.
struct Inspections : AObject {
    BEDROCK_PERSISTENT(Inspections, AObject)
    Arr<Owner<PlainInspection>> m_objects;
    Arr<ESEntity> m_entities;
};
BEDROCK_DEFINE_PERSISTENT(Inspections) {
    DD_ENTRY(m_objects);
    DD_ENTRY(m_entities);
}

ESEntity makeInspection() {
    // The schema is built on the first call and shared by all entities after that. Built on each
    // call, it would give 100,000 entities as many schemas, each with a GUID of its own.
    static ESSchema* const schema = [] {
        ESSchemaBuilder builder{GUIDvalue(GUIDconstructNew)};
        builder.setSchemaName("Inspection");
        builder.addSimpleField("Name", esClassOf<AString>());
        builder.addArrayField("Years", esClassOf<int>());
        // Span is the one field with a unit type, which is why it is set below together with a
        // unit while the others are not.
        builder.addSimpleField("Span", esClassOf<double>()).setUnitType(UnitType::UT_Length);
        builder.addSimpleField("Count", esClassOf<int>());
        return builder.finish();
    }();
    // Lets through requests at the public level and refuses the rest. Each call installs the same
    // check again.
    ESSchema::s_checkAccess = [](ESAccessLevel::Enum level, const AString&, const GUIDvalue&) {
        return level == ESAccessLevel::Public;
    };
    const PlainInspection values;
    ESEntity entity(schema);
    entity.set("Name", values.m_name);
    entity.set("Years", values.m_years);
    entity.set("Span", values.m_span, DUT_METERS);
    entity.set("Count", values.m_count);
    return entity;
}

void storageHashMapLookup(benchmark::State& state) {
    // Small tables are searched without hashing.
    std::unordered_map<std::string, double> values;
    for (int i = 0; i < 32; ++i) values["Field" + std::to_string(i)] = i;
    std::string name = "Field17";
    for (auto _ : state) {
        // Makes the compiler assume that the name may have changed, so that it is hashed again in
        // every pass.
        benchmark::DoNotOptimize(name);
        benchmark::DoNotOptimize(values.find(name)->second);
    }
}

// The unnamed parameter is there for its type alone: it lets BENCHMARK_CAPTURE choose Number
// through an ordinary argument.
template <class Number>
void storageGet(benchmark::State& state, Number, const TCHAR* name, DisplayUnitType::Enum units) {
    const ESEntity entity = makeInspection();
    // Looked up by name once, outside the loop, so the time is that of access through the field.
    const ESField* const field = entity.getSchema()->getField(name);
    for (auto _ : state) benchmark::DoNotOptimize(entity.get<Number>(field, units));
}

template <class Number>
void storageSet(benchmark::State& state, Number value, const TCHAR* name, DisplayUnitType::Enum units) {
    ESEntity entity = makeInspection();
    ESField* const field = entity.getSchema()->getField(name);
    // The same value is written in each pass, so the entity does not grow from pass to pass.
    for (auto _ : state) entity.set(field, value, units);
}

void storageStoreAndLoad(benchmark::State& state) {
    Inspections all;
    // The objects are made before the loop, so neither their creation nor that of the schema is
    // timed.
    for (int i = 0; i < 100'000; ++i) {
        if (state.range(0))
            all.m_entities.appendOne(makeInspection());
        else
            all.m_objects.appendOne(makeOwner<PlainInspection>());
    }
    for (auto _ : state) {
        const MemFileHandle memory;
        MyArchive out(memory.getFile(), MyArchive::store);
        AArchive(std::make_shared<ArchiveClassMaps>(), &out, nullptr).StoreModel(&all, {});
        out.Close();

        memory.getFile()->SeekToBegin();
        MyArchive in(memory.getFile(), MyArchive::load);
        // The result is not kept, so the loaded objects are dropped at the end of this statement,
        // within the timed part.
        AArchive(std::make_shared<ArchiveClassMaps>(), &in, AArchiveHeader::GetSysHdrInfo()).LoadModel({});
    }
}

BENCHMARK(storageHashMapLookup);
// The literal fixes Number: 1 makes it int for Count and 1.0 makes it double for Span, as the
// schema declares them.
BENCHMARK_CAPTURE(storageGet, int, 1, u"Count", DUT_UNDEFINED);
BENCHMARK_CAPTURE(storageSet, int, 1, u"Count", DUT_UNDEFINED);
BENCHMARK_CAPTURE(storageGet, length, 1.0, u"Span", DUT_MILLIMETERS);
BENCHMARK_CAPTURE(storageSet, length, 1.0, u"Span", DUT_MILLIMETERS);
BENCHMARK_CAPTURE(storageGet, converted, 1.0, u"Span", DUT_DECIMAL_FEET);
BENCHMARK_CAPTURE(storageSet, converted, 1.0, u"Span", DUT_DECIMAL_FEET);
BENCHMARK(storageStoreAndLoad)->ArgName("entities")->DenseRange(0, 1)->Unit(benchmark::kMillisecond);

} // namespace
