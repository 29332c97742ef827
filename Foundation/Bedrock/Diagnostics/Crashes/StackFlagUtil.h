// Marks a region of the call stack, so that the code called from it can detect that.
#pragma once

enum class StackFlagType : int {}; // the application's; all of them share one flag

class StackFlag {
public:
    StackFlag(StackFlagType type, bool on);
    ~StackFlag(); // clears the flag, also for a region around this one
    StackFlag(const StackFlag&) = delete;
    StackFlag& operator=(const StackFlag&) = delete;
};

class StackFlagCheck {
public:
    static bool isFlagOn(StackFlagType type);
};
