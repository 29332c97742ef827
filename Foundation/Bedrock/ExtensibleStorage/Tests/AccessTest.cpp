// Every way to a value asks the host.
#include "SampleSchemas.h"

namespace {

const AString noReading =
    "InvalidOperationException: Reading of Entities of this Schema is not allowed to the current add-in.";
const AString noWriting =
    "InvalidOperationException: Writing of Entities of this Schema is not allowed to the current add-in.";

// Gives the schema an owner for the host to be asked about, and one int field for the tests to
// reach.
DefineSchema restricted(ESAccessLevel::Enum read, ESAccessLevel::Enum write) {
    return [=](ESSchemaBuilder& builder) {
        builder.setVendorId("acme").setApplicationGUID(guidNumber(99));
        builder.setReadAccessLevel(read).setWriteAccessLevel(write).addSimpleField("Number",
                                                                                   esClassOf<int>());
    };
}

// From here on the host grants Public alone. What a test needs from a restricted schema, such as
// an entity or a field, must be obtained before this call.
void becomeAnotherVendor() {
    ESSchema::s_checkAccess = [](ESAccessLevel::Enum level, const AString&, const GUIDvalue&) {
        return level == ESAccessLevel::Public;
    };
}

// An empty result means that the call went through.
template <class Call> AString failureOf(const Call& call) { return refusalOf(call).summary; }

TEST(Access, TheHostIsAskedWithTheSchemasOwnerEvenForPublic) {
    ESSchema* const schema = buildSchema(1, restricted(ESAccessLevel::Public, ESAccessLevel::Application));
    EXPECT_TRUE(schema->writeAccessGranted());
    ESSchema::s_checkAccess = [](ESAccessLevel::Enum level, const AString& vendorId,
                                 const GUIDvalue& application) {
        // The vendor was given to the builder as "acme"; the host is asked with it in upper case.
        return level == ESAccessLevel::Application && vendorId == u"ACME" && application == guidNumber(99);
    };
    EXPECT_TRUE(schema->writeAccessGranted());
    // Reading is Public, yet it is refused because this hook says no: the level by itself grants
    // nothing.
    EXPECT_FALSE(schema->readAccessGranted());
}

TEST(Access, ADamagedLevelGrantsNothing) {
    ESSchema schema;
    // Written straight into the stored member, past the builder and its setters.
    storedMember<int>(schema, "m_readAccessLevel") = 0;
    const Refusal refusal = refusalOf([&] { schema.listFields(); });
    EXPECT_EQ(refusal.summary, "InternalException: An internal error has occurred.");
    // The id shows that the failure arises in the access check that `listFields` makes, not in
    // `listFields` itself.
    EXPECT_EQ(refusal.id.getFunction(), "bool __cdecl ESSchema::checkAccess(enum ESAccessLevel::Enum) const");
}

TEST(Access, ReadingIsRefusedEvenWithAFieldInHand) {
    ESSchema* const schema = buildSchema(1, restricted(ESAccessLevel::Vendor, ESAccessLevel::Public));
    // Taken while reading is still granted, since `getField` itself refuses afterwards.
    ESField* const field = schema->getField("Number");
    ESEntity entity(schema);
    becomeAnotherVendor();
    EXPECT_EQ(failureOf([&] { schema->getField("Number"); }), noReading);
    EXPECT_EQ(failureOf([&] { schema->listFields(); }), noReading);
    EXPECT_EQ(failureOf([&] { entity.get<int>("Number"); }), noReading);
    EXPECT_EQ(failureOf([&] { entity.get<int>(field); }), noReading);
    EXPECT_EQ(failureOf([&] { entity.clear("Number"); }), noReading);
    // Writing is Public, and with the field in hand nothing has to be looked up by name, so no
    // read access is needed.
    EXPECT_EQ(failureOf([&] { entity.set(field, 1); }), "");
}

TEST(Access, WritingIsRefusedOnEveryWay) {
    ESSchema* const schema = buildSchema(1, restricted(ESAccessLevel::Public, ESAccessLevel::Vendor));
    ESEntity entity(schema);
    becomeAnotherVendor();
    // Creating an entity already counts as writing, whether the schema is given by pointer or by
    // GUID.
    EXPECT_EQ(failureOf([&] { ESEntity{schema}; }), noWriting);
    EXPECT_EQ(failureOf([&] { ESEntity{guidNumber(1)}; }), noWriting);
    EXPECT_EQ(failureOf([&] { entity.set("Number", 1); }), noWriting);
    // Reading is Public, so `getField` succeeds and the refusal comes from `set`.
    EXPECT_EQ(failureOf([&] { entity.set(schema->getField("Number"), 1); }), noWriting);
    // Still the initial 0: neither refused call has changed the entity.
    EXPECT_EQ(entity.get<int>("Number"), 0);

    ESSchema::s_eraseSchema = [](ESSchema*, Arr<ESSchema*>&) {};
    // A document's definition with the same GUID but without the restriction. Naming it must not
    // help, because the registered schema would be erased with it.
    const Owner<ESSchema> lookalike = documentSchema(1, noFields);
    for (ESSchema* const named : {schema, lookalike.get()})
        EXPECT_EQ(failureOf([&] { ESSchema::eraseSchemaAndAllEntities(named, /*skipWriteCheck=*/false); }),
                  "ArgumentException(schema): No write access to this Schema.");
    // The same call goes through once the check is skipped, and the GUID is then no longer
    // registered.
    ESSchema::eraseSchemaAndAllEntities(schema, /*skipWriteCheck=*/true);
    EXPECT_EQ(ESSchema::lookup(guidNumber(1)), nullptr);
}

TEST(Access, ASubSchemaProtectsItsFieldAlsoInAConflict) {
    const DefineSchema secret = restricted(ESAccessLevel::Vendor, ESAccessLevel::Vendor);
    // The restricted definition is registered alone, then registered beside a document's open one,
    // then a document's own beside an open registered one. The last case fails if only the
    // registered schema is asked.
    const std::function<void(DWORD)> arrangements[] = {
        [&](DWORD guid) { buildSchema(guid, secret); },
        [&](DWORD guid) {
            buildSchema(guid, secret);
            deposit(documentSchema(guid, noFields), documentNumber(1));
        },
        [&](DWORD guid) {
            buildSchema(guid, noFields);
            deposit(documentSchema(guid, secret), documentNumber(1));
        },
    };
    becomeAnotherVendor();
    DWORD guid = 0;
    for (const auto& arrange : arrangements) {
        // The first pass builds parent 100 with sub-schema 1, the next ones 101 with 2 and 102
        // with 3. `++guid` below then defines exactly the sub-schema that the parent names, and no
        // pass meets definitions of an earlier one.
        ESEntity parent(parentSchema(guid + 100, guid + 1));
        EXPECT_EQ(failureOf([&] { parent.clear("Child"); }), ""); // the sub-schema is unknown
        arrange(++guid);
        const AString prevented = "This field's subschema prevents writing.";
        // An invalid entity fits a field of any sub-schema, so only the missing access can be the
        // reason for this refusal.
        EXPECT_EQ(failureOf([&] { parent.set("Child", ESEntity()); }),
                  "ArgumentException(field): " + prevented);
        EXPECT_EQ(failureOf([&] { parent.clear("Children"); }), "ArgumentException(fieldName): " + prevented);
        EXPECT_EQ(failureOf([&] { parent.clear(parent.getSchema()->getField("Child")); }),
                  "ArgumentException(field): " + prevented);
        EXPECT_EQ(failureOf([&] { parent.get<Arr<ESEntity>>("Children"); }),
                  "ArgumentException(field): This field's subschema prevents reading.");
    }
}

} // namespace
