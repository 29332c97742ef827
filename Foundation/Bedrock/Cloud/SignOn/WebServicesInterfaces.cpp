/*
 * Each public method forwards to the private virtual one that an implementer overrides, with the
 * call wrapped in TRANSLATED. A caller therefore reaches an override only through this layer.
 */
#include "Bedrock/Cloud/SignOn/WebServicesInterfaces.h"

#include "Bedrock/Interface/PublicFrame.h"

GUIDvalue ICvWebServicesObserver::getId() const { return TRANSLATED(getId_()); }
void ICvWebServicesObserver::LoggedIn() { TRANSLATED(LoggedIn_()); }
void ICvWebServicesObserver::LoggedOut() { TRANSLATED(LoggedOut_()); }
void ICvWebServicesObserver::AccountCreated() { TRANSLATED(AccountCreated_()); }
void ICvWebServicesObserver::TokenRefreshed() { TRANSLATED(TokenRefreshed_()); }
void ICvWebServicesObserver::ServerChanged() { TRANSLATED(ServerChanged_()); }
bool ICvWebServicesObserver::AboutToLogout() { return TRANSLATED(AboutToLogout_()); }
void ICvWebServicesObserver::LoggingOut() { TRANSLATED(LoggingOut_()); }

// The array is passed on by non-const reference, so the implementer works on the caller's own
// list. Both enums go through their checks before the override is called.
AString ICvWebServicesSignRequestCallback::signRequest(const AString& url, Arr<RequestParam*>& params,
                                                       HttpMethod::Enum method, ParsingMode::Enum mode,
                                                       const AString& text1, const AString& text2) {
    CHECK_ENUM(method);
    CHECK_ENUM(mode);
    return TRANSLATED(signRequest_(url, params, method, mode, text1, text2));
}
