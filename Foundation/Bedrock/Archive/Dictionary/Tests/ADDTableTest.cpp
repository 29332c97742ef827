/*
 * Covers a class's dictionary from single field entries, through tables and pair classes, to
 * pseudo classes and the records of stored classes. A refusal arrives as a CArchiveException whose
 * cause is compared, or as a DbgCrashException where a table or pair class is built from wrong
 * parts. The dictionary analysis is state that the whole process shares: tables and pair classes
 * have to exist before it is initialised, and the end of a table's life invalidates it.
 * ReportRecorder collects the warnings, so that their text and number can be compared too.
 */
#include "Bedrock/Archive/Dictionary/ADDTable.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Dictionary/DictionaryLookup.h"
#include "Bedrock/Archive/Dictionary/FieldTraits.h"
#include "Bedrock/Archive/Dictionary/PersistentClass.h"
#include "Bedrock/Archive/Dictionary/PseudoClasses.h"
#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Core/Values/ElementId.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Testing/ReportRecorder.h"
#include "Testing/ThrownCause.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// The entry lies at offset 0 and has no sub-entry. Names and types are checked in the constructor,
// so a bad one throws out of this call.
ADDEntry entryOf(const AString& name, FieldType type, const char* className = nullptr) {
    return {name, 0, type, SimpleFieldContainerManager::Instance(), nullptr, className};
}

// The limit is 63 bytes, not characters: 63 letters n pass and 64 fail, and so do 32 letters of
// two bytes each in UTF-8, which make 64 bytes.
TEST(ADDEntry, RefusesWhatAFileCouldNotDescribe) {
    ReportRecorder reports;
    const struct {
        const char* what;
        AString name = u"m_x";
        FieldType type = ADataType::Int;
        // The defaults describe a valid int field, so a case states just what it spoils. InvalidDD
        // is the expected cause unless the case says otherwise.
        int cause = Archive::InvalidDD;
    } cases[] = {
        {.what = "the longest name", .name = AString(u'n', 63), .cause = NothingThrown},
        {.what = "a longer name", .name = AString(u'n', 64)},
        {.what = "a name of 64 bytes", .name = AString(u'\u00E9', 32)},
        {.what = "no name", .name = u""},
        {.what = "a pointer to an int", .type = {ADataType::Int, APointerType::Owner}},
        {.what = "a typedef of nothing", .type = ADataType::Typedef},
    };
    for (const auto& one : cases)
        EXPECT_EQ(thrownCause<CArchiveException>([&] { entryOf(one.name, one.type); }), one.cause)
            << one.what;
    // Five of the six cases are refused, but a single warning is recorded; the other refusals show
    // in the exception alone.
    EXPECT_THAT(reports.warnings, ElementsAre(u"Invalid ADDEntry constructor used!"));
}

TEST(ADDEntry, ResolvesItsClassByNameOnFirstUse) {
    ADDEntry element = entryOf("_", ADataType::Class, "AObject");
    const ADDEntry outer("m_rows", 0, {ADataType::Typedef, APointerType::None, ACollType::Collection},
                         ByteEatingCollectionManager::Instance(), nullptr, &element);
    EXPECT_EQ(element.getRefClassRaw(), nullptr);
    // The outer entry is a typedef without a class of its own, so the question goes down to its
    // sub-entry. That one looks up its name and keeps the class, which is why the raw getter
    // returns it afterwards.
    EXPECT_EQ(outer.GetRefClass(), AObject::s_GetARunTimeClass());
    EXPECT_EQ(element.getRefClassRaw(), AObject::s_GetARunTimeClass());

    ReportRecorder reports;
    // A new name must drop the class that was found for the old one. If it stayed, the call below
    // would return it instead of throwing.
    element.setRefClassName("Nobody", /*mustBeClass=*/true);
    EXPECT_EQ(thrownCause<CArchiveException>([&] { outer.GetRefClass(); }), Archive::InvalidDD);
}

// The two entries differ in name and offset, so what they have in common is the reference count
// type.
TEST(ADDTable, RefusesTwoReferenceCounts) {
    ReportRecorder reports;
    ADDEntry entries[] = {makeFieldEntry<ThreadSafeReferenceCount>("m_a", 0),
                          makeFieldEntry<ThreadSafeReferenceCount>("m_b", 4)};
    EXPECT_THROW(ADDTable(4, entries, 2, 0), DbgCrashException);
}

// With schema number 3, an upgrader may reach up to schema 2, since an object already at 3 needs
// no upgrade. The default range stands for all schemas and is accepted as it is, but not with just
// its lower end moved to 1. The same function may not appear twice, whereas two upgraders without
// a function do not count as duplicates.
TEST(ADDTable, ChecksItsUpgradersAgainstItsSchemaNumber) {
    ReportRecorder reports;
    void (*const upgrade)(void*) = [](void*) {};
    const struct {
        const char* what;
        std::vector<ADDUpgrader> upgraders;
        bool isValid = false;
    } cases[] = {
        {"older schemas", {{.highestSchema = 2}}, true},
        {"all schemas, two functors", {{}, {}}, true},
        {"the present schema", {{.highestSchema = 3}}},
        {"an empty range", {{.highestSchema = 1, .lowestSchema = 2}}},
        {"all schemas from 1 on", {{.lowestSchema = 1}}},
        {"one function twice", {{.function = upgrade}, {.function = upgrade}}},
    };
    for (const auto& one : cases) {
        const auto build = [&] {
            // Built as a temporary, so a valid table is gone again before the next case.
            ADDTable(8, nullptr, 0, /*schemaNumber=*/3, nullptr, {.upgraders = one.upgraders});
        };
        if (one.isValid)
            EXPECT_NO_THROW(build()) << one.what;
        else
            EXPECT_THROW(build(), DbgCrashException) << one.what;
    }
}

TEST(ADDTable, InvalidatesTheAnalysisUnlessItStandsApart) {
    const ReportRecorder reports;
    {
        // Has to be built before the analysis is initialised, because a table with contents is
        // refused afterwards. Its destruction at the end of this block is what invalidates the
        // analysis.
        const ADDTable earlier(8, nullptr, 0, 0);
        dictionaryAnalysis().initialize();
        // A default-constructed table takes no part in the analysis: it may come and go while the
        // analysis stands.
        ADDTable();
        // The refused table must leave the analysis as it was, hence the check that it is still
        // initialised.
        EXPECT_THROW(ADDTable(8, nullptr, 0, 0), DbgCrashException);
        EXPECT_TRUE(dictionaryAnalysis().isInitialized());
    }
    EXPECT_FALSE(dictionaryAnalysis().isInitialized());
}

// The first request for a pair creates its class, so it has to precede the initialisation of the
// analysis. The order of the two types is part of the identity: char with ElementId and ElementId
// with char give different classes.
TEST(PairSerialization, MakesOneClassForTwoNamesUntilTheAnalysisHasRun) {
    using PairSerialization::getPairClass;
    const ARuntimeClass* const cls = getPairClass<char, ElementId>();
    EXPECT_EQ(ARuntimeClass::findClassByPersistentName("std::pair< char, ElementId >", /*quiet=*/true), cls);
    EXPECT_NE((getPairClass<ElementId, char>()), cls);

    auto* const pair = static_cast<std::pair<char, ElementId>*>(cls->createObject());
    // The offset in the dictionary has to agree with where the compiler really placed the second
    // member behind the char and its padding.
    EXPECT_EQ(reinterpret_cast<char*>(pair) + cls->getDDEntry("second")->getFieldOffset(),
              static_cast<void*>(&pair->second));
    // The created pair has zeroed or default values, not leftovers of the memory it was put in. It
    // goes back through destroyObject of the same class.
    EXPECT_EQ(*pair, std::pair('\0', ElementId()));
    cls->destroyObject(pair);

    dictionaryAnalysis().initialize();
    // After the analysis has run, a known pair is still found, and const on the first type makes
    // no difference. A pair that has no class yet gets null instead of a new one.
    EXPECT_EQ((getPairClass<const char, ElementId>()), cls);
    EXPECT_EQ((getPairClass<TCHAR, GUID>()), nullptr);
}

TEST(PairSerialization, RefusesANameThatNoFileCouldHold) {
    ReportRecorder reports;
    // The count is 11 for the opening with its space, 45 for this name, 2 for the comma and space,
    // 3 for "int" and 2 for the end, which is 63. With "long" it becomes 64, one too many.
    const std::string name(45, 'n'); // the whole name has 63 characters beside "int"
    const auto create = [&](const char* second) {
        return PairSerialization::getOrCreateClass(name.c_str(), second, makeFieldEntry<int>,
                                                   makeFieldEntry<int>, 0, 4, 4, 8, nullptr, nullptr);
    };
    EXPECT_NE(create("int"), nullptr);
    EXPECT_THROW(create("long"), DbgCrashException);
}

// The result is true only if a part of the name was replaced. The separators must match exactly,
// so a missing space after the comma leaves the name untranslated, as does a missing second part.
TEST(PairSerialization, TranslatesFormerNames) {
    const std::pair<const char*, const char*> cases[] = {
        {"std::pair< AStringWrapper, int >", "std::pair< AString, int >"},
        {"std::pair< int, VqmEnums::SystemType >", "std::pair< int, int >"},
        {"std::pair< int, int >", nullptr},
        {"std::pair< AStringWrapper,int >", nullptr},
        {"std::pair< AStringWrapper, >", nullptr},
        {"std::pair< >", nullptr},
        {"AStringWrapper", nullptr},
    };
    for (const auto& [stored, present] : cases) {
        Arr<char> name;
        EXPECT_EQ(PairSerialization::translatePersistentName(stored, &name), present != nullptr) << stored;
        // Without a translation the output stays empty and its data pointer is null; EXPECT_STREQ
        // accepts two null pointers as equal.
        EXPECT_STREQ(name.data(), present);
    }
}

TEST(PseudoClasses, StandForTheTenPlainTypes) {
    // Indexed by tag minus 1, so tag 9 has the 16 bytes. The data type, the class tag and the
    // place in this list have to stay in step, because stored tags refer to them.
    const int sizes[] = {1, 1, 2, 4, 4, 4, 8, 2, 16, 8};
    for (unsigned tag = 1; tag <= 10; ++tag) {
        const ARuntimeClass* const cls = DDImpl::getPseudoClass(ADataType(tag));
        const PersistentClass& stored = *DDImpl::getPseudoPersistentClass(tag);
        EXPECT_EQ(ARuntimeClass::findClassByPersistentName(nameOfDataType(ADataType(tag)), /*quiet=*/true),
                  cls);
        EXPECT_EQ(cls->getSize(), sizes[tag - 1]);
        EXPECT_EQ(DDImpl::getTypeOfPseudoClass(cls), ADataType(tag));
        EXPECT_EQ(cls->createObject(), nullptr);
        EXPECT_EQ(stored.tag, tag);
        // The single field is named after its class with "field" appended, and the stored record
        // points to the very entry of the runtime class.
        EXPECT_EQ(stored.getFields().at(0).entry, cls->getDDEntry(cls->getName() + "field"));
    }
    // A GUID is 16 bytes long but aligned to 4, so its alignment cannot be derived from its size.
    EXPECT_EQ(DDImpl::getPseudoClass(ADataType::Guid)->getDDTable()->getAlignment(), 4u);
    EXPECT_EQ(DDImpl::getTypeOfPseudoClass(AObject::s_GetARunTimeClass()), ADataType::None);
    // Values just outside the plain types: 0 is below the range, 11 and 13 above it. The class
    // getter throws for them, while the record getter returns null.
    for (const unsigned tag : {0, 11, 13}) {
        EXPECT_EQ(thrownCause<CArchiveException>([&] { DDImpl::getPseudoClass(ADataType(tag)); }),
                  Archive::SoftwareProblem);
        EXPECT_EQ(DDImpl::getPseudoPersistentClass(tag), nullptr);
    }
}

TEST(PersistentClass, DescribesAnObsoleteCollectionOfLongArrays) {
    // A stored class name is cut to 64 characters, so 100 letters leave 64.
    PersistentClass stored(nullptr, std::string(100, 'n').c_str());
    EXPECT_EQ(stored.getClassStoredName(), std::string(64, 'n'));

    // With entryOnly the array is not a field yet. It waits as the last entry until the next call,
    // with typedefOfLast, makes it the element of the collection.
    const ADDEntry* const array =
        stored.addObsoleteField({ADataType::Class, APointerType::None, ACollType::FixedArray}, 5000,
                                /*entryOnly=*/true, /*typedefOfLast=*/false, /*loadOwnedInPlace=*/false);
    stored.addObsoleteField({ADataType::Typedef, APointerType::None, ACollType::Collection}, 0,
                            /*entryOnly=*/false,
                            /*typedefOfLast=*/true, /*loadOwnedInPlace=*/false);
    // The element class is named last. It has to reach the innermost entry, since the size checked
    // below is 5000 times that of an ElementId.
    stored.updateObsoleteField("ElementId");
    ASSERT_EQ(stored.getFields().size(), 1u);
    const ADDEntry& collection = *stored.getFields()[0].entry;
    EXPECT_TRUE(stored.getFields()[0].isObsolete);
    EXPECT_EQ(collection.getContainerManager(), ByteEatingCollectionManager::Instance());
    EXPECT_EQ(collection.getSubEntry(), array);
    EXPECT_EQ(collection.sizeOfElement(), 5000 * sizeof(ElementId));

    EXPECT_EQ(thrownCause<CArchiveException>([&] {
                  stored.addObsoleteField(ADataType(11), 0, /*entryOnly=*/false, /*typedefOfLast=*/false,
                                          /*loadOwnedInPlace=*/false);
              }),
              Archive::InvalidDD);
}

// A new GUID is simply not found in an empty record, but a null GUID names no upgrade at all and
// raises an exception instead of returning false.
TEST(PersistentClass, RefusesToLookForTheNullUpgrade) {
    const PersistentClass stored;
    EXPECT_FALSE(stored.upgradeRanBeforeDocumentWasLastSaved(GUIDvalue(GUIDconstructNew)));
    EXPECT_THROW(stored.upgradeRanBeforeDocumentWasLastSaved(GUIDvalue()), InternalException);
}

TEST(DictionaryLookup, WarnsUntilTheNameIsKnownAndSurvivesCopying) {
    ReportRecorder reports;
    auto original = std::make_unique<FullADDEntryLookup>("Late", "m_x");
    // The original is destroyed before the copy is used, so the copy must not depend on it.
    const FullADDEntryLookup lookup = *original;
    original.reset();
    EXPECT_EQ(lookup.entry(), nullptr);
    EXPECT_THAT(reports.warnings, ElementsAre(u"Can't find ARuntimeClass for Late",
                                              u"Class Late not found in the data dictionary.\n",
                                              u"Field m_x not found in the data dictionary.\n"));

    ADDEntry entry = makeFieldEntry<int>("m_x", 0);
    // The table refers to the entry instead of copying it, as the lookup later returns this very
    // address. The entry therefore has to outlive the table, and both have to outlive their use
    // through the class.
    const ADDTable table(4, &entry, 1, 0);
    ARuntimeClass cls;
    ARuntimeClassMemberInit(&cls, "Late", 4, 0, nullptr, nullptr, nullptr, &table, nullptr,
                            /*pseudoClass=*/false, /*newDetachedVTable=*/false);
    const ARuntimeClassInit init(&cls);
    // A failed lookup is not remembered as final: the same object searches again and now succeeds,
    // with the three earlier warnings as the last ones.
    EXPECT_EQ(lookup.entry(), &entry);
    EXPECT_EQ(reports.warnings.size(), 3u);
}

} // namespace
