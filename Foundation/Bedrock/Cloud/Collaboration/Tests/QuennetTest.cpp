#include "Bedrock/Cloud/Collaboration/Quennet.h"

#include "Bedrock/Cloud/Collaboration/QuennetAnalyticsUIScope.h"
#include "Bedrock/Cloud/Collaboration/QuennetResponses.h"
#include "Platform/Values/Calendar.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"
#include "Testing/Refusal.h"
#include "Testing/ReportRecorder.h"

#include <functional>
#include <gmock/gmock.h>

namespace {

using Analytics = vmk::Map<AString, AString>;
using testing::ElementsAre;

struct Client : IQuennetClient {
    bool isInterfaceValid() const override { return isValid; }
    bool IsEnabled_(AString, AString, AString, bool) override {
        whenCalled();
        return isValid;
    }
    void logAnalyticsRequest_(Analytics analytics) const override {
        whenCalled();
        sent.push_back(analytics);
    }
    GetBimHubsResponse* getHubs_() const override {
        return new GetBimHubsResponse(BimResponseCode::OK, {BimHub("raw", "name", "id")});
    }
    OstinRpcReadAllPermissionsUpdatesResponse* readAllPermissionsUpdates_(GUIDvalue, GUIDvalue, int, int, int,
                                                                          AString, bool, GUIDvalue,
                                                                          GUIDvalue) const override {
        return nullptr;
    }

    bool isValid = true;
    std::function<void()> whenCalled = [] {};
    mutable std::vector<Analytics> sent;
};

Client& registerClient() {
    auto* const client = new Client;
    Owner<IQuennetClient> owner(client);
    Quennet::registerClient(owner);
    return *client;
}

TEST(Quennet, FallsBackWithoutAClientAndWhenItFails) {
    const CommentRecorder journal;
    const ReportRecorder reports;
    EXPECT_TRUE(Quennet::isEnabled("", "", "", /*defaultValue=*/true));
    registerClient().whenCalled = [] { throw ExternalApplicationException({"Hubs", 1, "ask"}, "offline"); };
    EXPECT_FALSE(Quennet::isEnabled("", "", "", /*defaultValue=*/false));
    EXPECT_THAT(journal.comments,
                ElementsAre(AString("IQuennetClient not registered."),
                            AString("Exception caught from managed method Hubs::ask <offline>")));
    EXPECT_THAT(reports.warnings, ElementsAre());
}

TEST(Quennet, KeepsOneClientAndForgetsAnInvalidOne) {
    const Owner<Client> invalid(&registerClient());
    Owner<IQuennetClient> second = makeOwner<Client>();
    EXPECT_EQ(refusalOf([&] { Quennet::registerClient(second); }).summary,
              u"InvalidOperationException: Client already registered.");
    invalid->isValid = false;
    EXPECT_EQ(Quennet::getHubs(), nullptr);

    Quennet::unregisterClient();
    Quennet::registerClient(second);
    const Owner<BimResponse> response(Quennet::getHubs());
    const Owner<BimResponse> clone(response->__cloneForAPIOnly());
    EXPECT_EQ(dynamic_cast<GetBimHubsResponse&>(*clone).getHubs()[0].getName(), u"name");
}

TEST(Quennet, AClientMayUnregisterItselfInACall) {
    registerClient().whenCalled = Quennet::unregisterClient;
    EXPECT_TRUE(Quennet::isEnabled("", "", "", /*defaultValue=*/false));
    EXPECT_EQ(Quennet::getHubs(), nullptr);
}

TEST(Quennet, AScopeSendsPendingDataWithItsDuration) {
    static Int64 now = 0;
    platform::steadyTime = [] { return now; };
    const Client& client = registerClient();
    { const QuennetAnalyticsUIScope idle("Idle"); }
    Quennet::addAnalyticsData(QuennetFacetConstants::modelSize, "1");
    Quennet::addAnalyticsData(QuennetFacetConstants::modelSize, "2");
    {
        const QuennetAnalyticsUIScope timed("Open");
        now += platform::ticksPerSecond * 3 / 2;
    }
    const Analytics expected = {
        {"quenbase_model_size_bytes", "2"}, {"duration", "1500"}, {"context_call", "GUI:Open"}};
    EXPECT_THAT(client.sent, ElementsAre(expected));
    EXPECT_TRUE(Quennet::analyticsInProgress());
}

TEST(Quennet, AForeignExceptionLeavesNoScopeAndNoDataThatWasToBeCleared) {
    const ReportRecorder reports;
    registerClient().whenCalled = [] { throw std::runtime_error("foreign"); };
    Quennet::addAnalyticsData(QuennetFacetConstants::status, "ok");
    { const QuennetAnalyticsUIScope timed("Open"); }
    EXPECT_THAT(reports.warnings, ElementsAre(AString("Exception thrown within Quennet Analytics Logging")));
    EXPECT_THROW(Quennet::logAnalyticsRequest(/*clear=*/true), std::runtime_error);
    EXPECT_FALSE(Quennet::analyticsInProgress());
}

TEST(QuennetResponses, RefuseWrongArgumentsAndCopyTheirStatus) {
    const Refusal code = refusalOf([] { GetBimHubsResponse(BimResponseCode::Enum(402), {}); });
    EXPECT_EQ(code.summary, u"ArgumentOutOfRangeException(responseCode): Please refer to BimResponseCode.");
    EXPECT_EQ(code.id.getFunction(), u"__cdecl BimResponse::BimResponse(enum BimResponseCode::Enum)");
    EXPECT_EQ(refusalOf([] { OstinRpcReadAllPermissionsUpdatesResponse({}, 1, "", nullptr); }).summary,
              u"ArgumentNullException(statusResponse): Null argument");

    OstinRpcStatusResponse status(7, "message", "fault");
    const OstinRpcReadAllPermissionsUpdatesResponse response({}, 1, "", &status), copy = response;
    EXPECT_EQ(response.getStatusResponse(), &status);
    EXPECT_NE(copy.getStatusResponse(), &status);
    EXPECT_EQ(copy.getStatusResponse()->getWcfFault(), u"fault");
}

} // namespace
