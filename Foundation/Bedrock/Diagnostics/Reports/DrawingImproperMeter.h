// Nothing may be drawn while an instance exists: the model is in an inconsistent state.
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
