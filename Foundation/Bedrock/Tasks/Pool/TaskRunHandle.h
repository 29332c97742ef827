// Holds a shared task that runs on a worker, and waits for its end when it is destroyed. An
// `AutoCancelTaskHandle` asks the task to stop first.
//
//     m_survey = AutoCancelTaskHandle<Survey>::makeFromShared(ManageThreadPool::singleton(), survey);
//     if (!m_survey) survey->launchSameThread();
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Pool/Task.h"

#include <memory>

template <class T> class TaskRunHandle {
public:
    // Returns null if `task` is null or the pool did not take it.
    static Owner<TaskRunHandle> makeFromShared(ManageThreadPool& pool, std::shared_ptr<T> task) {
        return launch<TaskRunHandle>(pool, std::move(task));
    }
    TaskRunHandle(const TaskRunHandle&) = delete;
    TaskRunHandle& operator=(const TaskRunHandle&) = delete;
    virtual ~TaskRunHandle() {
        if (m_task->taskThreadIdIfActive() == GetCurrentThreadId()) return; // it would wait for itself
        Task::awaitEvent(*m_completion);
        m_task->checkCrashHandling();
    }

    T& task() const { return *m_task; }

protected:
    TaskRunHandle(std::shared_ptr<T> task, std::shared_ptr<CEvent> completion)
        : m_task(std::move(task)), m_completion(std::move(completion)) {}

    template <class Holder> static Owner<Holder> launch(ManageThreadPool& pool, std::shared_ptr<T> task) {
        if (!task) return {};
        const auto completion = std::make_shared<CEvent>(false, true);
        if (!pool.tryInhabitWorker(task, completion)) return {};
        return Owner<Holder>(new Holder(std::move(task), completion));
    }

private:
    std::shared_ptr<T> m_task;
    std::shared_ptr<CEvent> m_completion;
};

template <class T> class AutoCancelTaskHandle final : public TaskRunHandle<T> {
public:
    static Owner<AutoCancelTaskHandle> makeFromShared(ManageThreadPool& pool, std::shared_ptr<T> task) {
        return TaskRunHandle<T>::template launch<AutoCancelTaskHandle>(pool, std::move(task));
    }
    ~AutoCancelTaskHandle() override { this->task().jostle(TaskEndStatus::Jostled); }

private:
    friend TaskRunHandle<T>;
    using TaskRunHandle<T>::TaskRunHandle;
};
