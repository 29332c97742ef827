#include "Bedrock/Cloud/AddIns/AddInRecordManager.h"

#include "Testing/PrintText.h"
#include "Testing/Refusal.h"

#include <gtest/gtest.h>

namespace {

const GUIDvalue stairs(GUIDconstructNew);
constexpr CoreId firstCommand(u"", 35011), secondCommand(u"", 35012);

AddInRecord named(const AString& name) { return AddInRecord(stairs, "ACME", name, AddInType(2)); }

TEST(AddInRecordManager, RefusesDuplicatesAndKeepsTheFirstRecord) {
    AddInRecordManager records;
    records.insertRecord(firstCommand, named("First"));
    records.insertRecord(secondCommand, named("Second"));
    EXPECT_EQ(refusalOf([&] { records.insertRecord(named("Third")); }).summary,
              u"InternalException: Duplicated addin id - Third and First.");
    EXPECT_EQ(refusalOf([&] { records.insertRecord(secondCommand, named("Third")); }).summary,
              u"InternalException: Duplicated command core id - Third and Second.");

    AString name;
    AddInType type{};
    ASSERT_TRUE(records.getAddInData(stairs, &name, &type));
    EXPECT_EQ(name, u"First");
    EXPECT_EQ(type, AddInType(2));
}

TEST(AddInRecordManager, ACommandIsNamedAfterItsAddInEvenWhenThatIsRemoved) {
    getAddInRecordManagerForWrite()->insertRecord(firstCommand, named("Stairs"));
    getAddInRecordManagerForWrite()->removeRecord(stairs);
    EXPECT_FALSE(getAddInRecordManager()->getAddInData(stairs, nullptr, nullptr));

    CString text;
    ASSERT_TRUE(firstCommand.loadVirtualCoreString(&text));
    EXPECT_EQ(text, u"Stairs");
}

} // namespace
