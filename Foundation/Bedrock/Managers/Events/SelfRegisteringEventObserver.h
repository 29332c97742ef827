// An observer of the event class E that is registered for as long as it exists.
//
//     class RedrawCounter : public SelfRegisteringEventObserver<ViewRedrawEvent> {
//         AString getObserverName() const override { return "RedrawCounter"; }
//         void onEvent(const ViewRedrawEvent&) override { ++m_count; }
//         int m_count = 0;
//     };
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
