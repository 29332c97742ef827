/*
 * Drives the web services through a library double and checks what they report and whom they
 * notify. A test sets fields of the double, calls `services()`, and plays the library's part by
 * calling the observer that the services registered with the double. The double is one static
 * object, and the tests do not put its fields back. The later tests are about observers that
 * refuse, throw, or remove themselves while they are being notified.
 */
#include "Bedrock/Cloud/SignOn/CvWebServicesBase.h"

#include "Bedrock/Cloud/SignOn/Tests/LibraryDouble.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Platform/Files/Paths.h"
#include "Testing/CommentRecorder.h"
#include "Testing/FileContent.h"
#include "Testing/InstalledProgram.h"
#include "Testing/PrintText.h"
#include "Testing/Refusal.h"
#include "Testing/ReportRecorder.h"

#include <functional>
#include <gmock/gmock.h>
#include <thread>

namespace {

using testing::ElementsAre;

CvWebServicesBase& services() { return CvWebServicesBase::getInstance(); }
// The number fills the first field, so 1 prints as 00000001-0000-0000-0000-000000000000.
GUIDvalue idOf(int number) { return GUID{DWORD(number), 0, 0, {}}; }

// Runs one function for two events. Its result is the answer to `AboutToLogout_`, while after
// `LoggedOut_` it is merely stored; the other events do nothing.
struct Observer final : ICvWebServicesObserver {
    Observer(int number, std::function<bool()> notified) : id(idOf(number)), notified(std::move(notified)) {}
    GUIDvalue getId_() const override { return id; }
    void LoggedIn_() override {}
    void LoggedOut_() override { lastResult = notified(); }
    void AccountCreated_() override {}
    void TokenRefreshed_() override {}
    void ServerChanged_() override {}
    bool AboutToLogout_() override { return notified(); }
    void LoggingOut_() override {}

    const GUIDvalue id;
    const std::function<bool()> notified;
    bool lastResult =
        false; // written after the notification, so that the sanitizer sees a destroyed observer
};

// Returns whether the observer was taken.
bool observe(int number, std::function<bool()> notified) {
    // `addObserver` empties the owner if it accepts the observer. One that it refuses, such as a
    // second with the same id, stays here and is destroyed on return.
    Owner<ICvWebServicesObserver> observer = makeOwner<Observer>(number, std::move(notified));
    services().addObserver(observer);
    return !observer;
}

// At first the library is null: queries give -1 or empty text, but the consumer key is already
// known, as it comes from the settings. The observer is added before there is a library and must
// still reach it once it starts.
TEST(CvWebServicesBase, StartsOnceWhenItsLibraryDoesAndWithTheInstallationsCredentials) {
    installIn(GetTempPathW());
    writeContent(GetTempPathW() + u"Deployment.ini",
                 "[WebServices.Production]\nConsumerKey=P\n[WebServices.Staging]\nConsumerKey=S\n");
    LibraryDouble::setLibrary([]() -> LibraryDouble::WebServicesManager* { return nullptr; });
    EXPECT_FALSE(services().isWebServicesInitialized());
    EXPECT_EQ(services().getLoginExpiryDate(), -1);
    EXPECT_EQ(services().getAccessToken() + services().getExchangeUrl() + services().getLoginCookie(), u"");
    EXPECT_EQ(services().getConsumerKey(), u"P");
    observe(1, [] { return true; });

    LibraryDouble& library = LibraryDouble::install();
    EXPECT_TRUE(services().isWebServicesInitialized());
    library.SetServer(Corvanta::WebServices::Development);
    // The Development server uses the credentials of the Staging section.
    EXPECT_EQ(services().getConsumerKey(), u"S");
    // Three entries, not more, show that repeated queries did not configure the library again. The
    // empty one belongs to a configuration without a key in the file above.
    EXPECT_THAT(library.consumerKeys, ElementsAre(CString(u"S"), CString(), CString(u"P")));
    EXPECT_NE(library.observer, nullptr);
}

// The double fills in the token even while signed out and returns false, so the empty text shows
// that the result is heeded. Of "a%2Bb%zz%4" only %2B is decoded, to a plus sign; %zz is not
// hexadecimal and %4 is cut short, so both stay. The address is announced with 3 characters and
// then with 1000, and must be cut to what the buffer holds.
TEST(CvWebServicesBase, DecodesTokensAndCutsAnAddressThatGrew) {
    LibraryDouble& library = LibraryDouble::install();
    EXPECT_EQ(services().getAccessToken(), u"");
    library.isLoggedIn = true;
    EXPECT_EQ(services().getAccessToken(), u"a+b%zz%4");
    EXPECT_EQ(services().getExchangeUrl(), u"xxxx");
}

// A blank id is refused with an exception. The second, identical call adds no comment to the
// journal, hence the single entry.
TEST(CvWebServicesBase, BroadcastsAUserOnlyWhenItChanges) {
    const CommentRecorder journal;
    EXPECT_EQ(refusalOf([] { services().setUser(" ", ""); }).summary,
              u"ArgumentException(userId): userId is an empty string or contains only whitespace.");
    services().setUser("id", "Ann");
    services().setUser("id", "Ann");
    EXPECT_EQ(services().getLoginUserName(), u"Ann");
    EXPECT_THAT(journal.comments, ElementsAre(AString("Triggering User changed, SSOStatus : 8.")));
}

TEST(CvWebServicesBase, TheUserThatWasSetEndsWithTheSignOut) {
    LibraryDouble& library = LibraryDouble::install();
    library.isLoggedIn = true;
    services().setUser("id", "Ann");
    EXPECT_EQ(services().getUserId(), u"id");
    // The double still counts as signed in, so once the set user is dropped the library's own
    // "id-1" shows through.
    library.observer.load()->LoggedOut();
    EXPECT_EQ(services().getUserId(), u"id-1");
}

// The set user must be cleared before the observers are called, since this one reads the name
// during the notification. The initial "nothing" makes the test fail also if the observer never
// runs.
TEST(CvWebServicesBase, NoObserverOfTheSignOutSeesTheUserThatWasSet) {
    const LibraryDouble& library = LibraryDouble::install();
    AString shown = "nothing";
    observe(1, [&] { return (shown = services().getLoginUserName()).isEmpty(); });
    services().setUser("id", "Ann");
    library.observer.load()->LoggedOut();
    EXPECT_EQ(shown, u"");
}

TEST(CvWebServicesBase, ACallbackSignsInsteadAndMayUnregisterItself) {
    struct Callback final : ICvWebServicesSignRequestCallback {
        AString signRequest_(const AString& url, Arr<RequestParam*>& params, HttpMethod::Enum,
                             ParsingMode::Enum, const AString&, const AString&) override {
            // Drops the registration in the middle of the call and then reads `prefix`, so the
            // services must keep the callback alive until it returns.
            services().unregisterSignRequestCallback();
            return prefix + url + params[1]->getValue();
        }
        AString prefix = "signed ";
    };
    Owner<ICvWebServicesSignRequestCallback> callback = makeOwner<Callback>();
    services().registerSignRequestCallback(callback);
    const Arr<RequestParam> params = {{"a", "1"}, {"b", "2"}};
    const auto sign = [&](int method, int mode) {
        return services().signRequest("url", &params, HttpMethod::Enum(method), ParsingMode::Enum(mode), "",
                                      "");
    };
    // The arguments must be checked before the callback is called. Otherwise this call would
    // already have unregistered it, and the next would not give "signed url2".
    EXPECT_EQ(refusalOf([&] { sign(5, 4); }).summary,
              u"ArgumentOutOfRangeException(method): Please refer to HttpMethod.");
    EXPECT_EQ(sign(0, 0), u"signed url2");
    EXPECT_EQ(sign(0, 0), u"");
}

TEST(WebServicesObservers, AreAllAskedBeforeALogoutAndEndWithTheManagers) {
    LibraryDouble& library = LibraryDouble::install();
    manageManagers().initAll();
    int asked = 0;
    // `++asked` is never 0 here, so it only counts, and observer 2 alone refuses.
    for (const int number : {1, 2, 3})
        EXPECT_TRUE(observe(number, [&asked, number] { return ++asked && number != 2; }));
    EXPECT_FALSE(observe(1, [] { return true; }));
    EXPECT_FALSE(library.observer.load()->AboutToLogout());
    // The refusal of observer 2 decides the answer but must not keep observer 3 from being asked.
    EXPECT_EQ(asked, 3);
    manageManagers().exitAll();
    EXPECT_EQ(library.observer, nullptr);
}

TEST(WebServicesObservers, ThatThrowAreWarnedOfAndAgreeToALogout) {
    const LibraryDouble& library = LibraryDouble::install();
    const ReportRecorder reports;
    int asked = 0;
    // The exception must stay inside the services: it counts as consent, gives one warning with
    // the observer's id, and the next observer is still asked.
    observe(1, []() -> bool { throw std::runtime_error("no connection"); });
    observe(2, [&] { return ++asked > 0; });
    EXPECT_TRUE(library.observer.load()->AboutToLogout());
    EXPECT_EQ(asked, 1);
    EXPECT_THAT(reports.warnings, ElementsAre(AString("An observer of the web services has failed: "
                                                      "00000001-0000-0000-0000-000000000000")));
}

// Observer 2 is registered when the notification starts, but must not be called once observer 1
// has removed it. With no observer left, the services also withdraw their own from the library.
TEST(WebServicesObservers, MayRemoveThemselvesAndOthersInANotification) {
    LibraryDouble& library = LibraryDouble::install();
    observe(1, [] {
        services().removeObserver(idOf(1));
        services().removeObserver(idOf(2));
        return true;
    });
    observe(2, [] {
        ADD_FAILURE() << "notified after its removal";
        return true;
    });
    library.observer.load()->LoggedOut();
    EXPECT_EQ(library.observer, nullptr);
}

TEST(WebServicesObservers, ComeAndGoWhileAnotherThreadNotifies) {
    LibraryDouble& library = LibraryDouble::install();
    std::jthread notifier([&](const std::stop_token& stop) {
        // The pointer is loaded once, so the test for null and the call use the same value. The
        // services may withdraw it in between and must bear such a late call.
        while (!stop.stop_requested())
            if (LibraryDouble::Observer* const observer = library.observer) observer->LoggedOut();
    });
    // Each round adds one id and removes the next, for instance 1 and 2 in round 4, while the
    // observer may be removing itself on the other thread. The query inside it would hang if the
    // services held a plain lock during notifications.
    for (int round = 0; round < 2000; ++round) {
        observe(round % 3, [round] {
            services().removeObserver(idOf(round % 3));
            return services().getUserId().isEmpty();
        });
        services().removeObserver(idOf((round + 1) % 3));
    }
    // Assigning an empty thread requests the stop and joins, so that no notification runs during
    // the final removals.
    notifier = {};
    for (const int number : {0, 1, 2}) services().removeObserver(idOf(number));
    EXPECT_EQ(library.observer, nullptr);
}

} // namespace
