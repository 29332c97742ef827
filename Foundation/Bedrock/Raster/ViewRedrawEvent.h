// Asks the application to draw a view again, because an image in it has got better levels of detail.
#pragma once

#include "Bedrock/Managers/Events/Events.h"

class MFCView; // the application's

// Raised on a worker thread. An observer must not wait for the thread that owns the image.
class ViewRedrawEvent : public Event<ViewRedrawEvent, ConstEvent> {
public:
    static constexpr char s_name[] = "ViewRedrawEvent";
    explicit ViewRedrawEvent(MFCView* view) : m_view(view) {}
    MFCView* getMFCView() const { return m_view; }

private:
    MFCView* m_view;
};
