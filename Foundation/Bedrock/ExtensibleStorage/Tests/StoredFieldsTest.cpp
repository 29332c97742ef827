// All field types through the archive, intact and damaged. The damage means most under the address sanitizer.
#include "Bedrock/Archive/Graph/Tests/ArchiveTesting.h"
#include "Bedrock/Archive/Walks/CopyObject.h"
#include "Bedrock/Exchange/Json/JSONDocument.h"
#include "Bedrock/Exchange/Objects/JSONReader.h"
#include "Bedrock/ExtensibleStorage/ESSchemaBuilder.h"
#include "Bedrock/ExtensibleStorage/Tests/EveryFieldType.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"
#include "Testing/Refusal.h"
#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>

using namespace spelled;

namespace {

class StoredFields : public testing::Test {
protected:
    // Each test of the fixture also fails here if a crash was reported on the way, even when all
    // its own expectations held.
    void TearDown() override { EXPECT_EQ(reports.crashes, std::vector<std::string>()); }

    // Calls `use` with every change of one byte, and with the bytes cut off there. Only the archive may
    // refuse them.
    template <class Use>
    void damageEveryByte(const std::string& whole, std::initializer_list<int> masks, const Use& use) {
        const auto attempt = [&](const std::string& bytes) {
            thrownCause<CArchiveException>([&] { use(bytes); });
            // Thousands of attempts share the recorders, so what each leaves is dropped. The
            // crashes are kept on purpose, because TearDown looks at them.
            reports.warnings.clear();
            reports.files.clear();
            journal.comments.clear();
        };
        for (std::size_t i = 0; i < whole.size(); ++i) {
            SCOPED_TRACE(i);
            // At i = 0 this is the empty input. The whole input is never passed uncut, so n bytes
            // and m masks give n * (1 + m) attempts.
            attempt(whole.substr(0, i));
            for (const int mask : masks) {
                std::string bytes = whole;
                // Exclusive-or with a mask of one bit flips just that bit: 0x02 becomes 0x03 under
                // 0x01 and 0x42 under 0x40.
                bytes[i] = char(bytes[i] ^ mask);
                attempt(bytes);
            }
        }
    }

    ReportRecorder reports;
    CommentRecorder journal;
};

std::string storedSchema(const ESSchema& schema) {
    TestWriter writer;
    writer.archive.StoreModel(&schema, ESSchema::s_GetARunTimeClass(), {});
    return writer.close();
}

Owner<ESSchema> loadedSchema(const std::string& bytes) {
    Owner<ESSchema> schema = TestReader(bytes).load<ESSchema>();
    // The dictionary is set up after loading, as the archive brings only the stored members.
    // Damaged bytes may yield no schema at all, hence the test for null.
    if (schema) schema->setupDataDictionary();
    return schema;
}

// Changes the first occurrence only, so `from` must be long enough not to match earlier bytes by
// chance. If it is missing, the failure is recorded and std::string::replace then throws, which
// ends the test.
std::string replaced(std::string bytes, const std::string& from, const std::string& to) {
    const std::size_t place = bytes.find(from);
    if (place == bytes.npos) ADD_FAILURE() << "the bytes are not there";
    return bytes.replace(place, from.size(), to);
}

// Supplies a loaded schema, as in a process that has never seen its definition.
class Stranger : public LookupSource {
public:
    Stranger() {
        // The schema is fetched at each lookup, so a test may set or replace it after
        // construction. The lambda holds `this`, so the object must stay where it is while it is
        // installed.
        lookup = [this](GUIDvalue guid) { return guid == s_guid ? schema.get() : nullptr; };
        std::function<ESSchema*(Owner<ESSchema>&)> store;
        installESSchemaLookupSource(this, &store);
    }
    // Gives stored bytes a GUID that is not registered.
    static std::string disguised(const std::string& bytes) {
        // The definition and the entities must both be disguised, or the GUID in the entities
        // would lead to the registered schema instead of the loaded one.
        return replaced(bytes, image(schemaOfEveryFieldType()->getGUID()), image(s_guid));
    }

    static constexpr GUID s_guid = {0x57A6E2, 1, 2, {3}};
    Owner<ESSchema> schema;
};

void expectEverySample(const ESEntity& entity) {
    for (const FieldCase& type : everyFieldType())
        EXPECT_TRUE(type.holdsSample(entity, type.fieldName)) << testing::PrintToString(type.fieldName);
}

// What has been loaded must be sound: it can be walked, stored and compared, and copied unless it holds a
// NaN.
void exercise(const Arr<ESEntity>& entities) {
    // Compares a second trip through the archive with the first result, not with the undamaged
    // entities: a changed value is fine as long as it is stable.
    EXPECT_TRUE(loadedEntities(storedEntities(entities)) == entities);
    // The copy shares its block with the entity in the array, so there is sharing to remove below.
    for (ESEntity entity : entities) {
        vmk::Set<ElementId> parents;
        entity.addDeletionParents(&parents);
        const AString refusal = refusalOf([&] { entity.removeSharingOfCOWPtrs(); }).summary;
        if (!refusal.isEmpty()) {
            // A flipped bit can turn a stored double into a NaN, which the copy refuses. Any other
            // refusal is a failure.
            EXPECT_EQ(refusal, u"ArgumentException(value): Invalid floating-point value.");
        }
    }
}

TEST_F(StoredFields, AllTypesComeBackFullEmptyAndShared) {
    const ESEntity full = entityWithEverySample();
    // The first and last entity share one block, and the third has no schema, so the array covers
    // sharing, default values and an invalid entity at once.
    const Arr<ESEntity> entities = {full, ESEntity(schemaOfEveryFieldType()), ESEntity(), full};
    const Arr<ESEntity> loaded = loadedEntities(storedEntities(entities));
    ASSERT_TRUE(loaded == entities);
    expectEverySample(loaded[0]);
    expectEverySample(loaded[3]);
    EXPECT_TRUE(reports.warnings.empty());
}

TEST_F(StoredFields, AllTypesComeBackFromJSONAlsoWhenShared) {
    EntityShelf written, read;
    const ESEntity full = entityWithEverySample();
    written.m_entities = {full, ESEntity(), full};
    JSON::Value json = JSON::toJSON(&written);
    JSON::fromJSON(&read, json);
    EXPECT_TRUE(read.m_entities == written.m_entities);
}

TEST_F(StoredFields, ABlockWithoutASchemaIsCountedLikeAnyOther) {
    JSON::Document json;
    ASSERT_EQ(json.parse(R"({"m_entities":[{"m_blob":{"type":"ESBlob"}}]})"), Err::Success);
    EntityShelf read;
    JSON::fromJSON(&read, json);
    const ESEntity copy = read.m_entities[0];
    EXPECT_FALSE(copy.isValid());
    // One count is held by the entity in the shelf and one by `copy`. A block that came from JSON
    // without being counted would show a smaller number, and would be freed too early.
    EXPECT_EQ(copy.getBlob()->getRefCt().get(), 2);
}

TEST_F(StoredFields, AllTypesAreReadThroughALoadedSchema) {
    const std::string definition = storedSchema(*schemaOfEveryFieldType());
    EXPECT_TRUE(*loadedSchema(definition) == *schemaOfEveryFieldType());

    Stranger stranger;
    // This must come before the entities are loaded, because their GUID is looked up during
    // loading.
    stranger.schema = loadedSchema(Stranger::disguised(definition));
    const Arr<ESEntity> loaded =
        loadedEntities(Stranger::disguised(storedEntities({entityWithEverySample()})));
    // Comparing the pointers proves that the values were read through the loaded definition and
    // not through the registered one.
    ASSERT_EQ(loaded[0].getSchema(), stranger.schema.get());
    expectEverySample(loaded[0]);
    EXPECT_TRUE(reports.warnings.empty());
}

TEST_F(StoredFields, AllTypesAreCopiedByTheWalks) {
    EntityShelf shelf;
    shelf.m_entities = {entityWithEverySample()};
    const Owner<EntityShelf> copy(static_cast<EntityShelf*>(copyObject(&shelf)));
    // The originals go first, so the samples found afterwards must be held by the copy itself.
    shelf.m_entities.clear();
    expectEverySample(copy->m_entities[0]);
}

TEST_F(StoredFields, AnyByteOfAnEntityChanged) {
    // The low bit makes small errors, such as a count of 2 read as 3, and 0x40 makes large ones,
    // such as 2 read as 66.
    damageEveryByte(storedEntities({entityWithEverySample()}), {0x01, 0x40},
                    [](const std::string& bytes) { exercise(loadedEntities(bytes)); });
}

TEST_F(StoredFields, AnyByteOfASchemaChanged) {
    Stranger stranger;
    // The entities stay intact and are stored once; only the definition through which they are
    // read is damaged.
    const std::string entities = Stranger::disguised(storedEntities({entityWithEverySample()}));
    const auto use = [&](const std::string& bytes) {
        stranger.schema = loadedSchema(bytes);
        // The result is not compared, since a changed definition may rightly give other values.
        // What counts is that reading ends normally or with an archive exception.
        loadedEntities(entities);
    };
    damageEveryByte(Stranger::disguised(storedSchema(*schemaOfEveryFieldType())), {0x02}, use);
}

class StoredMaps : public StoredFields {
protected:
    // The stored form of an entity whose one field maps "b" and "a" to the two values.
    template <class Value> static std::string storedMap(const Value& ofB, const Value& ofA) {
        // Each call makes a new GUID, so map schemas with different value types don't collide.
        ESSchemaBuilder builder{GUIDvalue(GUIDconstructNew)};
        ESFieldBuilder field =
            builder.setSchemaName("Map").addMapField("Map", esClassOf<AString>(), esClassOf<Value>());
        // True for maps of entities, whose field must name the schema of its sub-entities before
        // the builder finishes.
        if (field.needsSubSchemaGUID()) field.setSubSchemaGUID(tagSchema()->getGUID());
        ESEntity entity(builder.finish());
        entity.set("Map", vmk::Map<AString, Value>{{"b", ofB}, {"a", ofA}});
        return storedEntities({entity});
    }
    template <class Value> static vmk::Map<AString, Value> loadedMap(const std::string& bytes) {
        return loadedEntities(bytes)[0].get<vmk::Map<AString, Value>>("Map");
    }
};

TEST_F(StoredMaps, AreSortedWhenLoadedAndKeepTheFirstOfEqualKeys) {
    using Numbers = vmk::Map<AString, short>;
    using Tags = vmk::Map<AString, ESEntity>;
    const std::string numbers = storedMap<short>(1, 2);
    const std::string a = wide("a") + u16(2), b = wide("b") + u16(1);
    // The map is stored as the count 2, then "a" with 2 and "b" with 1. Exchanging the two pairs
    // gives bytes that are out of order, which loading must sort again.
    EXPECT_EQ(loadedMap<short>(replaced(numbers, u32(2) + a + b, u32(2) + b + a)),
              (Numbers{{"a", 2}, {"b", 1}}));
    const std::string tags = storedMap(makeTag(1), makeTag(2));
    // Renaming "a" to "c" leaves "c" before "b" in the bytes. After sorting, each key must still
    // have its own tag, so "c" keeps tag 2.
    EXPECT_EQ(loadedMap<ESEntity>(replaced(tags, wide("a"), wide("c"))),
              (Tags{{"b", makeTag(1)}, {"c", makeTag(2)}}));
    EXPECT_TRUE(reports.warnings.empty());

    // Keys are equal regardless of case, so "a" and "A" collide. "a" comes first in the bytes, so
    // its value 2 stays and the 1 of the former "b" is dropped.
    const std::string numbersTwice = replaced(numbers, wide("b"), wide("A"));
    const std::string tagsTwice = replaced(tags, wide("b"), wide("A"));
    EXPECT_EQ(loadedMap<short>(numbersTwice), (Numbers{{"a", 2}}));
    EXPECT_EQ(loadedMap<ESEntity>(tagsTwice), (Tags{{"a", makeTag(2)}}));
}

} // namespace
