// One thread's share of a walk over a sequence. Several threads cover the sequence between them when each has
// a task of its own, all with the same stride. For blocks of c items on T threads, number k begins at k * c:
//
//     for (int k = 0; k < T; ++k) {
//         tasks[k].initIteration(k * c, T * c, c);
//         threads[k] = AfxBeginThread(ThreadedIteratorTask::doAll, &tasks[k]);
//     }
#pragma once

#include "Platform/Base/Types.h"

class ThreadedIteratorTask {
public:
    virtual ~ThreadedIteratorTask() = default;

    // Steps to the item `first`. From there on the task does `chunk` of every `stride` items.
    void initIteration(int first, int stride, int chunk);
    // The thread function; its argument is the task itself. Returns 1 if an exception ended the walk.
    static UINT doAll(void* task);
    int getCount() const { return m_count; } // of items done

protected:
    virtual void doTask() = 0;
    virtual bool isDone() = 0; // behind the last item
    virtual void increment() = 0;

private:
    void doTaskAndIncrement();
    void incrementIter(int count);

    int m_stride = 1;
    int m_chunk = 1;
    int m_count = 0;
};
