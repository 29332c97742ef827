/*
 * Checks that broadcasts reach the methods registered for their type, in the order they are sent.
 * Both receivers write into one list, so its content shows what arrived and when.
 */
#include "Bedrock/Options/Settings/OptionBroadcasts.h"
#include "Bedrock/Core/Life/Manage.h"

#include <gmock/gmock.h>

#include <vector>

namespace {

class Listener : public Published<Listener, Manage> {
public:
    const char* getManagerName() const override { return "Listener"; }
    static void establishPrecursors() {
        BroadcastType::addReceiver<&Listener::processBroadcastSSOStatus>();
        BroadcastType::addReceiver<&Listener::processBroadcastDisciplineOptionChange>();
    }
    unsigned processBroadcastSSOStatus(BroadcastSSOStatus& notice) {
        heard.push_back(int(notice.ssoStatus()));
        return 1;
    }
    unsigned processBroadcastDisciplineOptionChange(BroadcastDisciplineOptionChange&) {
        heard.push_back(-1);
        return 1;
    }
    // Holds the number of each SSO status and -1 for each change of disciplines.
    std::vector<int> heard;
};

TEST(OptionBroadcasts, ReachTheirReceivers) {
    Listener& listener = Listener::singleton();
    BroadcastSSOStatus::broadcastSSOStatus(SSOStatus(3));
    BroadcastDisciplineOptionChange().broadcast();
    // Listener has no receiver for this type, so it must add nothing to the list.
    BroadcastEnableDesignOptionsChange().broadcast();
    EXPECT_THAT(listener.heard, testing::ElementsAre(3, -1));
}

} // namespace
