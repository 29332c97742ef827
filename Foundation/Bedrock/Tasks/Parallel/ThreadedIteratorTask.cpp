/*
 * Walks one thread's share of a sequence: initIteration steps to the first item, then doAll
 * alternates between a chunk of work and a skip until isDone says stop.
 */
#include "Bedrock/Tasks/Parallel/ThreadedIteratorTask.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/Base/IgnoreFailure.h"

void ThreadedIteratorTask::initIteration(int first, int stride, int chunk) {
    if (stride == 0 || (stride < 0 && chunk < 1)) // would never come to an end
        return dbgAssertionFailed();
    m_stride = stride;
    m_chunk = chunk;
    incrementIter(first);
}

UINT ThreadedIteratorTask::doAll(void* argument) {
    ThreadedIteratorTask* const task = static_cast<ThreadedIteratorTask*>(argument);
    if (!task) {
        dbgAssertionFailed();
        return 1;
    }
    const bool isFinished = ignoreFailure([task] {
        while (!task->isDone()) task->doTaskAndIncrement();
    });
    return isFinished ? 0 : 1;
}

void ThreadedIteratorTask::doTaskAndIncrement() {
    for (int i = 0; i < m_chunk && !isDone(); ++i) {
        doTask();
        increment();
        ++m_count;
    }
    // The chunk loop has already advanced m_chunk items: with stride 6 and chunk 2 it did two, so
    // four are skipped here.
    incrementIter(m_stride - m_chunk);
}

void ThreadedIteratorTask::incrementIter(int count) {
    for (int i = 0; i < count && !isDone(); ++i) increment();
}
