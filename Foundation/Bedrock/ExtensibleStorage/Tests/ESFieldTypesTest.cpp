/*
 * Checks what the library knows about each supported field type: how it is described in the
 * dictionary, looked up, copied and cleared, and how it treats element ids and sub-entities. All
 * of this sits in a traits object found by container type and runtime class. Some tests walk the
 * table of field types over one schema that has a field for each, while others hand a plain C++
 * value straight to its traits through the small templates below.
 */
#include "Bedrock/ExtensibleStorage/Tests/EveryFieldType.h"

#include "Bedrock/ExtensibleStorage/ESSchemaBuilder.h"
#include "Bedrock/Geometry/Vectors/UV.h"
#include "Testing/PrintText.h"
#include "Testing/Refusal.h"

#include <gmock/gmock.h>

#include <map>

using testing::ElementsAre;

namespace {

// Derives the container and the class from the C++ type and searches for the traits at run time.
// The search gives null for an unsupported type, so Field must be a supported one.
template <class Field> const ESFieldTraitsBase& traitsOf() {
    return *ESFieldTraitsBase::find(ESFieldShape<Field>::s_containerType, ESFieldShape<Field>::fieldType());
}

// Collects into a set, so the ids come out in ascending order whatever their order in the field.
// The invalid id appears as -1.
template <class Field> std::vector<int> parentsOf(const Field& field) {
    vmk::Set<ElementId> parents;
    traitsOf<Field>().addDeletionParents(&field, &parents);
    std::vector<int> ids;
    for (const ElementId id : parents) ids.push_back(id.asInteger());
    return ids;
}

// Works on its own copy and returns it, so the caller's value stays as it was. The closure reports
// 5 and 7 as deleted and all other ids as alive.
template <class Field> Field without5And7(Field field) {
    const auto isDeleted = [](ElementId id) { return id == ElementId(5) || id == ElementId(7); };
    traitsOf<Field>().updateForDeletion(&field, vmk::closure<vmk::Closure1<ElementId, bool>>(isDeleted));
    return field;
}

// Default construction gives the invalid id, whose integer is -1.
constexpr ElementId none, id3(3), id5(5), id7(7), id9(9);

// Files hold these words and names.
TEST(ESFieldTypes, AllDescribeThemselvesAsFilesExpect) {
    const std::map<std::string, unsigned> simpleWords = {
        {"bool", 1},      {"char", 2},       {"short", 3},        {"int", 4},
        {"float", 6},     {"double", 7},     {"AString", 0x6008}, {"ElementId", 14},
        {"ESEntity", 14}, {"GUIDvalue", 14}, {"UV", 14},          {"XYZ", 14}};
    // Packs three parts into one word: the data type in the low byte, the pointer type from bit 8
    // and the collection type from bit 12. For AString, 0x6008 thus means data type 8, pointer
    // type 0 and collection type 6.
    const auto wordOf = [](const ADDEntry& entry) {
        return unsigned(entry.getDataType()) | unsigned(entry.getPointerType()) << 8 |
               unsigned(entry.getCollType()) << 12;
    };
    ESSchema* const schema = schemaOfEveryFieldType();
    // Ends the test if fields are missing, because the loop follows the result of getField
    // unchecked.
    ASSERT_EQ(schema->listFields().size(), 108);

    for (const FieldCase& type : everyFieldType()) {
        SCOPED_TRACE(testing::PrintToString(type.fieldName));
        const ESFieldTraitsBase& traits = *schema->getField(type.fieldName)->getTraits();
        const ADDEntry entry = traits.makeADDEntry("field");
        const std::string& value = type.valueName;
        const std::string className = entry.GetRefClass()->getClassPersistentName();
        const bool isSimple = type.container == ESContainerType::Simple;

        EXPECT_EQ(entry.GetRefClass(), traits.fieldType);
        // The value type alone decides this, whatever the container. A map from int to double
        // needs units just as a double does.
        EXPECT_EQ(traits.needsUnits,
                  value == "float" || value == "double" || value == "UV" || value == "XYZ");
        // Among the simple types, strings and sub-entities are left out, and so is every array and
        // map.
        EXPECT_EQ(entry.isBlobbable(), isSimple && value != "AString" && value != "ESEntity");
        if (isSimple) {
            EXPECT_EQ(wordOf(entry), simpleWords.at(value));
            EXPECT_EQ(className, value == "AString" ? "TCHAR" : value);
        } else if (type.container == ESContainerType::Array) {
            // An array has collection type 5 and otherwise the word of its element, so an array of
            // int gives 0x5004. Strings are wrapped in a class here, which makes the word 0x500E.
            EXPECT_EQ(wordOf(entry), 0x5000 | (value == "AString" ? 14 : simpleWords.at(value)));
            EXPECT_EQ(className, value == "AString" ? "AStringWrapper" : value);
        } else {
            // A map is described as a collection of pairs, so its own word is the same for all
            // types. The key and value types show in the entries of the pair class.
            EXPECT_EQ(wordOf(entry), 0x500E);
            EXPECT_EQ(className, "std::pair< " + type.keyName + ", " + value + " >");
            EXPECT_EQ(wordOf(*traits.fieldType->getDDEntry("first")), simpleWords.at(type.keyName));
            EXPECT_EQ(wordOf(*traits.fieldType->getDDEntry("second")), simpleWords.at(value));
        }
    }
}

TEST(ESFieldTypes, AreFoundByEitherStringClassExceptArrays) {
    const ARuntimeClass* const string = AString::s_GetARunTimeClass();
    const ARuntimeClass* const characters = esClassOf<AString>();
    EXPECT_EQ(ESFieldTraitsBase::find(ESContainerType::Simple, string), &traitsOf<AString>());
    // The second class stands for a string in a simple field, but not as the element of an array.
    EXPECT_EQ(ESFieldTraitsBase::find(ESContainerType::Array, characters), nullptr);
    EXPECT_EQ(ESFieldTraitsBase::findMapFieldType(string, string),
              (PairSerialization::getPairClass<AString, AString>()));
    EXPECT_EQ(ESFieldTraitsBase::findMapFieldType(esClassOf<double>(), string), nullptr);
    // A container type past the last real one finds nothing.
    EXPECT_EQ(ESFieldTraitsBase::find(ESContainerType::CountContainerTypes, esClassOf<int>()), nullptr);
}

TEST(ESFieldTypes, AllStartEmptyAndAreCopiedAndCleared) {
    const ESEntity fresh(schemaOfEveryFieldType());
    const ESEntity full = entityWithEverySample();
    for (const FieldCase& type : everyFieldType()) {
        SCOPED_TRACE(testing::PrintToString(type.fieldName));
        EXPECT_TRUE(type.holdsDefault(fresh, type.fieldName));

        ESEntity copy = full;
        EXPECT_EQ(copy.getBlob(), full.getBlob());
        // The copy still shares its block with full, so clearing has to detach it first. That full
        // keeps the sample is checked below.
        copy.clear(type.fieldName);
        EXPECT_TRUE(type.holdsDefault(copy, type.fieldName));
        EXPECT_TRUE(type.holdsSample(full, type.fieldName));
        EXPECT_FALSE(copy == full);
        type.setSample(copy, type.fieldName);
        // The blocks are now separate, so this equality rests on content.
        EXPECT_TRUE(copy == full);
    }
}

TEST(ESFieldTypes, AFailedCopyLeavesTheTargetEmpty) {
    const auto expectRefused = [](const auto& source) {
        void* target = nullptr;
        // The traits are given untyped pointers: the source value and the slot that is to receive
        // the copy.
        const auto copy = traitsOf<std::remove_cvref_t<decltype(source)>>().copyConstruct;
        EXPECT_EQ(refusalOf([&] { copy(&source, &target); }).summary,
                  u"ArgumentException(value): Invalid floating-point value.");
        EXPECT_EQ(target, nullptr);
    };
    // The first element is valid and the second is not, so the copy fails when part of it has been
    // made. The slot must stay null, or it would point to an unfinished array or map.
    expectRefused(Arr<UV>{UV(1, 2), UV(3, INFINITY)});
    expectRefused(vmk::Map<AString, float>{{"a", 1.5f}, {"b", NAN}});
}

TEST(ESFieldTypes, ElementIdsAreCollectedFromKeysValuesAndSubEntities) {
    // An invalid id is collected too; filtering is left to the caller.
    EXPECT_THAT(parentsOf(none), ElementsAre(-1));
    EXPECT_THAT(parentsOf(Arr<ElementId>{id7, id3}), ElementsAre(3, 7));
    // Keys give 5 and 9, values give 7 and -1, and all four arrive in one set.
    EXPECT_THAT(parentsOf(vmk::Map<ElementId, ElementId>{{id5, id7}, {id9, none}}), ElementsAre(-1, 5, 7, 9));
    EXPECT_THAT(parentsOf(vmk::Map<ElementId, double>{{id5, 1}}), ElementsAre(5));
    // The id comes from inside the first sub-entity. The empty one adds nothing.
    EXPECT_THAT(parentsOf(vmk::Map<int, ESEntity>{{1, makeTag(3)}, {2, ESEntity()}}), ElementsAre(3));
    EXPECT_THAT(parentsOf(vmk::Map<int, int>{{1, 2}}), ElementsAre());
    EXPECT_THAT(parentsOf(vmk::Map<ElementId, ESEntity>()), ElementsAre());
}

TEST(ESFieldTypes, ADeletedValueBecomesInvalidAndADeletedKeyTakesItsEntryAlong) {
    using IdToId = vmk::Map<ElementId, ElementId>;
    using IntToId = vmk::Map<int, ElementId>;
    using IdToEntity = vmk::Map<ElementId, ESEntity>;
    EXPECT_EQ(without5And7(id5), none);
    EXPECT_EQ(without5And7(Arr<ElementId>{id3, id5, id9}), (Arr<ElementId>{id3, none, id9}));
    // The entry of 3 loses its value 7, the entries of 5 and 7 vanish with their keys, and the
    // entry of 9 stays as it is.
    EXPECT_EQ(without5And7(IdToId{{id3, id7}, {id5, id9}, {id7, id3}, {id9, id3}}),
              (IdToId{{id3, none}, {id9, id3}}));
    // The key 5 is a plain int here, so only the value is affected.
    EXPECT_EQ(without5And7(IntToId{{5, id7}}), (IntToId{{5, none}}));
    // The sub-entity under 3 survives with its id made invalid. The one under 7 goes with its key,
    // although its own id 3 is alive.
    EXPECT_EQ(without5And7(IdToEntity{{id3, makeTag(5)}, {id7, makeTag(3)}}),
              (IdToEntity{{id3, makeTag(-1)}}));
    EXPECT_EQ(without5And7(IdToId()), IdToId());
}

TEST(ESFieldTypes, SubEntitiesAreUnsharedAndErasedInEveryContainer) {
    ESSchema* const middle = schemaOfEveryFieldType();
    const ESEntity original = entityWithEverySample();
    // The field comes by value and still shares its blocks with the original. entityIn tells where
    // the tested entity lies inside the container.
    const auto expectReached = [&](auto field, const auto& entityIn) {
        const ESFieldTraitsBase& traits = traitsOf<decltype(field)>();
        traits.removeSharingOfCOWPtrs(&field);
        EXPECT_NE(entityIn(field).getBlob(), original.getBlob());

        // Names the schema through which the erasure may descend to reach entities of the tag
        // schema.
        Arr<ESSchema*> superSchemas = {middle};
        traits.eraseSubEntities(&field, tagSchema(), superSchemas);
        // Fields with sub-entities as values are back at their default, and all others still hold
        // their sample.
        for (const FieldCase& type : everyFieldType())
            EXPECT_EQ(type.holdsDefault(entityIn(field), type.fieldName), type.valueName == "ESEntity");
    };
    expectReached(original, [](auto& field) { return field; });
    // The empty entity in front must not end the walk before it reaches the second element.
    expectReached(Arr<ESEntity>{ESEntity(), original}, [](auto& field) { return field[1]; });
    expectReached(vmk::Map<short, ESEntity>{{4, original}}, [](auto& field) { return field[4]; });
}

} // namespace
