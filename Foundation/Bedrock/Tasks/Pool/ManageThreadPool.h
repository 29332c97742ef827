// The worker threads of the library. A thread is started when a task comes and no worker is idle, and then
// stays for the tasks that follow. The pool takes tasks from the moment the application is open until the
// managers exit. Callers launch a `Task`, or a shared one through a `TaskRunHandle`.
#pragma once

#include "Bedrock/Core/Life/Manage.h"

#include <memory>

class BroadcastManagerStateChange;
class CEvent;
class RestrictedCleanup;
class Task;
template <class T> class TaskRunHandle;

class ManageThreadPool : public Published<ManageThreadPool, Manage> {
public:
    ManageThreadPool();
    ~ManageThreadPool() override;
    const char* getManagerName() const override { return "ManageThreadPool"; }
    static void establishPrecursors();

    void onApplicationOpen();
    bool isOpen() const;
    // Whether all workers are busy, so that a launch may take seconds. It may change at any moment.
    bool isFull() const;

    // Offers a task. Returns false if no worker takes it. While all workers are busy it blocks, and starts a
    // further one after a while. But if the caller is a worker itself, it returns false at once for a task
    // that can run serially.
    bool launchTask(Task* task);

    // Of workers and the caller's own thread; 0 from when the pool takes no more tasks.
    int getSlotCount() const;

    // Stops accepting tasks and makes the workers end after their current one. Returns true if all have ended
    // within the time.
    bool fireAllWorkers(unsigned milliseconds);

    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast);
    unsigned processRestrictedCleanup(RestrictedCleanup&);

private:
    template <class T> friend class TaskRunHandle;
    struct Worker;
    struct Job;
    struct Crew;

    // The same for a shared task. The event is set when the worker has released it.
    bool tryInhabitWorker(std::shared_ptr<Task> task, std::shared_ptr<CEvent> completion);
    bool inhabitWorker(Job job);

    std::shared_ptr<Crew> m_crew; // shared with the workers: one that does not end may outlive the pool
};
