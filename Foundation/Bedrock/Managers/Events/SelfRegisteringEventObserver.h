// An observer of the event class E that is registered for as long as it exists.
//
//     class UpdateCounter : public SelfRegisteringEventObserver<UIUpdateEvent> {
//         AString getObserverName() const override { return "UpdateCounter"; }
//         void onEvent(const UIUpdateEvent&) override { ++m_count; }
//         int m_count = 0;
//     };
//
// It is for events that no other thread raises while the observer is made or destroyed: it is registered
// before the derived class is complete, and until after that is destroyed. ViewRedrawEvent.h shows an
// observer of an event that workers raise.
#pragma once

#include "Bedrock/Managers/Events/Events.h"

template <class E> class SelfRegisteringEventObserver : public E::Dispatcher::Observer {
public:
    using Root = typename E::Dispatcher::Event;
    using Observed = std::conditional_t<std::is_const_v<Root>, const E, E>;

    SelfRegisteringEventObserver() { E::getDispatcherStatic().registerObserver(m_id, this); }
    SelfRegisteringEventObserver(const SelfRegisteringEventObserver&) = delete;
    SelfRegisteringEventObserver& operator=(const SelfRegisteringEventObserver&) = delete;
    ~SelfRegisteringEventObserver() override { E::getDispatcherStatic().unregisterObserver(m_id, this); }

    void handleEvent(Root& event) final { onEvent(static_cast<Observed&>(event)); }

protected:
    // Is called on the thread that raises the event; an exception reaches the code that raised it.
    virtual void onEvent(Observed& event) = 0;

private:
    const ObserverId m_id = ObserverId::generateGenericObserverId();
};
