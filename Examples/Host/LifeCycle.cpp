// The application starts and ends the library's managers. A manager of its own starts and ends with them, and
// an observer hears of its events in between.
#include "Host.h"

#include "Bedrock/Core/Life/DllStatics.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Managers/Events/Events.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"

#include <cstdio>

namespace {

// A manager that tells what it hears.
template <class M> class Telling : public Published<M, Manage> {
public:
    static void establishPrecursors() {
        BroadcastType::addReceiver<&Telling::processBroadcastManagerStateChange>();
    }
    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast) {
        std::printf("  %s hears \"%s\"\n", this->getManagerName(),
                    StringUtil::toUtf8(broadcast.formatBroadcastTypeData()).c_str());
        return 1;
    }
};

class ManageDoors : public Telling<ManageDoors> {
public:
    const char* getManagerName() const override { return "ManageDoors"; }
};

class ManageSchedules : public Telling<ManageSchedules> {
public:
    const char* getManagerName() const override { return "ManageSchedules"; }
    static void establishPrecursors() {
        ManageDoors::singleton(); // a schedule lists doors: they start before it and end after it
        Telling::establishPrecursors();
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

void deleteDoor(bool isFireDoor) {
    DeleteDoorEvent question(isFireDoor);
    question.raise();
    std::printf("  the %s %s\n", isFireDoor ? "fire door" : "door",
                question.getRetval() ? "is deleted" : "stays");
}

} // namespace

void startApplication() {
    static FireOfficer officer;
    ManageSchedules::singleton();
    DeleteDoorEvent::getDispatcherStatic().registerObserver(ObserverId::generateGenericObserverId(),
                                                            &officer);

    std::puts("InitBedrockDLL: the library's resources can be found");
    InitBedrockDLL();
    std::puts("initAll: managers start, the oldest first, and events reach their observers");
    manageManagers().initAll();
    deleteDoor(false);
    deleteDoor(true);
    std::puts("initDesktop: the user interface is there, and the worker pool takes tasks");
    manageManagers().initDesktop();
    ManageThreadPool::singleton().onApplicationOpen();
}

void endApplication() {
    std::puts("exitAll: managers end, the newest first; observers are let go");
    manageManagers().exitAll();
    deleteDoor(true);
    std::puts("afterExitAll: the last to be heard");
    manageManagers().afterExitAll();
}
