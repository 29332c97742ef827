/*
 * Checks how a schema is put together: which names, types and settings the builder takes, what
 * finish demands, how the fields are ordered and laid out, and what happens when the GUID is
 * already in use. Fields are added through field builders, and finish then checks the whole
 * definition, sorts it by name and registers it. A failed finish leaves the builder usable, except
 * when the GUID is registered with a different definition. Field builders depend on their schema
 * builder and stop being ready once it has finished or is destroyed.
 */
#include "SampleSchemas.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"

#include <barrier>
#include <thread>

namespace {

const AString finished =
    "InvalidOperationException: The SchemaBuilder has already finished building the Schema.";
// The same text covers a GUID registered with another definition and a GUID on which documents
// disagree. The builder can try again after the second case, but not after the first.
const AString identityTaken =
    "InvalidOperationException: A different Schema with the same identity already exists.";

// Makes strings of an exact length, to test both sides of a length limit.
AString letters(int count) { return CString(u'a', count); }

TEST(ESSchemaBuilder, KnowsTheRulesOfNamesAndVendorIds) {
    const ESSchemaBuilder builder(guidNumber(1));
    // 247 characters are the most a name may have. It may start with an underscore but not with a
    // digit, and letters outside ASCII are accepted.
    for (const AString& name : {letters(247), AString("_"), AString("_1"), AString(u"H\u00F6he2")})
        EXPECT_TRUE(builder.acceptableName(name)) << testing::PrintToString(name);
    for (const AString& name : {letters(248), AString(), AString("1a"), AString("a-b"), AString("a b")})
        EXPECT_FALSE(builder.acceptableName(name)) << testing::PrintToString(name);

    // A vendor id has 4 to 253 characters, so 3 and 254 are refused below.
    for (const AString& id : {letters(4), letters(253), AString("Az09!\"#&'()+,-.:;<=>?_`|~")})
        EXPECT_TRUE(ESSchemaBuilder::vendorIdIsValid(id)) << testing::PrintToString(id);
    EXPECT_FALSE(ESSchemaBuilder::vendorIdIsValid(letters(3)));
    EXPECT_FALSE(ESSchemaBuilder::vendorIdIsValid(letters(254)));
    // Each character is appended to an id that is valid by itself, so a refusal can come from that
    // character alone.
    for (const TCHAR refused : std::u16string_view(u" $%*/@[\\]^{}\u007F\u00F6"))
        EXPECT_FALSE(ESSchemaBuilder::vendorIdIsValid(letters(4) + refused)) << int(refused);
}

TEST(ESSchemaBuilder, RefusesWrongArgumentsInOrderAndAddsNothing) {
    ESSchemaBuilder builder(guidNumber(1));
    ESFieldBuilder count = builder.addSimpleField("Count", esClassOf<int>());
    // Some calls are wrong in two ways and so fix the order of the checks. The name "1" with a
    // null type is refused for the type, while the same name with a valid type is refused for the
    // name.
    const struct {
        std::function<void()> call;
        const char* refusal;
    } cases[] = {
        {[] { ESSchemaBuilder{GUIDvalue()}; }, "ArgumentException(guid): The guid value is invalid."},
        {[&] { builder.setSchemaName(""); }, "ArgumentException(schemaName): The parameter schemaName is not "
                                             "acceptable for naming Extensible Storage objects."},
        {[&] { builder.setVendorId("abc"); }, "ArgumentException(vendorId): The vendorId is invalid."},
        {[&] { builder.setReadAccessLevel(ESAccessLevel::Enum(0)); },
         "ArgumentOutOfRangeException(readAccessLevel): Please refer to ESAccessLevel."},
        {[&] { builder.addSimpleField("1", nullptr); }, "ArgumentNullException(fieldType): Null argument"},
        {[&] { builder.addArrayField("1", esClassOf<int>()); },
         "ArgumentException(fieldName): The parameter fieldName is not acceptable for naming Extensible "
         "Storage objects."},
        {[&] { builder.addSimpleField("a", ESSchema::s_GetARunTimeClass()); },
         "ArgumentException(fieldType): Unsupported field type: ESSchema"},
        {[&] { builder.addArrayField("a", ESField::s_GetARunTimeClass()); },
         "ArgumentException(fieldType): Unsupported field type: ESField"},
        {[&] { builder.addMapField("a", nullptr, nullptr); },
         "ArgumentNullException(keyType): Null argument"},
        {[&] { builder.addMapField("a", esClassOf<double>(), esClassOf<int>()); },
         "ArgumentsInconsistentException(keyType): Unsupported map type: double, int"},
        {[&] { count.setUnitType(UnitType::Enum(130)); },
         "ArgumentOutOfRangeException(units): Please refer to UnitType."},
        {[&] { count.setUnitType(UnitType::UT_Length); },
         "InvalidOperationException: The field type does not utilize unit conversions."},
        {[&] { count.setSubSchemaGUID(guidNumber(2)); },
         "InvalidOperationException: The field type does not utilize SubSchemas."},
    };
    for (const auto& [call, refusal] : cases) EXPECT_EQ(refusalOf(call).summary, refusal);
    // Only Count is there, so no refused call has left a field behind.
    EXPECT_EQ(builder.getSchema()->listFields().size(), 1);
}

TEST(ESSchemaBuilder, ReportsWhatIsMissingOneByOneUntilItCanFinish) {
    ESSchemaBuilder builder(guidNumber(1));
    // Cuts off "InvalidOperationException: ", which is 27 characters long.
    const auto failure = [&] { return refusalOf([&] { builder.finish(); }).summary.mid(27); };
    ESFieldBuilder width = builder.addSimpleField("Width", esClassOf<double>());
    ESFieldBuilder child = builder.addMapField("Child", esClassOf<int>(), esClassOf<ESEntity>());
    // Application access needs both a vendor id and an application GUID, and finish asks for them
    // one after the other.
    builder.setWriteAccessLevel(ESAccessLevel::Application);

    EXPECT_EQ(failure(), "Units are required for field Width");
    // setUnitType refuses 130, so the value is written past it. This shows that finish checks the
    // units again.
    storedMember<int>(*width.getField(), "m_unitType") = 130;
    EXPECT_EQ(failure(), "Invalid units for field Width");
    width.setUnitType(UnitType::UT_Custom);
    EXPECT_EQ(failure(), "SubSchema GUID required for field Child");
    child.setSubSchemaGUID(guidNumber(2));
    EXPECT_EQ(failure(), "VendorId is required for restricted access levels.");
    const AString vendor = "acme.com";
    builder.setVendorId(vendor);
    EXPECT_EQ(failure(), "ApplicationGUID is required for Application access levels.");
    builder.setApplicationGUID(guidNumber(3));
    EXPECT_EQ(failure(), "SchemaName is not set.");

    const ESSchema* const schema = builder.setSchemaName("Done").finish();
    EXPECT_EQ(ESSchema::lookup(guidNumber(1)), schema);
    // The schema holds the vendor id in upper case. The caller's string must keep its own
    // spelling, as the next check shows.
    EXPECT_EQ(schema->getVendorId(), "ACME.COM");
    EXPECT_EQ(vendor, "acme.com");
    EXPECT_EQ(refusalOf([&] { builder.finish(); }).summary, finished);
    // The name is wrong as well, but the finished state is reported first.
    EXPECT_EQ(refusalOf([&] { builder.addSimpleField("1", esClassOf<int>()); }).summary, finished);
    EXPECT_FALSE(builder.copy()->ready());
}

TEST(ESSchemaBuilder, TakesAtMost256Fields) {
    const auto withFields = [](int count) {
        // The count serves as the GUID too, so the two schemas do not collide.
        return buildSchema(count, [&](ESSchemaBuilder& builder) {
            for (int i = 0; i < count; ++i)
                builder.addSimpleField(AString().format("F%d", i), esClassOf<int>());
        });
    };
    // 256 ints lie side by side with no gaps, which makes 1024 bytes.
    EXPECT_EQ(withFields(256)->getTable()->getBlob(0).size, 256 * sizeof(int));
    EXPECT_EQ(refusalOf([&] { withFields(257); }).summary,
              "InvalidOperationException: Schemas support a maximum of 256 fields.");
}

TEST(ESSchemaBuilder, TellsNamesApartByCaseInAnyOrderOfAddition) {
    const auto withFields = [](DWORD guid, std::initializer_list<const char*> names) {
        return buildSchema(guid, [&](ESSchemaBuilder& builder) {
            for (const char* name : names) builder.addSimpleField(name, esClassOf<int>());
        });
    };
    ESSchema* const schema = withFields(1, {"width", "A", "Width", "x"});
    // The same fields in another order make the same definition, so the registered schema comes
    // back instead of a refusal.
    EXPECT_EQ(withFields(1, {"x", "Width", "width", "A"}), schema);
    // Sorted by character code the fields are A, Width, width, x, so capitals come before small
    // letters.
    EXPECT_EQ(schema->getField("Width"), schema->listFields()[1]);
    EXPECT_EQ(schema->getField("width"), schema->listFields()[2]);
    EXPECT_EQ(schema->getField("WIDTH"), nullptr);
    // The two equal names are not neighbours when added, as X stands between them. They must still
    // be found.
    EXPECT_EQ(refusalOf([&] { withFields(2, {"x", "X", "x"}); }).summary,
              "InvalidOperationException: Multiple fields with name x detected.");
}

TEST(ESSchemaBuilder, LaysOutHandlesFirstAndValuesByFallingAlignment) {
    dictionaryAnalysis().initialize(); // as after a model was saved
    // The single values are named against the expected order: sorting by name would put the bool
    // first, and the layout has to put it last.
    ESSchema* const schema = buildSchema(1, [](ESSchemaBuilder& builder) {
        builder.addSimpleField("A", esClassOf<bool>());
        builder.addSimpleField("B", esClassOf<short>());
        builder.addSimpleField("C", esClassOf<int>());
        builder.addSimpleField("D", esClassOf<double>()).setUnitType(UnitType::UT_Custom);
        builder.addArrayField("f", esClassOf<bool>());
        builder.addSimpleField(letters(247), esClassOf<AString>());
    });
    // Two handles of 8 bytes take 0 to 15, the double 16 to 23, the int 24 to 27 and the short 28
    // and 29, which leaves 30 for the bool.
    const std::pair<AString, unsigned> offsets[] = {{letters(247), 0}, {"f", 8},  {"D", 16},
                                                    {"C", 24},         {"B", 28}, {"A", 30}};
    for (const auto& [name, offset] : offsets)
        EXPECT_EQ(schema->getField(name)->getEntry()->getFieldOffset(), sizeof(ESBlob) + offset)
            << testing::PrintToString(name);
    // The size ends right after the bool at 31 and is not rounded up. Without fields it is the
    // header alone.
    EXPECT_EQ(schema->getImpl()->getSize(), sizeof(ESBlob) + 31);
    EXPECT_EQ(buildSchema(2, noFields)->getImpl()->getSize(), sizeof(ESBlob));
}

TEST(ESSchemaBuilder, ADifferentDefinitionOfARegisteredGuidFinishesItWithAFailure) {
    buildSchema(1, noFields);
    ESSchemaBuilder builder(guidNumber(1));
    // Neither definition has fields, so the changed documentation is enough to make them differ.
    builder.setSchemaName("Sample").setDocumentation("Changed");
    EXPECT_EQ(refusalOf([&] { builder.finish(); }).summary, identityTaken);
    // The builder is spent after this failure, unlike after a conflict between documents.
    EXPECT_FALSE(builder.ready());
}

TEST(ESSchemaBuilder, StaysAsItWasWhileTheGuidIsInConflict) {
    deposit(documentSchema(1, noFields), documentNumber(1));
    ESSchemaBuilder builder(guidNumber(1));
    // Z is added before A, so fields left sorted by the failed finish would no longer stand where
    // they were added. The field builder must still reach Z afterwards.
    ESFieldBuilder first = builder.setSchemaName("Sample").addSimpleField("Z", esClassOf<int>());
    builder.addSimpleField("A", esClassOf<int>());
    EXPECT_EQ(refusalOf([&] { builder.finish(); }).summary, identityTaken);

    first.setDocumentation("Last");
    // Ends the conflict, so the same builder can now finish with the text that was set after the
    // failure.
    ESSchema::releaseConflictingSchemas(documentNumber(1));
    EXPECT_EQ(builder.finish()->getField("Z")->getDocumentation(), "Last");
}

TEST(ESSchemaBuilder, OfThreadsWithDifferentDefinitionsOnlyOneSucceeds) {
    constexpr int threadCount = 4;
    constexpr int rounds = 20;
    std::barrier start(threadCount);
    std::atomic<int> successes = 0;
    const auto race = [&](int thread) {
        for (int round = 1; round <= rounds; ++round) {
            ESSchemaBuilder builder(guidNumber(round));
            // The length of the name depends on the thread, so all definitions in a round differ.
            // Each has a Text field, which the check at the end of the round reads.
            builder.setSchemaName(letters(thread + 1)).addSimpleField("Text", esClassOf<AString>());
            // Lets the threads loose on finish together, so that they really compete.
            start.arrive_and_wait();
            // An empty summary means that nothing was refused, so this adds 1 for the winner and 0
            // for the others.
            successes += refusalOf([&] { builder.finish(); }).summary.isEmpty();
            // When finish returns, the winner's schema must be registered, also for the threads
            // that lost.
            EXPECT_EQ(ESEntity(guidNumber(round)).get<AString>("Text"), "");
        }
    };
    {
        // The inner block joins the threads before the successes are counted. One success in each
        // of 20 rounds makes 20.
        std::vector<std::jthread> threads;
        for (int i = 0; i < threadCount; ++i) threads.emplace_back(race, i);
    }
    EXPECT_EQ(successes, rounds);
}

TEST(ESFieldBuilder, OutlastsFurtherFieldsButNotItsSchemaBuilder) {
    auto builder = makeOwner<ESSchemaBuilder>(guidNumber(1));
    ESFieldBuilder first = builder->setSchemaName("Sample").addSimpleField("Z", esClassOf<float>());
    // Watches the field object itself, so the test can tell when it has been moved.
    const WeakPointer<ESField> moved = first.getField();
    // The list outgrows its storage and moves its fields. The field builder must find Z again
    // without holding on to the old address.
    for (int i = 0; i < 250; ++i) builder->addSimpleField(AString().format("F%d", i), esClassOf<int>());
    EXPECT_FALSE(moved);
    first.setUnitType(UnitType::UT_Length);

    auto copy = builder->copy();
    const ESFieldBuilder orphan = copy->addSimpleField("Only", esClassOf<float>());
    // The copy has none of the 251 fields of its source.
    EXPECT_EQ(copy->getSchema()->listFields().size(), 1);
    copy.destroy();
    // After its schema builder is gone, a field builder still has to answer, and the answer is no.
    EXPECT_FALSE(orphan.ready() || orphan.needsUnits());

    EXPECT_EQ(builder->finish()->getField("Z")->getUnitType(), UnitType::UT_Length);
    EXPECT_FALSE(first.ready() || first.needsUnits());
    EXPECT_EQ(refusalOf([&] { first.setDocumentation("Late"); }).summary, finished);
}

} // namespace
