// A module with a manager of its own, which observes what the program does.
#include "Bedrock/Core/Life/Manage.h"
#include "MoveWall.h"

namespace {

class ManageRails : public Published<ManageRails, Manage>, EventObserver<MutableEventPolicy> {
public:
    ManageRails() {
        MoveWall::getDispatcherStatic().registerObserver(ObserverId::generateGenericObserverId(), this);
    }
    const char* getManagerName() const override { return "ManageRails"; }

private:
    AString getObserverName() const override { return "ManageRails"; }
    void handleEvent(MutableEvent& event) override { static_cast<MoveWall&>(event).setRetvalFalse(); }
};

} // namespace

extern "C" void startRails();
void startRails() { ManageRails::singleton(); }
