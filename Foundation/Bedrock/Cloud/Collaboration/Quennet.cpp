#include "Bedrock/Cloud/Collaboration/Quennet.h"

#include "Bedrock/Cloud/Collaboration/QuennetFacetMap.h"
#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Diagnostics/Exceptions/SafeAppExceptionScope.h"
#include "Bedrock/Interface/PublicFrame.h"
#include "Bedrock/Journal/Records/JournalData.h"

#include <memory>

namespace {

struct State {
    std::shared_ptr<IQuennetClient> client; // shared with the calls that are running in it
    vmk::Map<AString, AString> analyticsData;
};

State& state() { return sharedInstance<State>(); }

void comment(const AString& text) { JournalData::fyiComment(text, /*timeStamped=*/false, /*bare=*/false); }

void destroyIfValid(IQuennetClient* client) {
    if (client->isInterfaceValid()) delete client;
}

template <class Request> void askClient(const Request& request) {
    const std::shared_ptr<IQuennetClient> client = state().client;
    if (!client || !client->isInterfaceValid()) return comment("IQuennetClient not registered.");
    const IncrementSafeAppExceptionScope failuresAreExpected;
    try {
        request(*client);
    } catch (const ExternalApplicationException& failure) {
        const FunctionId function = failure.getFunctionId();
        comment(AString().format("Exception caught from managed method %s::%s <%s>", function.getFile(),
                                 function.getFunction(), failure.getMessage()));
    }
}

} // namespace

void Quennet::registerClient(Owner<IQuennetClient>& client) { TRANSLATED(registerClient_(client)); }

void Quennet::registerClient_(Owner<IQuennetClient>& client) {
    CHECK_STATE(!state().client, "Client already registered.");
    if (client) state().client.reset(client.relinquish(), destroyIfValid);
}

void Quennet::unregisterClient() { state().client.reset(); }

bool Quennet::isEnabled(AString text1, AString text2, AString text3, bool defaultValue) {
    bool isEnabled = defaultValue;
    const auto request = [&](IQuennetClient& client) {
        isEnabled = client.IsEnabled(text1, text2, text3, defaultValue);
    };
    TRANSLATED(askClient(request));
    return isEnabled;
}

GetBimHubsResponse* Quennet::getHubs() {
    GetBimHubsResponse* response = nullptr;
    const auto request = [&](IQuennetClient& client) { response = client.getHubs(); };
    TRANSLATED(askClient(request));
    return response;
}

OstinRpcReadAllPermissionsUpdatesResponse*
Quennet::readAllPermissionsUpdates(GUIDvalue id1, GUIDvalue id2, int number1, int number2, int number3,
                                   AString text, bool flag, GUIDvalue id3, GUIDvalue id4) {
    OstinRpcReadAllPermissionsUpdatesResponse* response = nullptr;
    const auto request = [&](IQuennetClient& client) {
        response =
            client.readAllPermissionsUpdates(id1, id2, number1, number2, number3, text, flag, id3, id4);
    };
    TRANSLATED(askClient(request));
    return response;
}

void Quennet::addAnalyticsData(QuennetFacetConstants::Enum key, AString value) {
    CHECK_ENUM(key);
    state().analyticsData[QuennetFacetMap::getConstantString(key)] = std::move(value);
}

bool Quennet::analyticsInProgress() { return !state().analyticsData.empty(); }

void Quennet::clearAnalyticsData() { state().analyticsData.clear(); }

void Quennet::logAnalyticsRequest(vmk::Map<AString, AString> analytics, bool clear) {
    PUBLIC_TEXT("void __cdecl Quennet::logAnalyticsRequest("
                "class vmk::Map<class AString,class AString,struct std::less<class AString>,"
                "class tnallc<struct std::pair<class AString const ,class AString> > >,bool)");
    comment("logAnalyticsRequest_");
    comment(AString().format("Keys Count: %d", analytics.size()));
    const auto request = [&](IQuennetClient& client) { client.logAnalyticsRequest(std::move(analytics)); };
    try {
        TRANSLATED(askClient(request));
    } catch (...) {
        if (clear) clearAnalyticsData();
        throw;
    }
    if (clear) clearAnalyticsData();
}

void Quennet::logAnalyticsRequest(bool clear) { logAnalyticsRequest(state().analyticsData, clear); }
