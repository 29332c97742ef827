// The interface through which long operations report progress and check whether the user has cancelled.
#pragma once

class AProgressCtrl {
public:
    virtual ~AProgressCtrl() = default;

    virtual void SetRange(int lower, int upper) = 0;
    virtual void GetRange(int& lower, int& upper) = 0;
    virtual int GetPos() = 0;
    // Both return the previous position, and set `*userCancelled`, if given, to whether the user has
    // cancelled.
    virtual int SetPos(int position, bool* userCancelled = nullptr) = 0;
    virtual int OffsetPos(int delta, bool* userCancelled = nullptr) = 0;
    virtual bool userCancelled() = 0;
    virtual bool hasUserAlreadyCancelled() const = 0;
};
