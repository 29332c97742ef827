// What long operations report their progress to, and ask whether the user has cancelled.
#pragma once

class AProgressCtrl {
public:
    virtual ~AProgressCtrl() = default;

    virtual void SetRange(int lower, int upper) = 0;
    virtual void GetRange(int& lower, int& upper) = 0;
    virtual int GetPos() = 0;
    // Both answer the former position, and tell in the flag whether the user has cancelled.
    virtual int SetPos(int position, bool* userCancelled = nullptr) = 0;
    virtual int OffsetPos(int delta, bool* userCancelled = nullptr) = 0;
    virtual bool userCancelled() = 0;
    virtual bool hasUserAlreadyCancelled() const = 0;
};
