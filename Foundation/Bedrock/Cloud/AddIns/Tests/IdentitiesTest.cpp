#include "Bedrock/Cloud/AddIns/AddInRecordManager.h"
#include "Bedrock/Cloud/AddIns/ClientApplicationId.h"
#include "Bedrock/Options/Product/UIlessClientUtil.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"
#include "Testing/Refusal.h"

#include <gmock/gmock.h>

namespace {

GUIDvalue guid(std::uint8_t last) { return GUID{1, 0, 0, {0, 0, 0, 0, 0, 0, 0, last}}; }

TEST(AddInId, IsNamedByTheProductTheRecordsOrUnknown) {
    getAddInRecordManagerForWrite()->insertRecord(AddInRecord(guid(1), "ACME", "Stairs", {}));
    EXPECT_EQ(AddInId(ostinApplicationGUID).getAddInName(), u"Ostin");
    EXPECT_EQ(AddInId(guid(1)).getAddInName(), u"Stairs");
    EXPECT_EQ(AddInId(guid(2)).getAddInName(), u"Unknown");
    EXPECT_EQ(refusalOf([] { AddInId().getAddInNameFromDocument(nullptr); }).summary,
              u"ArgumentNullException(aDoc): Null argument");
}

TEST(UpdaterId, IsOrderedByItsAddInFirst) {
    const AddInId a(guid(1)), b(guid(2));
    EXPECT_LT(UpdaterId(a, guid(9)), UpdaterId(b, guid(1)));
    EXPECT_LT(UpdaterId(a, guid(1)), UpdaterId(a, guid(2)));
    EXPECT_FALSE(UpdaterId(b, guid(1)) < UpdaterId(a, guid(9)));
    EXPECT_NE(UpdaterId(a, guid(1)), UpdaterId(b, guid(1)));
    EXPECT_EQ(refusalOf([] { UpdaterId(AddInId(), guid(1)); }).summary,
              u"ArgumentException(addInId): addInId is not valid.");
}

TEST(ClientApplicationId, CreatesUpdatersOnlyWhileItIsActive) {
    const ClientApplicationId viewer(guid(1), "Viewer", "ACME");
    const auto create = [](const ClientApplicationId& client) {
        return refusalOf([&] { ClientApplicationId::createUpdaterId(client, GUIDvalue()); });
    };
    EXPECT_EQ(create({}).summary, u"ArgumentException(clientId): clientId is not valid.");
    EXPECT_EQ(create({}).id.getFunction(),
              u"class UpdaterId __cdecl ClientApplicationId::createUpdaterId(const "
              u"class ClientApplicationId &,const class GUIDvalue &)");
    EXPECT_EQ(create(viewer).summary,
              u"ArgumentException(clientId): ClientApplicationId does not represent the "
              u"currently active client application.");
    ClientApplicationId::setActiveClientApplicationId(viewer);
    EXPECT_EQ(create(viewer).summary, u"ArgumentException(val): GUIDvalue is not valid.");
    EXPECT_TRUE(ClientApplicationId::createUpdaterId(viewer, guid(7)).doesBelongTo(viewer));
    EXPECT_EQ(refusalOf([] { ClientApplicationId(guid(1), "Viewer", ""); }).summary,
              u"InvalidOperationException: This ClientApplicationId is not valid.");
}

TEST(ClientApplicationId, TheActiveOneNamesAProcessWithoutUserInterface) {
    const CommentRecorder journal;
    ClientApplicationId::setActiveClientApplicationId(ClientApplicationId(guid(1), "Viewer", "ACME", "7"));
    EXPECT_EQ(UIlessClientUtil::getProductReleaseName(), u"Viewer 7");
    ClientApplicationId::resetActiveClientApplicationId();
    EXPECT_EQ(UIlessClientUtil::getClientKeyName(), u"Oz_OstinApplication");

    const AString id = u" Id=00000001-0000-0000-0000-000000000001, Name=Viewer";
    EXPECT_THAT(journal.comments, testing::ElementsAre(u"UI-less client application activated!" + id,
                                                       u"UI-less client application deactivated!" + id));
}

} // namespace
