#include "Bedrock/Cloud/Collaboration/IQuennetClient.h"

#include "Bedrock/Interface/PublicFrame.h"

bool IQuennetClient::IsEnabled(AString text1, AString text2, AString text3, bool defaultValue) {
    return TRANSLATED(IsEnabled_(text1, text2, text3, defaultValue));
}

void IQuennetClient::logAnalyticsRequest(vmk::Map<AString, AString> analytics) const {
    PUBLIC_TEXT("void __cdecl IQuennetClient::logAnalyticsRequest("
                "class vmk::Map<class AString,class AString,struct std::less<class AString>,"
                "class tnallc<struct std::pair<class AString const ,class AString> > >) const");
    TRANSLATED(logAnalyticsRequest_(std::move(analytics)));
}

GetBimHubsResponse* IQuennetClient::getHubs() const { return TRANSLATED(getHubs_()); }

OstinRpcReadAllPermissionsUpdatesResponse*
IQuennetClient::readAllPermissionsUpdates(GUIDvalue id1, GUIDvalue id2, int number1, int number2, int number3,
                                          AString text, bool flag, GUIDvalue id3, GUIDvalue id4) const {
    return TRANSLATED(readAllPermissionsUpdates_(id1, id2, number1, number2, number3, text, flag, id3, id4));
}
