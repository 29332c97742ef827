/*
 * Tests how a schema compares, copies, loads and sets itself up, and how a field picks its units.
 * Most schema tests build a small schema, pass it through an archive with loadedCopyOf, and then
 * edit the stored members by name. They go on to compare the result or call setupDataDictionary,
 * which checks the fields and gives the schema its class. The field tests at the end need no
 * loaded schema, and two of them work on a bare ESField with just its unit type set.
 */
#include "SampleSchemas.h"

#include "Bedrock/Archive/Graph/Tests/ArchiveTesting.h"
#include "Testing/ReportRecorder.h"

namespace {

using enum DisplayUnitType::Enum;

Arr<ESField>& fieldsOf(ESSchema& schema) { return storedMember<Arr<ESField>>(schema, "m_fields"); }

// Stores and loads a whole SampleModel and then moves the schema out, so the caller owns it after
// the model is gone. The copy may be damaged freely without touching the source. Tests that need
// its class call setupDataDictionary afterwards.
Owner<ESSchema> loadedCopyOf(const ESSchema& schema) {
    SampleModel model;
    model.m_schema = makeOwner<ESSchema>(schema);
    return std::move(storedAndLoaded(model)->m_schema);
}

TEST(ESSchema, ACopyIsEqualUntilAnyMemberDiffers) {
    ESSchema* const schema = leafSchema(1);
    const auto first = [](ESSchema& copy) -> ESField& { return fieldsOf(copy)[0]; };
    // Each entry changes exactly one stored member, so an inequality can only come from that
    // member. A member added to the comparison needs its own entry here.
    const std::function<void(ESSchema&)> changes[] = {
        [](ESSchema& copy) { storedMember<AString>(copy, "m_schemaName") = "SAMPLE"; },
        [](ESSchema& copy) { storedMember<AString>(copy, "m_vendorId") = "ACME"; },
        [](ESSchema& copy) { storedMember<GUIDvalue>(copy, "m_applicationGUID") = guidNumber(9); },
        [](ESSchema& copy) { storedMember<int>(copy, "m_readAccessLevel") = ESAccessLevel::Vendor; },
        [](ESSchema& copy) { storedMember<int>(copy, "m_writeAccessLevel") = ESAccessLevel::Vendor; },
        [](ESSchema& copy) { fieldsOf(copy).remove(0); },
        [&](ESSchema& copy) { storedMember<AString>(first(copy), "m_fieldName") = "ID"; },
        [&](ESSchema& copy) { storedMember<AString>(first(copy), "m_fieldTypeName") = "int"; },
        [&](ESSchema& copy) { storedMember<int>(first(copy), "m_containerType") = ESContainerType::Array; },
        [&](ESSchema& copy) { storedMember<int>(first(copy), "m_entryIndex") = 0; },
        [&](ESSchema& copy) { storedMember<int>(first(copy), "m_unitType") = UnitType::UT_Length; },
        [&](ESSchema& copy) { storedMember<GUIDvalue>(first(copy), "m_subSchemaGUID") = guidNumber(9); },
    };
    for (const auto& change : changes) {
        // A fresh copy for each change keeps earlier edits from hiding a member that the
        // comparison ignores. The equality check before the edit also proves that the round trip
        // loses nothing.
        const Owner<ESSchema> copy = loadedCopyOf(*schema);
        EXPECT_TRUE(*copy == *schema);
        change(*copy);
        // The pointer difference prints the index of the failing entry, for example 5 for the
        // removed field. It works because the loop variable is a reference into the array.
        EXPECT_FALSE(*copy == *schema) << &change - changes;
    }
}

TEST(ESSchema, ACopyOutlivesItsSourceAndHasNoEntitiesUntilItIsSetUp) {
    // The source is a separate heap copy, so destroying it leaves the schema from leafSchema
    // alone.
    Owner<ESSchema> source = makeOwner<ESSchema>(*leafSchema(1));
    // The source is set up before it is copied, so the null entry below shows that a copy does not
    // take over the finished setup.
    source->setupDataDictionary();
    ESSchema copy = *source;
    source.destroy();
    // The source is already destroyed here, so the copied field must point at its new schema and
    // not at the old one.
    EXPECT_EQ(copy.getField("Text")->getSchema(), &copy);
    EXPECT_EQ(copy.getField("Text")->getEntry(), nullptr);
    EXPECT_TRUE(refusalOf([&] { ESEntity{&copy}; }).summary.find(u"InvalidOperationException") == 0);

    copy.setupDataDictionary();
    ESEntity entity(&copy);
    entity.set<AString>("Text", "kept");
    // Repeating the setup while an entity is alive must not disturb the values that the entity
    // holds.
    copy.setupDataDictionary();
    EXPECT_EQ(entity.get<AString>("Text"), "kept");
}

TEST(ESSchema, ADamagedDefinitionWarnsAndGetsNoClass) {
    const AString damaged = "The fields of schema 00000001-0000-0000-0000-000000000000 are damaged.";
    const auto noTraits = [](const char* type) {
        return AString("Could not find traits for field '") + type +
               "'. This is probably a file saved with a mid-release version of Ostin.";
    };
    // The first four cases break the entry indices or the number of fields and share one message
    // naming the schema. The last three have a type name or container without traits, and their
    // message names the field's type. Both bad containers sit on fields[1], which is stored as
    // int.
    const struct {
        std::function<void(Arr<ESField>&)> damage;
        AString warning;
    } cases[] = {
        {[](auto& fields) { storedMember<int>(fields[0], "m_entryIndex") = 7; }, damaged},
        {[](auto& fields) { storedMember<int>(fields[0], "m_entryIndex") = -1; }, damaged},
        {[](auto& fields) { storedMember<int>(fields[0], "m_entryIndex") = fields[1].getEntryIndex(); },
         damaged},
        {[](auto& fields) {
             // Each appended field takes its own position as index, so the 300th gets 299 and no
             // two appended fields share one. It is the number of fields that must be refused
             // here.
             while (fields.size() < 300) {
                 fields.appendOne(fields[0]);
                 storedMember<int>(fields.last(), "m_entryIndex") = fields.size() - 1;
             }
         },
         damaged},
        {[](auto& fields) { storedMember<AString>(fields[2], "m_fieldTypeName") = "Spline"; },
         noTraits("Spline")},
        {[](auto& fields) { storedMember<int>(fields[1], "m_containerType") = 3; }, noTraits("int")},
        {[](auto& fields) { storedMember<int>(fields[1], "m_containerType") = -9; }, noTraits("int")},
    };
    for (const auto& [damage, warning] : cases) {
        const Owner<ESSchema> schema = loadedCopyOf(*leafSchema(1));
        damage(fieldsOf(*schema));
        // Recording starts just before the setup, and the whole list is compared, so a second
        // warning would fail the test as well.
        const ReportRecorder reports;
        schema->setupDataDictionary();
        EXPECT_EQ(reports.warnings, std::vector{warning});
        EXPECT_EQ(schema->getImpl(), nullptr);
        // The field named Id is asked whichever field was damaged, because one bad field must
        // leave the whole schema without resolved types.
        EXPECT_EQ(schema->getField("Id")->getValueType(), nullptr);
    }
}

TEST(ESSchema, SortsLoadedFieldsAndKnowsBothNamesOfTheStringClass) {
    ESSchema* const original = buildSchema(1, [](ESSchemaBuilder& builder) {
        builder.addSimpleField("A", esClassOf<int>());
        builder.addArrayField("B", AString::s_GetARunTimeClass());
    });
    // A string field is stored under the wrapper's name, while the edit below gives the loaded
    // copy the plain class name.
    EXPECT_EQ(original->getField("B")->getFieldTypeName(), "AStringWrapper");
    const Owner<ESSchema> schema = loadedCopyOf(*original);
    storedMember<AString>(fieldsOf(*schema)[1], "m_fieldTypeName") = "AString";
    // The fields trade places but keep their entry indices, so the setup can restore the order
    // from those.
    std::swap(fieldsOf(*schema)[0], fieldsOf(*schema)[1]);
    schema->setupDataDictionary();
    // A differing type name makes schemas unequal, as the first test shows, so equality here means
    // that the setup also put the stored name back to its usual form.
    EXPECT_TRUE(*schema == *original);
    EXPECT_EQ(ESEntity(schema.get()).get<int>("A"), 0);
}

TEST(ESField, NamesStringsByTheirClassInEveryContainer) {
    const ARuntimeClass* const string = AString::s_GetARunTimeClass();
    ESSchema* const schema = buildSchema(1, [&](ESSchemaBuilder& builder) {
        builder.addSimpleField("Simple", string);
        builder.addArrayField("Array", string);
        builder.addMapField("Map", string, string);
    });
    for (const ESField* field : schema->listFields()) {
        EXPECT_EQ(field->getValueType(), string);
        // Only the map has a key type; the simple and array fields must return null.
        EXPECT_EQ(field->getKeyType(), field->getContainerType() == ESContainerType::Map ? string : nullptr);
    }
}

TEST(ESField, TakesTheUnitsOfItsDimension) {
    // A length takes feet but refuses square metres and undefined units. The unknown unit type
    // accepts metres, so data with a unit type this code does not know stays readable.
    const struct {
        int unitType;
        DisplayUnitType::Enum units;
        bool isCompatible;
    } cases[] = {
        {UnitType::UT_Undefined, DUT_UNDEFINED, true}, {UnitType::UT_Undefined, DUT_CUSTOM, false},
        {UnitType::UT_Custom, DUT_CUSTOM, true},       {UnitType::UT_Custom, DUT_METERS, false},
        {UnitType::UT_Length, DUT_DECIMAL_FEET, true}, {UnitType::UT_Length, DUT_SQUARE_METERS, false},
        {UnitType::UT_Length, DUT_UNDEFINED, false},   {/*from a newer release*/ 130, DUT_METERS, true},
    };
    for (const auto& [unitType, units, isCompatible] : cases) {
        ESField field;
        storedMember<int>(field, "m_unitType") = unitType;
        EXPECT_EQ(field.compatibleDisplayUnitType(units), isCompatible) << unitType << " " << units;
    }
}

TEST(ESField, ConvertsFromAndToItsStorageUnits) {
    ESField field;
    storedMember<int>(field, "m_unitType") = UnitType::UT_Length;
    DisplayUnitType::Enum from = DUT_UNDEFINED, to = DUT_UNDEFINED;
    // The lambda catches a refusal and returns it, while the units come back through from and to,
    // which all the calls share.
    const auto compute = [&](DisplayUnitType::Enum units, ESCopyDirection::Enum direction) {
        return refusalOf([&] { field.checkAndComputeUnitTypes(units, direction, &from, &to); });
    };
    // Reading goes from the stored millimetres to the caller's feet, and writing swaps the pair.
    // Both outputs must therefore be overwritten by the second call.
    compute(DUT_DECIMAL_FEET, ESCopyDirection::Read);
    EXPECT_EQ(std::pair(from, to), std::pair(DUT_MILLIMETERS, DUT_DECIMAL_FEET));
    compute(DUT_DECIMAL_FEET, ESCopyDirection::Write);
    EXPECT_EQ(std::pair(from, to), std::pair(DUT_DECIMAL_FEET, DUT_MILLIMETERS));

    const Refusal copy = compute(DUT_METERS, ESCopyDirection::Copy);
    EXPECT_EQ(copy.summary, "InternalException: Improper routing of ESCopier checks.");
    // The function is compared as full text, and its name there ends in an underscore that the
    // method called above does not have.
    EXPECT_EQ(copy.id.getFunction(),
              "void __cdecl ESField::checkAndComputeUnitTypes_(enum DisplayUnitType::Enum,enum "
              "ESCopyDirection::Enum,enum DisplayUnitType::Enum *,enum DisplayUnitType::Enum *) const");
}

} // namespace
