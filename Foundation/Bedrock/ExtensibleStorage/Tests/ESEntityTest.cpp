/*
 * Exercises the copy-on-write entity: several handles share one block of field values until one of
 * them writes, and the write then moves that handle to a block of its own. Tests watch this
 * through the block's address and reference count, and they also cover unit conversion, refusal
 * texts, comparison and nesting depth. Where stored form matters, an entity travels inside a
 * SampleModel through archive, object copy, JSON or identifier remapping. Some states cannot be
 * reached with set, so storageOf writes them straight into the block.
 */
#include "SampleSchemas.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Graph/Tests/ArchiveTesting.h"
#include "Bedrock/Archive/Walks/CopyObject.h"
#include "Bedrock/Archive/Walks/IdentifierRemapper.h"
#include "Bedrock/Exchange/Objects/JSONReader.h"
#include "Bedrock/Exchange/Objects/JSONWriter.h"
#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Testing/ReportRecorder.h"

#include <cmath>
#include <thread>

// Archive, object copy, JSON and the identifier remapper reach the entity through these entries.
BEDROCK_DEFINE_PERSISTENT(SampleModel) {
    DD_ENTRY(m_schema);
    DD_ENTRY(m_entity);
}

namespace {

using enum DisplayUnitType::Enum;

// Counts the handle that is passed in as well, so an unshared entity gives 1. The block pointer is
// followed unchecked, so the entity must have a block.
int sharersOf(const ESEntity& entity) { return entity.getBlob()->getRefCt().get(); }

// Past all checks, as a file or an in-place change gets there.
template <class T> T& storageOf(const ESEntity& entity, const char* name) {
    // The offset already includes the ESBlob header, so it is added to the address of the block
    // itself. T must be the type that the field really holds. A write through the result does not
    // detach the block, so every sharer sees it.
    const unsigned offset = entity.getSchema()->getField(name)->getEntry()->getFieldOffset();
    return *reinterpret_cast<T*>(reinterpret_cast<std::byte*>(const_cast<ESBlob*>(entity.getBlob())) +
                                 offset);
}

// In name order the double stands between the two strings. Length needs a unit type, because a
// schema with a floating-point field cannot be finished without one.
ESSchema* measureSchema() {
    return buildSchema(5, [](ESSchemaBuilder& builder) {
        builder.addSimpleField("Before", esClassOf<AString>());
        builder.addSimpleField("Length", esClassOf<double>()).setUnitType(UnitType::UT_Length);
        builder.addSimpleField("Next", esClassOf<AString>());
    });
}

// Number and Id get the same value, so a test can tell from either which leaf it holds. Text keeps
// its default.
ESEntity leafWith(int number) {
    ESEntity leaf(leafSchema(1));
    leaf.set("Number", number);
    leaf.set("Id", ElementId(number));
    return leaf;
}

TEST(ESEntity, CopiesShareUntilOneIsWritten) {
    ESEntity a = leafWith(1);
    ESEntity b = a;
    ESEntity c = a;
    EXPECT_EQ(b.get<int>("Number"), 1);
    // Three handles hold one block, and the read through b has not detached it.
    EXPECT_EQ(sharersOf(a), 3);

    a.set("Number", 2);
    // The write gave a its own block, so the old one is left to b and c.
    EXPECT_EQ(sharersOf(b), 2);
    b.clear("Id");
    // After b has detached too, c is the last holder. Its write needs no copy, so the address of
    // the block must stay the same.
    const ESBlob* const last = c.getBlob();
    c.set<AString>("Text", "in place");
    EXPECT_EQ(c.getBlob(), last);
    EXPECT_EQ(a.get<int>("Number"), 2);
    // The cleared field falls back to the default id in b, while c still reads 1 from the block
    // they had shared.
    EXPECT_EQ(b.get<ElementId>("Id"), ElementId());
    EXPECT_EQ(c.get<ElementId>("Id"), ElementId(1));
    EXPECT_EQ(c.get<int>("Number"), 1);
}

TEST(ESEntity, CopiesMayBeWrittenOnDifferentThreads) {
    for (int round = 0; round < 20; ++round) {
        // The entity comes by value, so each thread writes through a handle of its own and only
        // the block behind the handles is shared.
        const auto write = [](ESEntity copy, int number) {
            copy.set("Number", number);
            EXPECT_EQ(copy.get<int>("Number"), number);
        };
        ESEntity shared = leafWith(0);
        const std::jthread first(write, shared, 1);
        // Moving the last handle leaves the block to the two threads alone. Either of them may
        // then be the one that copies it or the one that finds itself the last holder. Both
        // threads are joined at the end of the round.
        const std::jthread second(write, std::move(shared), 2);
    }
}

TEST(ESEntity, ConvertsUnitsAtTheBorder) {
    ESEntity entity(measureSchema());
    entity.set("Length", 2.5, DUT_METERS);
    // Lengths are held in millimetres: 2.5 m is stored as 2500, and reading it in centimetres
    // gives 250.
    EXPECT_DOUBLE_EQ(storageOf<double>(entity, "Length"), 2500);
    EXPECT_DOUBLE_EQ(entity.get<double>("Length", DUT_CENTIMETERS), 250);
}

TEST(ESEntity, RefusesWrongCallsUnderTheNameOfTheOperation) {
    ESEntity entity(measureSchema());
    // Keeps the block shared, so a refused write that had already detached the entity would show
    // in the last check of this test.
    const ESEntity sharer = entity;
    ESField* const foreign = leafSchema(1)->getField("Number");
    const char* const foreignField = "ArgumentException(field): The Field belongs to a different Schema from "
                                     "this Entity, or this Entity is invalid.";
    const char* const wrongType = "ArgumentException(field): Requested type does not match the field type.";
    const char* const unknownName =
        "ArgumentException(fieldName): The name matches no field in this Entity's Schema.";
    // Without a block, a call that names its field by text gets this refusal. A call that passes a
    // field object gets the foreign-field text instead, as the entity has no schema to which the
    // field could belong.
    const char* const invalid = "InvalidOperationException: This Entity is invalid.";
    const struct {
        std::function<void()> call;
        const char* refusal;
        // Stays null where the text alone is compared. Where it is set, the refusal must also
        // carry the signature of the operation that the caller used.
        const char* signature = nullptr;
    } cases[] = {
        {[] { ESEntity{static_cast<ESSchema*>(nullptr)}; }, "ArgumentNullException(schema): Null argument",
         "class COWPtr<class ESBlob> __cdecl ESBlob::create(class ESSchema *)"},
        {[] { ESEntity{guidNumber(77)}; },
         "ArgumentException(schemaGUID): The GUID does not correspond to any Schema in memory.",
         "void __cdecl ESEntity::constructor_(const class GUIDvalue &)"},
        {[&] { entity.clear("length"); }, unknownName,
         "void __cdecl ESEntity::clear_(const class AString &)"},
        {[&] { entity.clear(foreign); }, foreignField, "void __cdecl ESEntity::clear(class ESField *)"},
        {[&] { entity.get<int>("Width"); }, unknownName},
        {[&] { entity.get<int>(foreign); }, foreignField},
        {[&] { entity.set(foreign, 1); }, foreignField},
        {[&] { ESEntity().get<int>(foreign); }, foreignField},
        {[&] { entity.get<float>("Length", DUT_METERS); }, wrongType},
        {[&] { entity.set("Length", Arr<double>(), DUT_METERS); }, wrongType},
        {[&] { entity.set("Length", 1.0); }, "ArgumentException(displayUnits): The displayUnits value is not "
                                             "compatible with the field description."},
        {[&] { entity.set("Length", std::nan(""), DUT_METERS); },
         "ArgumentException(value): Invalid floating-point value."},
        {[] { ESEntity().set("Number", 1); }, invalid},
        {[] { ESEntity().clear("Number"); }, invalid},
        {[] { ESEntity().readAccessGranted(); }, invalid},
    };
    for (const auto& [call, summary, signature] : cases) {
        const Refusal refusal = refusalOf(call);
        EXPECT_EQ(refusal.summary, summary);
        EXPECT_TRUE(!signature || refusal.id.getFunction() == AString(signature))
            << testing::PrintToString(refusal.id.getFunction());
    }
    // None of the refused calls has copied the shared block.
    EXPECT_EQ(entity.getBlob(), sharer.getBlob());
}

TEST(ESEntity, ACopyThatFailsHalfWayLeavesTheSharedBlock) {
    ESEntity entity(measureSchema());
    entity.set<AString>("Before", "first");
    entity.set<AString>("Next", "last");
    // set refuses NaN, so the bad value is put straight into the block.
    storageOf<double>(entity, "Length") = std::nan("");
    const ESEntity sharer = entity;
    // The new text is acceptable. What fails is the copy of the shared block that the write needs,
    // when it comes upon the NaN in Length.
    EXPECT_EQ(refusalOf([&] { entity.set<AString>("Next", "other"); }).summary,
              "ArgumentException(value): Invalid floating-point value.");
    // The half-made copy was given up, and the entity still holds the old block together with the
    // sharer.
    EXPECT_EQ(sharersOf(entity), 2);
    EXPECT_EQ(entity.get<AString>("Next"), "last");
}

TEST(ESEntity, ComparesByBitsThroughSubEntitiesAndNeverAcrossSchemas) {
    EXPECT_TRUE(ESEntity() == ESEntity());
    EXPECT_FALSE(ESEntity() == leafWith(0));
    EXPECT_FALSE(leafWith(0) == ESEntity());
    // Both are fresh and hold nothing but defaults, so the schema alone makes them differ.
    EXPECT_FALSE(ESEntity(leafSchema(1)) == ESEntity(leafSchema(3)));

    ESEntity negativeZero(measureSchema());
    // As numbers -0.0 and 0.0 are equal, but their sign bits differ, and the comparison goes by
    // bits.
    negativeZero.set("Length", -0.0, DUT_MILLIMETERS);
    EXPECT_FALSE(negativeZero == ESEntity(measureSchema()));

    // The leaf lies behind an empty entity in an array, so the comparison has to pass the empty
    // one and go into the sub-entity to find a difference.
    const auto parentOf = [](int number) {
        ESEntity parent(parentSchema(2, 1));
        parent.set("Children", Arr<ESEntity>{ESEntity(), leafWith(number)});
        return parent;
    };
    EXPECT_TRUE(parentOf(1).isEqualForPretouch(parentOf(1)));
    EXPECT_FALSE(parentOf(1).isEqualForPretouch(parentOf(2)));
    // Each isEqualForPretouch call raises one of the two counters. The comparisons with == further
    // up leave them alone.
    EXPECT_EQ(_countEqual().getCount(), 1);
    EXPECT_EQ(_countNotEqual().getCount(), 1);
}

TEST(ESEntity, MayBePutIntoItsOwnField) {
    ESEntity entity(parentSchema(1, 1));
    // The value put in is the entity as it was before the write, with an empty Child. This gives
    // two levels and then an invalid entity, not a ring.
    entity.set("Child", entity);
    EXPECT_FALSE(entity.get<ESEntity>("Child").get<ESEntity>("Child").isValid());
}

TEST(ESEntity, VisitsItsFieldsByNameUntilStopped) {
    AString names;
    const auto collect = [&](const ESField* field) {
        names += field->getFieldName();
        return field->getFieldName() == u"Number" ? StopVisiting : ContinueVisiting;
    };
    // An entity without a schema has no fields to visit, so the visitor is not called and nothing
    // is added to names.
    EXPECT_EQ(ESEntity().visitFieldsConst(collect), ContinueVisiting);
    EXPECT_EQ(leafWith(1).visitFieldsConst(collect), StopVisiting);
    // The order is Id, Number, Text. The visitor stops at Number, so Text is missing.
    EXPECT_EQ(names, "IdNumber");
}

TEST(ESEntity, RemappingLeavesTheOtherSharersAlone) {
    SampleModel model;
    model.m_entity = ESEntity(parentSchema(2, 1));
    model.m_entity.set("Child", leafWith(5));
    // Shares the outer block and, through it, the block of the child. Remapping has to detach both
    // levels before it changes an id.
    const ESEntity sharer = model.m_entity;
    // Moves every identifier on by 2, so the child's Id goes from 5 to 7.
    remapIdentifiers(
        &model, SampleModel::s_GetARunTimeClass(),
        vmk::closure<vmk::Closure1<Identifier, Identifier>>([](Identifier id) { return id.after(2); }));
    EXPECT_EQ(model.m_entity.get<ESEntity>("Child").get<ElementId>("Id"), ElementId(7));
    EXPECT_EQ(sharer.get<ESEntity>("Child").get<ElementId>("Id"), ElementId(5));
}

TEST(ESEntity, LoadingCopyingAndReflectionReplaceASharedBlockWithoutHarm) {
    SampleModel::s_initialEntity = leafWith(1);
    SampleModel model;
    // Covers a filled entity, one without a block and one of a different schema.
    for (const ESEntity& entity : {leafWith(2), ESEntity(), ESEntity(measureSchema())}) {
        model.m_entity = entity;
        EXPECT_TRUE(storedAndLoaded(model)->m_entity == entity);
        EXPECT_TRUE(Owner(static_cast<SampleModel*>(copyObject(&model)))->m_entity == entity);
        JSON::Value json = JSON::toJSON(&model);
        EXPECT_TRUE(static_cast<SampleModel&>(*JSON::fromJSON(json)).m_entity == entity);
    }
    // Every model made in the loop has given up its share of the initial entity, and the next
    // check shows that none has written into it.
    EXPECT_EQ(sharersOf(SampleModel::s_initialEntity), 1);
    EXPECT_TRUE(SampleModel::s_initialEntity == leafWith(1));
}

TEST(ESEntity, AFieldNamedTypeComesBackFromJSON) {
    SampleModel model;
    // The schema's author chooses field names, so one as common in JSON as type must survive the
    // round trip.
    model.m_entity = ESEntity(buildSchema(
        1, [](ESSchemaBuilder& builder) { builder.addSimpleField("type", esClassOf<AString>()); }));
    model.m_entity.set<AString>("type", "beam");
    JSON::Value json = JSON::toJSON(&model);
    EXPECT_EQ(static_cast<SampleModel&>(*JSON::fromJSON(json)).m_entity.get<AString>("type"), "beam");
}

TEST(ESEntity, SubEntitiesNestAtMostAThousandDeep) {
    ESSchema* const schema = parentSchema(1, 1);
    SampleModel model;
    // Wraps the model's entity in one more level. It writes past set because set refuses to go
    // beyond the limit, which the end of this test needs to do.
    const auto deepen = [&] {
        ESEntity outer(schema);
        storageOf<ESEntity>(outer, "Child") = model.m_entity;
        model.m_entity = outer;
    };
    for (int depth = 0; depth < 1000; ++depth) deepen();
    const std::string bytes = stored(model);
    EXPECT_TRUE(TestReader(bytes).load<SampleModel>()->m_entity == model.m_entity);
    EXPECT_TRUE(Owner(static_cast<SampleModel*>(copyObject(&model)))->m_entity == model.m_entity);

    ESEntity outermost(schema);
    // The entity is already 1000 levels deep, so one more around it would make 1001. An element of
    // an array counts as a level like a single sub-entity.
    EXPECT_EQ(refusalOf([&] { outermost.set("Children", Arr<ESEntity>{model.m_entity}); }).summary,
              "ArgumentException(value): The Entities would be nested too deeply.");
    // The Child is 999 levels deep, so wrapping it reaches exactly the 1000 that are allowed.
    outermost.set("Child", model.m_entity.get<ESEntity>("Child"));
    EXPECT_TRUE(outermost == model.m_entity);

    const ReportRecorder reports;
    using namespace spelled;
    // The bytes of one level in the file. Inserting them once more at their last occurrence gives
    // 1001 levels without the writer, which would refuse them.
    const std::string level = u32(untagged) + image(guidNumber(1).asGUID()) + u32(0);
    const std::string deeper = std::string(bytes).insert(bytes.rfind(level), level);
    EXPECT_EQ(TestReader(deeper).loadFailure(), Archive::CorruptData);
    deepen();
    // The same excess is the data's fault when read, but the program's fault when written.
    EXPECT_EQ(thrownCause<Archive::Exception>([&] { stored(model); }), Archive::SoftwareProblem);
}

} // namespace
