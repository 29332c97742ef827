#include "Bedrock/Core/Classes/ARuntimeClass.h"

#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Core/Text/AString.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

#include <optional>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class Response : public AObject {
public:
    BEDROCK_RUNTIME_CLASS(Response, AObject)
};

class HubsResponse : public Response {
public:
    BEDROCK_RUNTIME_CLASS(HubsResponse, Response)
};

// Read before the initialisers of the class have run.
const AString g_earlyNames = HubsResponse::s_GetARunTimeClass()->getName() + u':' +
                             HubsResponse::s_GetARunTimeClass()->getBaseClass()->getName();

BEDROCK_DEFINE_RUNTIME_CLASS(HubsResponse);
BEDROCK_DEFINE_RUNTIME_CLASS(Response);

struct RegisteredClass : ARuntimeClass {
    explicit RegisteredClass(const char* name, const char* persistentName = nullptr)
        : ARuntimeClass({.runtimeName = name}) {
        const ARuntimeClassInit init(this, name, persistentName, nullptr);
    }
};

const ARuntimeClass* stored(const char* name) {
    return ARuntimeClass::findClassByPersistentName(name, /*quiet=*/true);
}
const ARuntimeClass* declared(const char* name) {
    return ARuntimeClass::findClassByRuntimeName(name, /*quiet=*/true);
}

TEST(ARuntimeClass, IsUsableBeforeItsInitialisersRun) { EXPECT_EQ(g_earlyNames, u"HubsResponse:Response"); }

TEST(ARuntimeClass, KnowsItsBases) {
    const HubsResponse response;
    const AObject& object = response;
    EXPECT_EQ(object.getRuntimeClass_(), declared("HubsResponse"));
    EXPECT_TRUE(object.isKindOf(HubsResponse::s_GetARunTimeClass()));
    EXPECT_TRUE(object.isKindOf(declared("AObject")));
    EXPECT_FALSE(Response().isKindOf(HubsResponse::s_GetARunTimeClass()));
    EXPECT_FALSE(object.isKindOf(nullptr));
}

TEST(ARuntimeClass, FindsARenamedClassByBothNames) {
    const RegisteredClass cls("Girder", "OldBeam");
    EXPECT_EQ(cls.getPersistentName(), u"OldBeam");
    EXPECT_EQ(stored("OldBeam"), &cls);
    EXPECT_EQ(stored("OLDBEAM"), &cls);
    EXPECT_EQ(stored("Girder"), &cls);
    EXPECT_EQ(declared("GIRDER"), nullptr);
    EXPECT_EQ(declared("OldBeam"), nullptr);
}

TEST(ARuntimeClass, OnlyAnEqualPersistentNameIsLostToTheFirstClass) {
    ReportRecorder reports;
    const RegisteredClass first("Girder", "OldBeam"), second("Joist", "OldBeam"), third("Girder", "OldJoist");
    EXPECT_THAT(reports.warnings, ElementsAre(u"Multiple classes with the same persistent name \"OldBeam\"!",
                                              u"Multiple classes with the same runtime name \"Girder\"!"));
    EXPECT_EQ(stored("OldBeam"), &first);
    EXPECT_EQ(second.getPersistentName(), u"Joist");
    EXPECT_STREQ(second.getGivenPersistentName(), "OldBeam");
    EXPECT_EQ(third.getPersistentName(), u"OldJoist");
    EXPECT_EQ(stored("OldJoist"), &third);
}

TEST(ARuntimeClass, DestroyedRecordLeavesNoNameBehind) {
    const RegisteredClass older("Older");
    std::optional<RegisteredClass> middle(std::in_place, "Middle", "OldMiddle");
    std::optional<RegisteredClass> newer(std::in_place, "Newer");
    middle.reset();
    EXPECT_EQ(stored("OldMiddle"), nullptr);
    EXPECT_EQ(stored("Middle"), nullptr);
    EXPECT_EQ(newer->getNextARuntimeClass(), &older);
    newer.reset();
    EXPECT_EQ(ARuntimeClass::getNewestARuntimeClass(), &older);

    ReportRecorder reports;
    const RegisteredClass again("Middle", "OldMiddle");
    EXPECT_THAT(reports.warnings, IsEmpty());
}

TEST(ARuntimeClass, WarnsOfAnUnknownNameUnlessQuiet) {
    ReportRecorder reports;
    EXPECT_EQ(stored(nullptr), nullptr);
    EXPECT_EQ(stored(""), nullptr);
    EXPECT_EQ(ARuntimeClass::findClassByPersistentName("Nobody", /*quiet=*/false), nullptr);
    EXPECT_THAT(reports.warnings, ElementsAre(u"Can't find ARuntimeClass for Nobody"));
}

TEST(ARuntimeClass, ClassOfASchemaHasNoNameAndUsesTheFactory) {
    int schemaStandIn = 0;
    ARuntimeClass cls({.runtimeName = "_ExtensibleStorageClass_"});
    const ARuntimeClassInit init(&cls, nullptr, nullptr, reinterpret_cast<ESSchema*>(&schemaStandIn));
    ARuntimeClass::setSchemaObjectFactory([](ESSchema* schema) -> void* { return schema; });
    EXPECT_EQ(cls.createObject(), &schemaStandIn);
    EXPECT_EQ(declared("_ExtensibleStorageClass_"), nullptr);
}

TEST(ARuntimeClass, ClassThatIsNeverStoredMakesAndDestroysNothing) {
    ReportRecorder reports;
    EXPECT_EQ(Response::s_GetARunTimeClass()->createObject(), nullptr);
    EXPECT_THROW(Response::s_GetARunTimeClass()->destroyObject(nullptr), DbgCrashException);
    EXPECT_THAT(reports.crashes, ElementsAre(HasSubstr("Response")));
}

} // namespace
