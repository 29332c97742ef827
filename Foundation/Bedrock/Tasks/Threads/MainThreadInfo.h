// Identifies the main thread and checks the thread rules: an operation that must run there, or before threads
// start, asserts so. Also posts work from other threads to the main thread.
#pragma once

#include "Bedrock/Core/Containers/Closure.h"
#include "Bedrock/Core/Containers/FriendOf.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Text/AString.h"
#include "Platform/Base/SourcePlace.h"

#include <atomic>

class GIncrementalDrawTask; // the application's

enum class ExeState : int {}; // the application's

// Work for the main thread. A derived class does it in its call.
class QueuedFunctor : public vmk::Closure0<void> {
public:
    enum Flags : unsigned { RunAlsoWhenDiscarded = 1, EndProcess = 2 };
    unsigned m_flags = 0;
    int m_exitCode = 0;
};

enum class QueuedDeferralStatus : int { Delivered = 0, Discarded = 1 };

class MainThreadInfo {
public:
    void bootstrap(); // the calling thread is the main thread
    DWORD getMainThreadId() const { return m_mainThreadId; }
    DWORD getDrawThreadId() const { return m_drawThreadId; }
    void setDrawThreadId(FriendOf<GIncrementalDrawTask>);
    void resetMainThreadIdDueTo57629();

    bool isInMainThread() const;
    bool isInDrawingThread() const;
    bool isInMainOrDrawingThread() const { return isInMainThread() || isInDrawingThread(); }

    HWND getMainWnd() const { return m_mainWindow; }
    void setMainWnd(HWND window) { m_mainWindow = window; }
    std::atomic<bool>& isNonInteractive() { return m_isNonInteractive; }
    std::atomic<ExeState>& getExeState() { return m_exeState; }
    std::atomic<bool>& preThreading() { return m_isPreThreading; } // until the managers are initialised
    bool preThreading() const { return m_isPreThreading; }
    int getProcessIndex() const { return m_processIndex; }
    void setProcessIndex(int index) { m_processIndex = index; }
    bool isMaster() const { return m_processIndex == 0; }

    // The tag that threads starting now receive.
    const TCHAR* getThreadTagStr() const { return m_threadTag; }
    std::atomic<const TCHAR*>& getThreadTagStrForWrite() { return m_threadTag; }

    // Each takes the name of the operation that has the rule, warns if the rule is broken, and returns
    // whether it holds. The two thread rules throw InvalidOperationException instead while an add-in's call
    // is being served.
    bool assertMainThread(const AString& name, bool serious = false,
                          SourcePlace place = SourcePlace::current()) const;
    bool assertMainOrDrawingThread(const AString& name, bool serious = false,
                                   SourcePlace place = SourcePlace::current()) const;
    bool assertMultiThreadedScope(const AString& name, bool serious = false,
                                  SourcePlace place = SourcePlace::current()) const;
    bool assertNonMultiThreadedScope(const AString& name, bool serious = false,
                                     SourcePlace place = SourcePlace::current()) const;
    bool assertPreThreading(const AString& name, bool serious = false,
                            SourcePlace place = SourcePlace::current()) const;
    bool assertOstinMainChannelAccess(const AString& name, bool serious = false,
                                      SourcePlace place = SourcePlace::current()) const;

    // Runs the functor on the main thread by posting a message to the main window. The caller keeps ownership
    // if there is no such window.
    void postFunctorToMainWindow(Owner<QueuedFunctor>& functor, unsigned flags = 0, int exitCode = 0);
    // The main window's procedure calls this with the message's arguments.
    void receiveFunctorFromMainWindow(QueuedDeferralStatus status, Int64 address);

    // Returns whether the calling thread has its state for multiplexed data.
    static bool (*s_hasMultiplexingState)(); // filled by Wiring.cpp

private:
    std::atomic<DWORD> m_mainThreadId = 0;
    std::atomic<DWORD> m_drawThreadId = 0;
    std::atomic<HWND> m_mainWindow = nullptr;
    std::atomic<const TCHAR*> m_threadTag = u"";
    std::atomic<bool> m_isNonInteractive = false;
    std::atomic<ExeState> m_exeState{};
    std::atomic<bool> m_isPreThreading = true;
    std::atomic<int> m_processIndex = 0;
};

MainThreadInfo& getMainThreadInfo();

// Runs function(context) on the main thread. Without a main window it never runs.
void postQueuedFunction(void (*function)(void*), void* context);
