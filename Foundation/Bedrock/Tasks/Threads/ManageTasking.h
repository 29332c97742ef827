// The tasking layer's per-thread state, above all the thread's tag: a short name, such as that of its task,
// by which diagnostics distinguish threads.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Life/ThreadLocalPointer.h"
#include "Bedrock/Core/Text/AString.h"

#include <functional>
#include <memory>

class CostAccumulator;
class ExceptionPropagation;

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

    // Returns the calling thread's block, creating it on first use.
    Tasking::TaskBlock& getTaskBlock();
    void clearTaskBlock();

    // A thread keeps its first tag unless `force` is set. Returns whether the thread now has `tag`.
    bool tagThisThread(const AString& tag, bool force);
    // For a thread that starts: the tag holds for the rest of its life.
    void tagThisThreadInDllMain(const TCHAR* tag);
    AString getThreadTagForPrint();

    CostAccumulator& currentCostAccumulator() { return *getTaskBlock().m_costAccumulator; }
    CostAccumulator** pushpopCostAccumulator() { return &getTaskBlock().m_costAccumulator; }

    // Treats an exception that leaves `work` as a crash: calls `onCrash`, writes a dump, and rethrows.
    static void structuredTry(const std::function<void()>& work, const std::function<void()>& onCrash);

    // The exception propagation of the calling thread's multiplexing state; null if it has none.
    static std::shared_ptr<ExceptionPropagation> threadLocalEpIfExists() { return s_threadLocalEp(); }
    static std::shared_ptr<ExceptionPropagation> (*s_threadLocalEp)(); // filled by Wiring.cpp

    // Deletes all that the services and this manager keep for the calling thread.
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

// Threads that start during the scope receive the tag. Open one around a call that starts threads.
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
