/*
 * Keeps a block of state for each thread, made on first use, and copies the thread's tag into a
 * map shared by all threads, so that others can print it. Tag changes pass through changeTag(),
 * which keeps block and map in step. ThreadTagScope sets a tag for a stretch of code and puts the
 * former one back, while ThreadTagPreparationScope changes the tag that is meant for threads about
 * to start. When a thread ends, its services are detached and its block is deleted.
 */
#include "Bedrock/Tasks/Threads/ManageTasking.h"

#include "Bedrock/Core/Life/ThreadLocal.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Tasks/Pool/ExceptionPropagation.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Threads/TaskingServices.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"
#include "Platform/Threads/ForkSafety.h"
#include "Platform/Threads/Threads.h"

#include <filesystem>
#include <set>

using Tasking::TaskBlock;

namespace {

// Guards the map from thread ids to tags. Being constinit, it is ready before any dynamic
// initialisation runs.
constinit std::mutex g_tagsLock;

// Hears that a thread ends.
class DetachFromThread final : public Published<DetachFromThread, ThreadLocalSingleton> {
public:
    void detachFromThread() override {
        // Asks for an existing manager, so that a thread ending without one does not create it.
        if (ManageTasking* const tasking = ManageTasking::singletonIfExists())
            tasking->detachFromCurrentThread();
    }
};

void changeTag(TaskBlock& block, const AString& tag) {
    // An unchanged tag costs no lock and leaves the map as it is.
    if (block.m_tag == tag) return;
    block.m_tag = tag;
    getThreadIdToTagMap().updateThreadTagMap(block.m_threadId, tag);
}

} // namespace

std::shared_ptr<ExceptionPropagation> (*ManageTasking::s_threadLocalEp)() = nullptr;

void ManageTasking::establishPrecursors() {
    platform::releaseInForkedChildren<g_tagsLock>();
    getThreadIdToTagMap();
    DetachFromThread::singleton();
}

ManageTasking::ManageTasking() {
    taskblockptr.engage();
    ControlledLocalPointer::s_taskBlock = &taskblockptr;
}

// The pointer leads into this object, so it must not outlive it.
ManageTasking::~ManageTasking() { ControlledLocalPointer::s_taskBlock = nullptr; }

// The local owner deletes the new block if anything throws before it is stored. From relinquish()
// on, the thread's slot holds the only pointer, and clearTaskBlock() has to free it.
TaskBlock& ManageTasking::getTaskBlock() {
    if (void* const block = taskblockptr) return *static_cast<TaskBlock*>(block);
    Owner<TaskBlock> block(new TaskBlock);
    block->m_threadId = GetCurrentThreadId();
    block->m_costAccumulator = &costAccumulator<"fGlobal">();
    taskblockptr = block.get();
    return *block.relinquish();
}

void ManageTasking::clearTaskBlock() {
    const Owner<TaskBlock> block(static_cast<TaskBlock*>(taskblockptr.ptr()));
    // The slot is emptied before the owner deletes the block at the end of the function, so a
    // later getTaskBlock() makes a new block and does not return a dead one.
    if (block) taskblockptr = nullptr;
}

// Without force a tag that is already there wins, and false tells the caller that nothing was set.
bool ManageTasking::tagThisThread(const AString& tag, bool force) {
    TaskBlock& block = getTaskBlock();
    if (!force && !block.m_tag.isEmpty()) return false;
    changeTag(block, tag);
    return true;
}

void ManageTasking::tagThisThreadInDllMain(const TCHAR* tag) {
    // Raises the level without a scope that would lower it again, since getThreadTagForPrint()
    // shows a tag as current only above level 0. If the thread already had a tag, the level stays
    // too.
    if (tagThisThread(tag, false)) ++getTaskBlock().m_nNextingLevel;
}

// At level 0 the last scope's tag is shown as past: after a scope "busy" has ended, the result is
// "<blank> : [was busy]".
AString ManageTasking::getThreadTagForPrint() {
    const TaskBlock& block = getTaskBlock();
    return block.m_nNextingLevel > 0 ? block.m_tag
                                     : AString().format("<blank> : [was %s]", block.m_mostRecentTag);
}

void ManageTasking::structuredTry(const std::function<void()>& work, const std::function<void()>& onCrash) {
    ExceptionPropagation().structuredTry(work, onCrash, Err::Success);
}

void ManageTasking::detachFromCurrentThread() {
    // Goes first: a service that asked for the task block after it was cleared would make a new
    // one, which nobody would free.
    Tasking::ServiceHeader::detachAllFromCurrentThread();
    clearTaskBlock();
}

ThreadIdToTagMap& getThreadIdToTagMap() { return sharedInstance<ThreadIdToTagMap>(); }

void ThreadIdToTagMap::updateThreadTagMap(DWORD threadId, const AString& tag) {
    const std::lock_guard lock(g_tagsLock);
    m_tags[threadId] = tag;
}

void ThreadIdToTagMap::removeFromThreadTagMap(DWORD threadId) {
    const std::lock_guard lock(g_tagsLock);
    m_tags.erase(threadId);
}

// Returns a copy, as the entry may change once the lock is released. An unknown thread gives an
// empty string, just like one with a blank tag.
AString ThreadIdToTagMap::getThreadTagString(DWORD threadId) const {
    const std::lock_guard lock(g_tagsLock);
    const auto found = m_tags.find(threadId);
    return found == m_tags.end() ? AString() : found->second;
}

void ThreadIdToTagMap::listAllThreads() const {
    std::set<DWORD> threads;
    std::error_code error;
    // With the error code, a directory that cannot be opened gives no entries instead of an
    // exception, and the function returns silently.
    for (const auto& entry : std::filesystem::directory_iterator("/proc/self/task", error))
        threads.insert(DWORD(std::stoul(entry.path().filename())));
    if (threads.empty()) return;

    const DWORD mainThread = getMainThreadInfo().getMainThreadId();
    threads.erase(mainThread);
    FYI::fyiComment(AString().format("All the threads in Ostin Process(mainThreadId = %d):", mainThread));
    // Copies the map under the lock, so that the lock is not held while the comments are written.
    const auto tags = [this] {
        const std::lock_guard lock(g_tagsLock);
        return m_tags;
    }();
    int number = 0;
    for (const DWORD thread : threads) {
        const auto found = tags.find(thread);
        // Here a thread that never entered the map differs from one whose tag was set back to
        // blank.
        const AString tag = found == tags.end()       ? AString("<untagged>")
                            : found->second.isEmpty() ? AString("<blank>")
                                                      : found->second;
        FYI::fyiComment(AString().format("#%3d. threadId = %6d, tag = %s.", ++number, thread, tag));
    }
}

ThreadTagScope::ThreadTagScope(const AString& tag) {
    TaskBlock& block = tasking().getTaskBlock();
    ++block.m_nNextingLevel;
    block.m_mostRecentTag = AString();
    m_former = block.m_tag;
    changeTag(block, tag);
}

// Scopes have to end in reverse order and on their own thread, since each restores what it found.
// With "B" inside "A", leaving "B" gives level 1 and tag "A"; leaving "A" gives level 0 and
// remembers "A" as the most recent tag. That tag must be read before changeTag() replaces it.
ThreadTagScope::~ThreadTagScope() {
    TaskBlock& block = tasking().getTaskBlock();
    block.m_mostRecentTag = --block.m_nNextingLevel == 0 ? block.m_tag : AString();
    changeTag(block, m_former);
}

// Indexed by ThreadTagEnum, so the order here has to match the enum's values.
const TCHAR* ThreadTagTable::m_sThreadTagStrings[7] = {
    u"GdiplusStartup",
    u"KZvqRenderContext::Render",
    u"ZvqSdkManager::LoadPlugin",
    u"ZvqSdkManager::LoadPluginsDirectory",
    u"RenderFrameworkManager",
    u"AFileNavDialogBase::DoModal",
    u"Tbb",
};

// The exchange sets the new tag and fetches the former one in a single step. It uses m_slot, which
// must therefore be declared before m_former.
ThreadTagPreparationScope::ThreadTagPreparationScope(ThreadTagTable::ThreadTagEnum tag)
    : m_slot(&getMainThreadInfo().getThreadTagStrForWrite()),
      m_former(m_slot->exchange(ThreadTagTable::m_sThreadTagStrings[tag])) {}

// The source is left with a null slot, so restore() does nothing for it and the tag is put back
// only once.
ThreadTagPreparationScope::ThreadTagPreparationScope(ThreadTagPreparationScope&& other) noexcept
    : m_slot(std::exchange(other.m_slot, nullptr)), m_former(other.m_former) {}

ThreadTagPreparationScope& ThreadTagPreparationScope::operator=(ThreadTagPreparationScope&& other) noexcept {
    if (this == &other) return *this;
    // Has to happen before the members are overwritten, or the tag that this scope replaced would
    // be lost.
    restore();
    m_slot = std::exchange(other.m_slot, nullptr);
    m_former = other.m_former;
    return *this;
}

void ThreadTagPreparationScope::restore() {
    if (m_slot) *m_slot = m_former;
}
