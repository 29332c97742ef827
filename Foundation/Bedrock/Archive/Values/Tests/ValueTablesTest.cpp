/*
 * Pins down the stored form of the value classes, and checks the handlers that convert older
 * fields. One test finds each class by its persistent name and compares its schema number and its
 * fields, spelled out as text, with literals. The other calls the handler of a detached field
 * directly, without an archive, and compares the resulting value.
 */
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Values/LongPair.h"
#include "Bedrock/Core/Values/ATime.h"

#include <gtest/gtest.h>

namespace {

// "name:type word:class of the elements" for each field.
std::string fieldsOf(const ADDTable& table) {
    AString text;
    for (const ADDEntry& entry : table.fields())
        text += AString().format("%s:%X:%s ", entry.getName(), entry.getFieldDetails().word(),
                                 entry.GetRefClass()->getName());
    // Each field leaves a space behind it, which has to go from the last one before the text can
    // equal a literal.
    text.trimRight();
    return {text.astr(), text.astr() + text.getLength()};
}

// Existing files depend on every one of these names and numbers.
TEST(ValueTables, KeepTheStoredFormOfTheCoreTypes) {
    const struct {
        const char* persistentName;
        int schema;
        const char* fields;
        const char* detachedFields = nullptr;
    } classes[] = {
        {"AStringWrapper", 0, "m_str:6008:TCHAR"},
        {"Username", 1, "m_name:6008:TCHAR"},
        {"OptionsBundleType", 1, "m_value:E:GUIDvalue"},
        {"GUIDvalue", 2, "m_guid:9:GUID", "m_string:6008:TCHAR"},
        {"ATime", 3, "m_msb:5:long m_lsb:5:long", "bits:E:LongPair"},
        {"LongPair", 1, "m_leastSignificantBits:5:long m_mostSignificantBits:5:long"},
        {"Identifier", 1, "m_id:4:int"},
        {"ElementId", 1, "m_id:E:Identifier"},
        {"IdentifierSource", 1, "m_last:E:Identifier"},
        {"OriginalElementId", 1, "m_id:4:int"},
        {"ForeignElemRef", 5, "m_id:4:int"},
        {"RoomBoundingItem", 1, "m_linkInstOrHostId:E:ElementId m_linkRef:E:ForeignElemRef"},
        {"ElementIdPlusIndex", 1, "m_elementId:E:ElementId m_index:4:int"},
        {"IndexPlusElementId", 1, "m_index:4:int m_elementId:E:ElementId"},
        {"ElementIdIntPair", 1, "m_elementId:E:ElementId m_int:4:int"},
        {"ElementIdIndexPairSet", 1, "m_data:500E:ElementIdPlusIndex"},
        {"IndexElementIdPairSet", 1, "m_data:500E:IndexPlusElementId"},
        {"ArrOfElementId", 1, "m_arr:500E:ElementId"},
        {"AStringSetWrapper", 1, "m_set:500E:AString"},
        {"ClassDefinitionRef", 2, "m_ref:A:ARuntimeClassRef"},
        {"DataAccessTokenBase", 0, ""},
        {"SerializableCompactMemoryPointer", 1, "m_pointerPart1:4:int m_pointerPart2:4:int"},
        {"ARasterImage", 2,
         "m_compressedImage:5002:char m_dpiX:7:double m_dpiY:7:double m_width:4:int m_height:4:int"},
    };
    for (const auto& one : classes) {
        // The checks below are the same for each class, so a failure needs the name to tell which
        // one it concerns.
        SCOPED_TRACE(one.persistentName);
        const ARuntimeClass* const cls =
            ARuntimeClass::findClassByPersistentName(one.persistentName, /*quiet=*/true);
        // Ends the test at a class that is not registered, because the next line dereferences the
        // pointer.
        ASSERT_NE(cls, nullptr);
        const ADDTable& table = *cls->getDDTable();
        EXPECT_STREQ(cls->getClassPersistentName(), one.persistentName);
        EXPECT_EQ(table.getSchemaNumber(), one.schema);
        EXPECT_EQ(fieldsOf(table), one.fields);
        // Detached fields are kept in a table of their own. A class with none listed above must
        // have none here either, so adding one without extending the list fails the test.
        EXPECT_EQ(table.getDetached() ? fieldsOf(*table.getDetached()->getTable()) : "",
                  one.detachedFields ? one.detachedFields : "");
        // Creating and destroying an object through its class also exercises the functions that
        // loading needs, which the comparisons above do not touch.
        cls->destroyObject(cls->createObject());
    }
}

// Converts `former` as loading an old file would. `Former` must be the type of the detached field:
// the handler is reached through an `ADDEntry`, which does not carry that type, so the compiler
// cannot notice a mismatch.
template <class T, class Former> T upgradedFrom(Former former) {
    T value;
    // Takes the first detached entry, which is enough for classes that have one. The context below
    // can be made of nulls because the handlers of both tested classes ignore it.
    const ADDEntry& entry = *T::s_GetARunTimeClass()->getDDTable()->getDetached()->getTable()->entries();
    (*entry.getOnDetachedField())(&value, &former, ClassUpgradeContext(nullptr, nullptr, nullptr, {}));
    return value;
}

TEST(ValueTables, UpgradeTheOldestFormsOfTimesAndGuids) {
    LongPair bits(/*mostSignificantBits=*/1, /*leastSignificantBits=*/2);
    // The high half counts 2^32, so the result is 1 * 4294967296 + 2. Swapped halves would give 2
    // * 4294967296 + 1 = 8589934593.
    EXPECT_EQ(Int64(upgradedFrom<ATime>(bits)), 4294967298);

    const AString text = "face0000-1223-3344-4455-555666666333";
    EXPECT_EQ(upgradedFrom<GUIDvalue>(text).asAString(), text);
}

} // namespace
