/*
 * Checks which definition is used when several schemas claim the same GUID: the registered one, or
 * one that a document brought along. While documents disagree, a lookup without a document finds
 * nothing and a lookup with one gives that document's definition, or the registered one if it has
 * none. Stored entities are converted to the definition that their document will load, whereas
 * data kept within the process, as for an undo, returns with its own. Erasing takes a schema out
 * of the registry, and loading or storing its entities can bring it back.
 */
#include "EveryFieldType.h"
#include "SampleSchemas.h"

#include "Bedrock/Archive/Graph/StdSerializer.h"
#include "Bedrock/Archive/Graph/Tests/ArchiveTesting.h"
#include "Bedrock/Exchange/Objects/JSONReader.h"
#include "Bedrock/ExtensibleStorage/ESSchemaManager.h"
#include "Testing/ReportRecorder.h"

namespace {

using Schemas = Arr<ESSchema*>;

// The identity that the competing definitions in these tests claim.
const GUIDvalue guid = guidNumber(1);
ADocument* const first = documentNumber(1);
ADocument* const second = documentNumber(2);

// The source is asked only while the returned owner lives, so a caller that drops it withdraws the
// source. If store is given, it receives the function with which the source can register a schema.
Owner<LookupSource> installSource(std::function<ESSchema*(GUIDvalue)> lookup,
                                  std::function<ESSchema*(Owner<ESSchema>&)>* store = nullptr) {
    auto source = makeOwner<LookupSource>();
    source->lookup = std::move(lookup);
    installESSchemaLookupSource(source.get(), store);
    return source;
}

// Differs from noFields in its fields, not just in its texts, so the two count as different
// definitions wherever fields are compared.
const DefineSchema oneCount = [](ESSchemaBuilder& builder) {
    builder.addSimpleField("Count", esClassOf<int>());
};

// As the compact store and an undo keep them.
std::string storedWithinTheProcess(const EntityShelf& shelf) {
    TestFile file;
    // With this flag the destructor does not flush, so the bytes are complete only after Close.
    MyArchive out(&file, MyArchive::store | MyArchive::bNoFlushOnDelete);
    StdSerializer(out, nullptr, nullptr).storePrimitive(&shelf);
    out.Close();
    return file.bytes;
}

Owner<EntityShelf> loadedWithinTheProcess(const std::string& bytes) {
    TestFile file(bytes);
    MyArchive in(&file, MyArchive::load);
    GenericOwner shelf =
        StdSerializer(in, nullptr, nullptr).load(EntityShelf::s_GetARunTimeClass(), /*exact=*/true);
    // The load demands exactly this class, so the cast holds. Ownership passes from the general
    // owner to the typed one.
    return Owner<EntityShelf>(static_cast<EntityShelf*>(shelf.relinquish()));
}

// The warning expected when stored entities lose fields. The fields are listed in name order,
// separated by commas.
AString lossOf(const AString& fields) {
    return "Schema Sample has another definition in this document. It does not have these fields, which are "
           "not saved: " +
           fields + ".";
}

TEST(ESSchemaManager, KeepsTheSchemaThatWasStoredFirst) {
    ESSchema* const registered = leafSchema(1);
    EXPECT_EQ(ESSchema::listSchemas(), Schemas{registered});
    Owner<ESSchema> other = documentSchema(1, noFields);
    const WeakPointer<ESSchema> link = other.get();
    // The registered schema is returned although the fields differ, and the newcomer is destroyed,
    // as the weak pointer shows.
    EXPECT_EQ(ESSchema::store(&other), registered);
    EXPECT_FALSE(link);
}

TEST(ESSchemaManager, AsksLiveSourcesInOrderForWhatIsNotRegistered) {
    Owner<ESSchema> supplied = documentSchema(1, noFields);
    const ESSchema* const expected = supplied.get();
    std::string asked;
    std::function<ESSchema*(Owner<ESSchema>&)> store;
    // Notes that it was asked and supplies nothing, so the search goes on to the next source.
    const auto unhelpful = [&](char name) {
        return installSource([&asked, name](GUIDvalue) -> ESSchema* {
            asked += name;
            return nullptr;
        });
    };
    // The owner is dropped at once, so this source is gone before the first lookup.
    unhelpful('x');
    const auto before = unhelpful('a');
    // The lambda refers to store, which the installation fills. It is called no earlier than the
    // first lookup, so the function is there by then.
    const auto supplier = installSource([&](GUIDvalue) { return store(supplied); }, &store);
    const auto after = unhelpful('b');

    EXPECT_EQ(ESSchema::lookup(guid), expected);
    EXPECT_EQ(ESSchema::lookup(guid), expected);
    // The search stopped at the supplier, so b was not asked. The second lookup found the schema
    // registered and asked nobody.
    EXPECT_EQ(asked, "a");
}

TEST(ESSchemaManager, ASourceMayMakeASchemaWithTheBuilder) {
    // The builder registers the schema while the lookup is still running, so the manager is
    // entered again from within a source.
    const auto source =
        installSource([](GUIDvalue wanted) { return wanted == guid ? buildSchema(1, noFields) : nullptr; });
    ESSchema* const made = ESSchema::lookup(guid);
    EXPECT_EQ(ESSchema::listSchemas(), Schemas{made});

    ESSchema* const ofFirst = deposit(documentSchema(1, oneCount), first);
    const ReportRecorder reports;
    // The refusal of the builder inside the source must not escape from the lookup. It counts as
    // finding nothing, and no warning is reported.
    EXPECT_EQ(ESSchema::lookup(guid), nullptr) << "the builder cannot finish in a conflict";
    EXPECT_EQ(ESSchema::lookupConflictingSchema(guid, first), ofFirst);
    EXPECT_EQ(reports.warnings, std::vector<AString>());
}

TEST(ESSchemaManager, ResolvesAConflictPerDocumentUntilTheLastIsReleased) {
    ESSchema* const registered = leafSchema(1);
    // Without a conflict there is nothing to resolve, although a schema is registered.
    EXPECT_EQ(ESSchema::lookupConflictingSchema(guid, first), nullptr);
    // The entity keeps pointing to the definition deposited first, while the document deposits
    // another below.
    const ESEntity keptByAnAddIn(deposit(documentSchema(1, noFields), first));
    ESSchema* const ofFirst = deposit(documentSchema(1, noFields), first);
    EXPECT_EQ(ESSchema::lookup(guid), nullptr);
    EXPECT_EQ(ESSchema::lookupConflictingSchema(guid, first), ofFirst);
    // The second document has no definition of its own and falls back to the registered one.
    EXPECT_EQ(ESSchema::lookupConflictingSchema(guid, second), registered);
    EXPECT_EQ(ESSchema::lookupConflictingSchemas(first), Schemas{ofFirst});
    EXPECT_EQ(ESSchema::lookupConflictingSchemas(second), Schemas{registered});

    Owner<ESSchema> refused = documentSchema(1, noFields);
    // In a conflict store cannot choose and returns null. The caller then still owns the schema,
    // so it can be deposited on the next line.
    EXPECT_EQ(ESSchema::store(&refused), nullptr);
    deposit(std::move(refused), second);
    ESSchema::releaseConflictingSchemas(first);
    // The document has released its schemas, but the entity can still read the one it was made
    // with.
    EXPECT_EQ(keptByAnAddIn.getSchemaGUID(), guid);
    // The second document still has a definition of its own, so the conflict goes on until that is
    // released too.
    EXPECT_EQ(ESSchema::lookup(guid), nullptr);
    ESSchema::releaseConflictingSchemas(second);
    EXPECT_EQ(ESSchema::lookup(guid), registered);
}

TEST(ESSchemaManager, AGuidThatWasNeverRegisteredIsFreeAfterItsDocuments) {
    deposit(documentSchema(1, noFields), first);
    ESSchema* const ofSecond = deposit(documentSchema(1, noFields), second);
    ESSchema::releaseConflictingSchemas(first);
    EXPECT_EQ(ESSchema::lookupConflictingSchema(guid, second), ofSecond);
    // No schema was ever registered under this GUID, so a document without its own definition has
    // nothing to fall back on.
    EXPECT_EQ(ESSchema::lookupConflictingSchema(guid, first), nullptr);
    ESSchema::releaseConflictingSchemas(second);
    // The builder can finish again, even with fields that neither document had.
    EXPECT_NE(leafSchema(1), nullptr);
}

TEST(ESSchemaManager, ADocumentIsLoadedWithItsOwnDefinitionWhateverASourceSupplies) {
    ESSchema* const registered = leafSchema(1);
    ESSchema* const own =
        deposit(documentSchema(
                    1, [](ESSchemaBuilder& builder) { builder.addSimpleField("Other", esClassOf<short>()); }),
                first);
    // Offers the registered schema for any GUID. The document's own definition must take
    // precedence.
    const auto source = installSource([&](GUIDvalue) { return registered; });
    SampleModel model;
    model.m_entity = ESEntity(registered);
    EXPECT_TRUE(storedAndLoaded(model)->m_entity == model.m_entity); // no hook, so no document

    // Tells the load which document it belongs to, and with that which definition applies.
    ESSchema::s_lookupDocument = [](const DataAccessTokenBase&) { return first; };
    model.m_entity = ESEntity(own);
    // Other exists only in the document's definition, so the value survives only if the load picks
    // that one.
    model.m_entity.set<short>("Other", 7);
    EXPECT_TRUE(storedAndLoaded(model)->m_entity == model.m_entity);
}

TEST(ESSchemaManager, JSONIsReadWithTheDefinitionOfItsDocument) {
    buildSchema(1, noFields);
    SampleModel model;
    model.m_entity = ESEntity(deposit(documentSchema(1, oneCount), first));
    model.m_entity.set("Count", 7);
    JSON::Value json = JSON::toJSON(&model);
    // The registered schema has no Count. Passing the document makes the reader use the definition
    // that has it.
    EXPECT_TRUE(static_cast<SampleModel&>(*JSON::fromJSON(json, first)).m_entity == model.m_entity);
}

TEST(ESSchemaManager, EntitiesAreStoredWithTheDefinitionThatTheirDocumentLoads) {
    // Static, so that the hook below can read it without a capture.
    static ADocument* opened = nullptr;
    ESSchema* const registered = buildSchema(1, [](ESSchemaBuilder& builder) {
        builder.addSimpleField("Count", esClassOf<int>());
        builder.addSimpleField("Mark", esClassOf<AString>());
        builder.addSimpleField("Size", esClassOf<int>());
    });
    // Only Count has the same name and type in both definitions. Size is an int in one and a short
    // in the other, so its value is not carried over.
    ESSchema* const ofFirst =
        deposit(documentSchema(1,
                               [](ESSchemaBuilder& builder) {
                                   builder.addSimpleField("Also", esClassOf<ElementId>());
                                   builder.addSimpleField("Count", esClassOf<int>());
                                   builder.addSimpleField("Size", esClassOf<short>());
                               }),
                first);
    ESEntity parent(parentSchema(2, 1));
    // Mixes both definitions in one array and numbers the children 7, 8 and 9, so any store has to
    // convert at least one of them.
    Arr<ESEntity> children = {ESEntity(registered), ESEntity(ofFirst), ESEntity(registered)};
    for (int i = 0; i < children.size(); ++i) children[i].set("Count", i + 7);
    parent.set("Children", children);
    SampleModel model;
    model.m_entity = parent;

    // For the first document the children of the registered schema lose Mark and Size. For the
    // others the middle child loses Also and Size.
    const struct {
        ADocument* document;
        const ESSchema* applied;
        const char* lostFields;
    } cases[] = {{first, ofFirst, "Mark, Size"},
                 {second, registered, "Also, Size"},
                 {nullptr, registered, "Also, Size"}};
    for (const auto& test : cases) {
        const ReportRecorder reports;
        const std::string bytes = stored(model, {.m_document = test.document});
        // One warning for the whole store, although for the first document two children lose the
        // same fields.
        EXPECT_EQ(reports.warnings, std::vector<AString>{lossOf(test.lostFields)});

        opened = test.document;
        ESSchema::s_lookupDocument = [](const DataAccessTokenBase&) { return opened; };
        const Owner<SampleModel> loaded = TestReader(bytes).load<SampleModel>();
        // The hook must be gone before the next round, as storing without a document is refused
        // while a hook is set.
        ESSchema::s_lookupDocument = nullptr;
        int count = 7;
        for (const ESEntity& child : loaded->m_entity.get<Arr<ESEntity>>("Children")) {
            EXPECT_EQ(child.getSchema(), test.applied);
            EXPECT_EQ(child.get<int>("Count"), count++);
            if (test.applied == ofFirst) {
                // The children that had no such field get the default for it.
                EXPECT_EQ(child.get<ElementId>("Also"), ElementId());
            }
        }
        // Starting from 7, the count reaches 10 only if all three children were loaded.
        EXPECT_EQ(count, 10);
    }

    // The last round left opened null, so the hook names no document. Its mere presence is enough
    // for the store to be refused.
    ESSchema::s_lookupDocument = [](const DataAccessTokenBase&) { return opened; };
    const ReportRecorder reports;
    EXPECT_EQ(thrownCause<Archive::Exception>([&] { stored(model); }), Archive::SoftwareProblem)
        << "a load will know the document, but the store does not";
}

TEST(ESSchemaManager, WithinTheProcessAnEntityKeepsItsDefinition) {
    // Erasing is refused as long as no hook is set. This one does nothing, as the test has no
    // document whose entities need changing.
    ESSchema::s_eraseSchema = [](ESSchema*, Arr<ESSchema*>&) {};
    EntityShelf shelf;
    // One entity has the registered definition and the other has that of a document.
    shelf.m_entities = {ESEntity(buildSchema(1, oneCount)),
                        ESEntity(deposit(documentSchema(1, noFields), first))};
    shelf.m_entities[0].set("Count", 7);
    const std::string bytes = storedWithinTheProcess(shelf);

    ESSchema::eraseSchemaAndAllEntities(shelf.m_entities[0].getSchema(), /*skipWriteCheck=*/false);
    ESSchema::releaseConflictingSchemas(first);
    // Both definitions were gone from the lookups before the load. Entities of different schemas
    // are not equal, so each must have returned to its own.
    EXPECT_TRUE(loadedWithinTheProcess(bytes)->m_entities == shelf.m_entities);
}

TEST(ESSchemaManager, AnUndoneEntityHasTheSchemaThatItsAddInFinds) {
    ESSchema::s_eraseSchema = [](ESSchema*, Arr<ESSchema*>&) {};
    EntityShelf shelf;
    shelf.m_entities = {ESEntity(buildSchema(1, oneCount))};
    shelf.m_entities[0].set("Count", 7);
    // First the erasure alone is undone, then the same definition is built anew before the undo.
    // Each round erases what the lookup finds, which in the second round is what the first undo
    // brought back.
    for (const bool isDefinedAnew : {false, true}) {
        const std::string bytes = storedWithinTheProcess(shelf);
        ESSchema::eraseSchemaAndAllEntities(ESSchema::lookup(guid), /*skipWriteCheck=*/false);
        if (isDefinedAnew) buildSchema(1, oneCount);
        const Owner<EntityShelf> undone = loadedWithinTheProcess(bytes);
        ESSchema* const schema = ESSchema::lookup(guid);
        ASSERT_NE(schema, nullptr);
        // Reads through a field object of the schema that the lookup finds. The call would be
        // refused if the entity belonged to any other schema.
        EXPECT_EQ(undone->m_entities[0].get<int>(schema->getField("Count")), 7);
    }

    ESSchema::eraseSchemaAndAllEntities(ESSchema::lookup(guid), /*skipWriteCheck=*/false);
    JSON::Value json = JSON::toJSON(&shelf);
    // Reading JSON copes with the erased schema as well.
    EXPECT_EQ(static_cast<EntityShelf&>(*JSON::fromJSON(json)).m_entities[0].get<int>("Count"), 7);
}

TEST(ESSchemaManager, AnotherProcessKnowsADefinitionByTheSameId) {
    ESSchema::s_eraseSchema = [](ESSchema*, Arr<ESSchema*>&) {};
    const auto idOf = [](const DefineSchema& define) {
        ESSchema* const schema = buildSchema(1, define);
        const GUIDvalue id = getSchemaManager().ownIdOf(*schema);
        // Makes room for the next definition under the same GUID, which the builder would
        // otherwise refuse.
        ESSchema::eraseSchemaAndAllEntities(schema, /*skipWriteCheck=*/false);
        return id;
    };
    // Keeps the fields and changes the documentation. The id must be the same, so texts do not
    // enter into it, while a different set of fields gives a different id.
    const DefineSchema withNewTexts = [](ESSchemaBuilder& builder) {
        oneCount(builder.setDocumentation("New"));
    };
    EXPECT_EQ(idOf(oneCount), idOf(withNewTexts));
    EXPECT_NE(idOf(oneCount), idOf(noFields));
}

TEST(ESSchemaManager, ASchemaThatIsErasedInAConflictCanBeDefinedAnewForAllDocuments) {
    ESSchema::s_eraseSchema = [](ESSchema*, Arr<ESSchema*>&) {};
    ESSchema* const registered = leafSchema(1);
    deposit(documentSchema(1, oneCount), first);
    // Erases the definition of the document together with the registered one, so nothing is left
    // for the first document either.
    ESSchema::eraseSchemaAndAllEntities(registered, /*skipWriteCheck=*/false);
    EXPECT_EQ(ESSchema::lookup(guid), nullptr);
    EXPECT_EQ(ESSchema::lookupConflictingSchemas(first), Schemas());
    ESSchema* const successor = buildSchema(1, noFields);
    // Releasing the document afterwards must not bring back the old conflict.
    ESSchema::releaseConflictingSchemas(first);
    EXPECT_EQ(ESSchema::lookup(guid), successor);
    EXPECT_EQ(registered->getGUID(), guid) << "entities may still point to it";
}

// The first document had a definition of its own. An undo loads the entities that were erased.
struct ErasedInAConflict : testing::Test {
    // Members are initialized in the order of their declaration, and all four before the body of
    // the constructor. Both data strings are therefore written while the conflict exists, and the
    // erasure comes after them.
    ESSchema* const registered = buildSchema(1, oneCount);
    ESSchema* const ofFirst = deposit(documentSchema(1, noFields), first);
    const std::string dataOfFirst = storedData(ofFirst);
    const std::string dataOfSecond = storedData(registered);

    ErasedInAConflict() {
        ESSchema::s_eraseSchema = [](ESSchema*, Arr<ESSchema*>&) {};
        ESSchema::s_lookupDocument = [](const DataAccessTokenBase&) -> ADocument* {
            ESSchema::listSchemas(); // hosts may ask for schemas here
            return nullptr;
        };
        ESSchema::eraseSchemaAndAllEntities(registered, /*skipWriteCheck=*/false);
    }

    // Static because the member initializers call it before the fixture is complete.
    static std::string storedData(ESSchema* schema) {
        EntityShelf shelf;
        shelf.m_entities = {ESEntity(schema)};
        return storedWithinTheProcess(shelf);
    }
};

TEST_F(ErasedInAConflict, EachDocumentHasItsDefinitionAgainAfterAnUndo) {
    SampleModel keptInMemory;
    keptInMemory.m_entity = ESEntity(registered);
    // The first two load data of one document each. The third stores an entity that stayed in
    // memory, which also brings its schema back.
    const std::function<void()> undos[] = {[&] { loadedWithinTheProcess(dataOfFirst); },
                                           [&] { loadedWithinTheProcess(dataOfSecond); },
                                           [&] { stored(keptInMemory, {.m_document = second}); }};
    for (const auto& undo : undos) {
        undo();
        // Each undo mentions just one of the definitions, yet both documents must have theirs
        // again.
        EXPECT_EQ(ESSchema::lookupConflictingSchema(guid, first), ofFirst);
        EXPECT_EQ(ESSchema::lookupConflictingSchema(guid, second), registered);
        // Returns to the erased state, so the next way of undoing starts from the same point.
        ESSchema::eraseSchemaAndAllEntities(registered, /*skipWriteCheck=*/false);
    }

    // The first document is closed while everything is erased, so this undo brings the registered
    // schema back without a conflict and a plain lookup finds it.
    ESSchema::releaseConflictingSchemas(first);
    loadedWithinTheProcess(dataOfSecond);
    EXPECT_EQ(ESSchema::lookup(guid), registered);
}

TEST_F(ErasedInAConflict, ADocumentWithTheSameFieldsMayBeClosedBeforeTheUndo) {
    loadedWithinTheProcess(dataOfFirst);
    for (const bool isClosedBeforeTheErasure : {true, false}) {
        // The second document gets the same fields as the first and is closed either before or
        // after the erasure. In both cases the undo must restore the first document's definition
        // alone, and the second falls back to the registered schema.
        deposit(documentSchema(1, noFields), second);
        if (isClosedBeforeTheErasure) ESSchema::releaseConflictingSchemas(second);
        ESSchema::eraseSchemaAndAllEntities(registered, /*skipWriteCheck=*/false);
        ESSchema::releaseConflictingSchemas(second);
        loadedWithinTheProcess(dataOfFirst);
        EXPECT_EQ(ESSchema::lookupConflictingSchema(guid, first), ofFirst);
        EXPECT_EQ(ESSchema::lookupConflictingSchema(guid, second), registered);
    }
}

TEST_F(ErasedInAConflict, ASuccessorWithTheFieldsOfADocumentComesBackForAllDocuments) {
    // The successor has the same fields as the definition that the first document once had. Its
    // data must lead back to the successor and not revive the earlier conflict.
    ESSchema* const successor = buildSchema(1, noFields);
    const std::string data = storedData(successor);
    ESSchema::eraseSchemaAndAllEntities(successor, /*skipWriteCheck=*/false);
    loadedWithinTheProcess(data);
    EXPECT_EQ(ESSchema::lookup(guid), successor);
}

TEST_F(ErasedInAConflict, WhatWasErasedBeforeTheConflictComesBackWithoutIt) {
    ESSchema* const older = leafSchema(1);
    const std::string data = storedData(older);
    ESSchema::eraseSchemaAndAllEntities(older, /*skipWriteCheck=*/false);
    ESSchema* const successor = buildSchema(1, oneCount);
    deposit(documentSchema(1, noFields), first);
    ESSchema::eraseSchemaAndAllEntities(successor, /*skipWriteCheck=*/false);
    loadedWithinTheProcess(data);
    // A plain lookup finds nothing in a conflict. The result shows that the older schema is back
    // and that the later conflict, erased after it, is not.
    EXPECT_EQ(ESSchema::lookup(guid), older);
}

TEST_F(ErasedInAConflict, WhatHasBeenDefinedAnewStaysAfterAnUndo) {
    ESSchema* const successor = leafSchema(1);
    // Neither the old definition of the first document nor the one once registered may displace
    // the successor or start a conflict with it.
    for (const std::string& data : {dataOfFirst, dataOfSecond}) {
        loadedWithinTheProcess(data);
        EXPECT_EQ(ESSchema::lookup(guid), successor);
    }
}

TEST(ESSchemaManager, AnUndoneEntityIsAsPrivateAsBeforeThoughAClosedDocumentHadAPublicDefinition) {
    ESSchema::s_eraseSchema = [](ESSchema*, Arr<ESSchema*>&) {};
    EntityShelf shelf;
    // Only the vendor may read it. Its fields match those of the document's definition below, so
    // fields alone cannot tell the two apart.
    shelf.m_entities = {ESEntity(buildSchema(1, [](ESSchemaBuilder& builder) {
        builder.setVendorId("ACME").setReadAccessLevel(ESAccessLevel::Vendor);
    }))};
    deposit(documentSchema(1, noFields), first);
    // Stored while both definitions exist. Before the load the document is closed and the
    // registered schema is erased.
    const std::string bytes = storedWithinTheProcess(shelf);
    ESSchema::releaseConflictingSchemas(first);
    ESSchema::eraseSchemaAndAllEntities(ESSchema::lookup(guid), /*skipWriteCheck=*/false);
    EXPECT_EQ(loadedWithinTheProcess(bytes)->m_entities[0].getSchema()->getReadAccessLevel(),
              ESAccessLevel::Vendor);
}

TEST(ESSchemaManager, AnEntityOfAnErasedSchemaIsUsableOnlyIfTheNewOneHasItsFields) {
    ESSchema::s_eraseSchema = [](ESSchema*, Arr<ESSchema*>&) {};
    // Replaces the registered schema. Entities made before keep pointing to the erased one, which
    // is what this test is about.
    const auto redefine = [](const DefineSchema& define) {
        ESSchema::eraseSchemaAndAllEntities(ESSchema::lookup(guid), /*skipWriteCheck=*/false);
        buildSchema(1, define);
    };
    ESEntity old(buildSchema(1, oneCount));
    old.set("Count", 7);
    ESEntity parent(parentSchema(2, 1));
    const ReportRecorder reports;

    redefine([](ESSchemaBuilder& builder) {
        builder.addSimpleField("Count", esClassOf<int>()).setDocumentation("New");
    });
    // The replacement differs only in documentation, so the old entity still fits and is accepted
    // as a sub-entity.
    parent.set("Child", old);
    EXPECT_EQ(loadedEntities(storedEntities({old}))[0].get<int>("Count"), 7);

    redefine([](ESSchemaBuilder& builder) { builder.addSimpleField("Wall", esClassOf<ElementId>()); });
    // The fields differ now, so the entity may not be put into another one.
    EXPECT_EQ(refusalOf([&] { parent.set("Child", old); }).summary,
              "ArgumentException(value): The Entity's Schema has been replaced by a different Schema with "
              "the same identity.");
    // Storing goes on where set refuses. The entity is converted to the new schema: Count is lost
    // with a warning, and Wall starts at its default.
    const ESEntity stored = loadedEntities(storedEntities({old}))[0];
    EXPECT_EQ(stored.get<ElementId>("Wall"), ElementId());
    // The recorder has been running since before the first replacement, so this also shows that
    // the change of documentation caused no warning.
    EXPECT_EQ(reports.warnings, std::vector<AString>{lossOf("Count")});
}

TEST(ESSchemaManager, AnErasedSchemaIsRegisteredAgainWhenItsEntitiesAreStored) {
    ESSchema::s_eraseSchema = [](ESSchema*, Arr<ESSchema*>&) {};
    ESSchema* const schema = buildSchema(1, oneCount);
    // Lives through the erasure and holds on to its schema.
    const ESEntity undone(schema);
    ESSchema::eraseSchemaAndAllEntities(schema, /*skipWriteCheck=*/false);
    EXPECT_EQ(ESSchema::listSchemas(), Schemas());
    EXPECT_TRUE(loadedEntities(storedEntities({undone}))[0] == undone);
    // The same schema object is registered again, not a new one with equal fields.
    EXPECT_EQ(ESSchema::listSchemas(), Schemas{schema});

    deposit(documentSchema(1, noFields), first);
    ESSchema::eraseSchemaAndAllEntities(schema, /*skipWriteCheck=*/false);
    storedEntities({undone});
    // The schema was erased in a conflict this time. The plain lookup finds it, so storing has
    // brought it back for all documents.
    EXPECT_EQ(ESSchema::lookup(guid), schema);
}

TEST(ESSchemaManager, AnEntityOfASchemaWithoutAClassStopsTheLoad) {
    // Kept outside the registry, it serves to make an entity that can be stored.
    const Owner<ESSchema> schema = documentSchema(1, noFields);
    SampleModel model;
    model.m_entity = ESEntity(schema.get());
    // Goes into the registry under the same GUID without having been set up, so the load finds the
    // schema but cannot make an entity from it.
    auto notSetUp = makeOwner<ESSchema>(*schema);
    ESSchema::store(&notSetUp);
    const ReportRecorder reports;
    EXPECT_EQ(TestReader(stored(model)).loadFailure(), Archive::CorruptData);
}

TEST(ESSchemaManager, FindsEachSuperSchemaOnceAlsoInARing) {
    ESSchema* const top = parentSchema(1, 3);
    // The first number is the schema's own GUID, the second that of its sub-schema. Schemas 2 and
    // 4 contain each other, which closes the ring.
    ESSchema* const ringEnd = parentSchema(2, 4);
    ESSchema* const middle = parentSchema(3, 2);
    ESSchema* const ringStart = parentSchema(4, 2);
    // Schemas 3 and 4 contain 2 directly, and 1 contains it through 3. Going round the ring leads
    // back to 2 itself, which is left out.
    EXPECT_EQ(ESSchema::computeSuperSchemas(ringEnd, nullptr), (Schemas{top, middle, ringStart}));
    EXPECT_EQ(ESSchema::computeSuperSchemas(top, nullptr), Schemas());
}

TEST(ESSchemaManager, ErasureReachesSubEntitiesOfSchemasInConflict) {
    ESSchema* const leaf = leafSchema(1);
    // The registered schema 2 has no fields. The first document's definition of it has the
    // sub-entity, so schema 3 contains the leaf only by way of that document.
    buildSchema(2, noFields);
    ESSchema* const parent = deposit(
        documentSchema(2,
                       [](ESSchemaBuilder& builder) {
                           builder.addSimpleField("Child", esClassOf<ESEntity>()).setSubSchemaGUID(guid);
                       }),
        first);
    ESSchema* const top = parentSchema(3, 2);
    // For the second document the registered definition applies, and the chain from the top to the
    // leaf is broken there.
    EXPECT_EQ(ESSchema::computeSuperSchemas(leaf, second).find([&](auto* found) { return found == top; }),
              -1);

    // Static, so that the hook can reach it without a capture. It stands for an entity in a
    // document.
    static ESEntity entity;
    ESEntity child(parent);
    child.set("Child", ESEntity(leaf));
    entity = ESEntity(top);
    entity.set("Children", Arr<ESEntity>{child});
    // Shares all the blocks, so the erasure has to detach every level on the way down.
    const ESEntity untouched = entity;

    EXPECT_FALSE(refusalOf([&] {
                     ESSchema::eraseSchemaAndAllEntities(leaf, /*skipWriteCheck=*/false);
                 }).summary.isEmpty());
    EXPECT_EQ(ESSchema::lookup(guid), leaf); // there is no hook yet
    ESSchema::s_eraseSchema = [](ESSchema* schema, Schemas& superSchemas) {
        // The manager passes the schemas that can contain the erased one, and they guide the walk
        // through the nested entities.
        entity.eraseSubEntities(schema, superSchemas);
    };
    ESSchema::eraseSchemaAndAllEntities(leaf, /*skipWriteCheck=*/false);

    EXPECT_FALSE(entity.get<Arr<ESEntity>>("Children")[0].get<ESEntity>("Child").isValid());
    // The sharer still has its leaf, whose Number is the default 0.
    EXPECT_EQ(untouched.get<Arr<ESEntity>>("Children")[0].get<ESEntity>("Child").get<int>("Number"), 0);
    EXPECT_EQ(ESSchema::lookup(guid), nullptr);
    // The field must not keep a pointer to the erased schema. It finds its sub-schema by GUID and
    // so picks up the successor as soon as there is one.
    EXPECT_EQ(parent->getField("Child")->getSubSchema(), nullptr);
    ESSchema* const successor = leafSchema(1);
    EXPECT_EQ(parent->getField("Child")->getSubSchema(), successor);
}

} // namespace
