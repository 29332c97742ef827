// Asks the application to draw a view again, because an image in it has got better levels of detail.
#pragma once

#include "Bedrock/Managers/Events/Events.h"

class MFCView; // the application's

// Raised on a worker thread, or within the call that makes the levels: hold no lock then that an observer
// needs. An observer must not wait for the thread that owns the image. It registers when it is complete, and
// leaves before anything of it is destroyed:
//
//     class RedrawCounter final : public EventObserver<ConstEventPolicy> {
//     public:
//         RedrawCounter() { ViewRedrawEvent::getDispatcherStatic().registerObserver(m_id, this); }
//         ~RedrawCounter() override { ViewRedrawEvent::getDispatcherStatic().unregisterObserver(m_id, this); }
//
//     private:
//         AString getObserverName() const override { return "RedrawCounter"; }
//         void handleEvent(const ConstEvent&) override { ++m_count; }
//
//         const ObserverId m_id = ObserverId::generateGenericObserverId();
//         std::atomic<int> m_count = 0;
//     };
class ViewRedrawEvent : public Event<ViewRedrawEvent, ConstEvent> {
public:
    static constexpr char s_name[] = "ViewRedrawEvent";
    explicit ViewRedrawEvent(MFCView* view) : m_view(view) {}
    MFCView* getMFCView() const { return m_view; }

private:
    MFCView* m_view;
};
