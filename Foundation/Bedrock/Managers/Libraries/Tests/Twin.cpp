// Built into two modules that do not know each other. The test program uses none of these classes.
#include "Bedrock/Core/Life/BroadcastType.h"
#include "Bedrock/Managers/Events/Events.h"
#include "Bedrock/Managers/Life/APICallDepthManager.h"

// Has the same name in both modules, which lets them find one common singleton.
struct KnownToTwins {
    int value = 0;
};

// What two add-ins have by accident.
struct SameName : Event<SameName, ConstEvent> {
    static constexpr char s_name[] = "SameName";
#ifdef HAS_LARGER_EVENT
    // Makes the event 400 bytes larger where it is defined, so that two classes of different
    // layout carry one name.
    int value[100] = {};
#endif
};

namespace {

// The unnamed namespace makes this a separate class in each module, though the source is the same.
struct OwnOfEachTwin {
    int value = 0;
};

struct Veto : EventObserver<MutableEventPolicy> {
    AString getObserverName() const override { return u"Veto"; }
    // The cast holds because the observer is registered only with the dispatcher of
    // ConfirmTrueEvent.
    void handleEvent(MutableEvent& event) override { static_cast<ConfirmTrueEvent&>(event).setRetvalFalse(); }
} g_veto;

// Each module has its own; firstInProcess must give both of them the same one.
constinit int g_record = 0;

} // namespace

#pragma GCC diagnostic ignored "-Wmissing-declarations"
extern "C" {

void* sharedSingleton() { return &sharedInstance<KnownToTwins>(); }
void* fileLocalSingleton() { return &sharedInstance<OwnOfEachTwin>(); }
void* firstRecord() { return &firstInProcess<KnownToTwins>(g_record); }

void useEvent() { SameName().raise(); }

void registerVeto() {
    ConfirmTrueEvent::getDispatcherStatic().registerObserver(ObserverId::getUILessObserverId(), &g_veto);
}
bool isConfirmed() {
    ConfirmTrueEvent event;
    event.raise();
    return event.getRetval();
}

bool callAsEventHandler(bool (*function)()) {
    // Lives until the function has returned, so whatever it calls, in any module, sees the raised
    // depth.
    const IncrementEventExecutingDepth depth;
    return function();
}
bool isInEventHandler() { return manageAPICallDepth().isOstinInEventExecuting(); }

void addCallee() {
    // The lambda is code of this module, which therefore has to stay loaded after the call.
    BroadcastType::addCallee("BroadcastManagerStateChange", [](BroadcastType&) { return 0u; });
}

} // extern "C"
