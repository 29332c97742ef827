// What the tasking layer keeps for each thread, first of all its tag: a short name, such as that of the task
// it runs, by which diagnostics tell threads apart.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Life/ThreadLocalPointer.h"
#include "Bedrock/Core/Text/AString.h"

#include <functional>
#include <mutex>

class CostAccumulator;

namespace Tasking {

struct TaskBlock {
    AString m_tag;
    DWORD m_threadId = 0;
    AString m_mostRecentTag;            // that the outermost tag scope left
    int m_nNextingLevel = 0;            // of tag scopes
    CostAccumulator* m_costAccumulator; // that the thread's work is charged to
};

} // namespace Tasking

class ManageTasking : public Published<ManageTasking, Manage> {
public:
    ManageTasking();
    ~ManageTasking() override;
    const char* getManagerName() const override { return "ManageTasking"; }
    static void establishPrecursors();

    // The calling thread's, made on first need.
    Tasking::TaskBlock& getTaskBlock();
    void clearTaskBlock();

    // A thread keeps the first tag that it was given, unless forced. Tells whether the thread has the tag
    // now.
    bool tagThisThread(const AString& tag, bool force);
    // For a thread that starts: the tag holds for the rest of its life.
    void tagThisThreadInDllMain(const TCHAR* tag);
    AString getThreadTagForPrint();

    CostAccumulator& currentCostAccumulator() { return *getTaskBlock().m_costAccumulator; }
    CostAccumulator** pushpopCostAccumulator() { return &getTaskBlock().m_costAccumulator; }

    // Treats what leaves the work unhandled as a crash: calls `onCrash`, writes a dump, and lets it go on.
    static void structuredTry(const std::function<void()>& work, const std::function<void()>& onCrash);

    // All that services and this manager keep for the calling thread.
    void detachFromCurrentThread();

private:
    ControlledLocalPointer taskblockptr;
};

inline ManageTasking& tasking() { return ManageTasking::singleton(); }

// The tags of all threads, by id.
class ThreadIdToTagMap {
public:
    void updateThreadTagMap(DWORD threadId, const AString& tag);
    void removeFromThreadTagMap(DWORD threadId);
    AString getThreadTagString(DWORD threadId) const; // empty for an unknown thread
    void listAllThreads() const;                      // into the journal

private:
    mutable std::mutex m_mutex;
    vmk::Map<DWORD, AString> m_tags;
};

ThreadIdToTagMap& getThreadIdToTagMap();

// Tags the calling thread for a scope.
class ThreadTagScope {
public:
    explicit ThreadTagScope(const AString& tag);
    ThreadTagScope(const ThreadTagScope&) = delete;
    ThreadTagScope& operator=(const ThreadTagScope&) = delete;
    ~ThreadTagScope();

private:
    AString m_former;
};

struct ThreadTagTable {
    enum ThreadTagEnum {
        GdiplusStartup,
        RenderContextRender,
        LoadPlugin,
        LoadPluginsDirectory,
        RenderFrameworkManager,
        FileNavDialogDoModal,
        Tbb,
    };
    static const TCHAR* m_sThreadTagStrings[7];
};

// Threads that start while the scope lasts receive the tag. Open one round a call that starts threads.
class ThreadTagPreparationScope {
public:
    explicit ThreadTagPreparationScope(ThreadTagTable::ThreadTagEnum tag);
    ThreadTagPreparationScope(ThreadTagPreparationScope&& other) noexcept;
    ThreadTagPreparationScope& operator=(ThreadTagPreparationScope&& other) noexcept;
    ~ThreadTagPreparationScope() { restore(); }

private:
    void restore();

    std::atomic<const TCHAR*>* m_slot; // null when another scope has taken over
    const TCHAR* m_former;
};
