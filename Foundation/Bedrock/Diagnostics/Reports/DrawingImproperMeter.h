// While one lives, nothing may be drawn: the model is in no state to be looked at.
#pragma once

#include <atomic>

class DrawingImproperMeter {
public:
    DrawingImproperMeter() { ++s_count; }
    ~DrawingImproperMeter() { --s_count; }
    DrawingImproperMeter(const DrawingImproperMeter&) = delete;
    DrawingImproperMeter& operator=(const DrawingImproperMeter&) = delete;

private:
    friend bool isDrawingImproper();
    static std::atomic<int> s_count;
};

inline bool isDrawingImproper() { return DrawingImproperMeter::s_count > 0; }
