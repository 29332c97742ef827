// The application starts and ends the library's managers. Managers of its own start and end with them, and an
// observer is notified of its events in between.
#include "Host.h"

#include "Bedrock/Core/Life/DllStatics.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Managers/Events/Events.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"

#include <cstdio>

namespace {

std::string g_stateChanges;

// A manager that records the state changes it is notified of.
template <class M> class Recording : public Published<M, Manage> {
public:
    static void establishPrecursors() {
        BroadcastType::addReceiver<&Recording::processBroadcastManagerStateChange>();
    }
    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast) {
        g_stateChanges += std::string("  ") + this->getManagerName() + ": " +
                          StringUtil::toUtf8(broadcast.formatBroadcastTypeData()) + "\n";
        return 1;
    }
};

class ManageDoors : public Recording<ManageDoors> {
public:
    const char* getManagerName() const override { return "ManageDoors"; }
};

class ManageSchedules : public Recording<ManageSchedules> {
public:
    const char* getManagerName() const override { return "ManageSchedules"; }
    static void establishPrecursors() {
        ManageDoors::singleton(); // a schedule lists doors: they start before it and end after it
        Recording::establishPrecursors();
    }
};

// May this door go? Any observer may refuse.
class DeleteDoorEvent : public Event<DeleteDoorEvent, ConfirmTrueEvent> {
public:
    static constexpr char s_name[] = "DeleteDoorEvent";
    explicit DeleteDoorEvent(bool isFireDoor) : isFireDoor(isFireDoor) {}
    const bool isFireDoor;
};

class FireOfficer : public EventObserver<MutableEventPolicy> {
public:
    AString getObserverName() const override { return "FireOfficer"; }
    void handleEvent(MutableEvent& event) override {
        auto& question = static_cast<DeleteDoorEvent&>(event);
        if (question.isFireDoor) question.setRetvalFalse();
    }
};

bool deleteDoor(bool isFireDoor) {
    DeleteDoorEvent question(isFireDoor);
    question.raise();
    std::printf("  the %s %s\n", isFireDoor ? "fire door" : "door",
                question.getRetval() ? "is deleted" : "stays");
    return question.getRetval();
}

} // namespace

void startApplication() {
    ManageSchedules::singleton();
    InitBedrockDLL(); // the library's resources can be found
    // First: managers start tasks on its workers.
    ManageThreadPool::singleton().onApplicationOpen();
    manageManagers().initAll();     // managers start, oldest first; events reach their observers
    manageManagers().initDesktop(); // the user interface is there
}

void showManagers() {
    std::printf("At the start our two managers were notified in this order\n%s", g_stateChanges.c_str());

    std::puts("An observer may refuse what an event announces");
    static FireOfficer officer;
    DeleteDoorEvent::getDispatcherStatic().registerObserver(ObserverId::generateGenericObserverId(),
                                                            &officer);
    check(deleteDoor(/*isFireDoor=*/false), "a plain door can be deleted");
    check(!deleteDoor(/*isFireDoor=*/true), "a fire door stays");
}

void endApplication() {
    manageManagers().exitAll(); // managers end, newest first; observers are released
    manageManagers().afterExitAll();
}
