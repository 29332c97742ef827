// Turns the user's cancel of an operation into an exception. The caller of the operation says which archive
// error it is to be; the operation, each time it shows progress, hands out the flag for the cancel and then
// lets the error out:
//
//     const ThrowOnCancelScope scope(Archive::SaveCancelled); // or LoadCancelled
//     ...
//     ThrowOnCancel cancel(nullptr);
//     progress.SetPos(position, cancel.userCancelledFlagPointer());
//     cancel.afterSetPos();
#pragma once

#include "Bedrock/Core/Text/AString.h"

struct ThrowOnCancelState {
    int exceptionType = 0; // a cause of Archive::Exception; 0: a cancel is no exception
    int recursionLevel = 0;
};

// Holds for the calling thread. The innermost scope counts.
class ThrowOnCancelScope {
public:
    explicit ThrowOnCancelScope(int exceptionType);
    ThrowOnCancelScope(const ThrowOnCancelScope&) = delete;
    ThrowOnCancelScope& operator=(const ThrowOnCancelScope&) = delete;
    ~ThrowOnCancelScope();

    static int currentExceptionType();
    static int currentRecursionLevel();

private:
    ThrowOnCancelState& m_state;
    int m_formerType;
};

class ThrowOnCancel {
public:
    // Without a scope the caller's flag, if there is one, is set and nothing is thrown.
    explicit ThrowOnCancel(bool* userCancelled);
    ThrowOnCancel(const ThrowOnCancel&) = delete;
    ThrowOnCancel& operator=(const ThrowOnCancel&) = delete;

    bool* userCancelledFlagPointer() { return m_flag; }
    void afterSetPos(const AString& fileName = {}) const; // for the error's message

private:
    bool m_isCancelled = false;
    bool* m_flag; // the caller's, or the one above
};

// For code that touches shared data without a lock: fatal, unless a scope is open on the calling thread.
void reportUnsafe();
