// Distinguishes the call paths by which a point in the code is reached. Keep a captor there and call it each
// time. This one writes each new call stack to the journal once:
//
//     static UniqueCallStackJournalCaptor s_callers(CallStackOptions(6));
//     s_callers.captureUniqueCallStack();
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Diagnostics/Stacks/CallStackUtil.h"

class UniqueCallStackCaptor {
public:
    using CallStackId = int; // from 1 up, never given twice

    explicit UniqueCallStackCaptor(int numLevels = -1) : m_numLevels(numLevels) {}
    virtual ~UniqueCallStackCaptor() = default;

    CallStackId captureUniqueCallStack();
    void printCallStacks(const CallStackOptions& options);
    void clear() { m_stacks.clear(); } // forgets the stacks, not what was counted of them
    const vmk::Map<CallStackInfo, CallStackId>& getUniqueStacks() const { return m_stacks; }

protected:
    virtual void processNewUniqueStack(const CallStackInfo&, CallStackId) {}
    virtual void processExistingStack(const CallStackInfo&, CallStackId) {}
    virtual void printCallStackData(CallStackId) {} // what is known of the stack, before it is printed
    CallStackId getNextCallStackId() { return m_nextId++; }

private:
    CallStackId m_nextId = 1;
    vmk::Map<CallStackInfo, CallStackId> m_stacks;
    int m_numLevels;
};

class UniqueCallStackCounter final : public UniqueCallStackCaptor {
public:
    using UniqueCallStackCaptor::UniqueCallStackCaptor;
    const vmk::Map<CallStackId, int>& getCounts() const { return m_counts; }

protected:
    void processNewUniqueStack(const CallStackInfo&, CallStackId id) override { ++m_counts[id]; }
    void processExistingStack(const CallStackInfo&, CallStackId id) override { ++m_counts[id]; }
    void printCallStackData(CallStackId id) override;

private:
    vmk::Map<CallStackId, int> m_counts;
};

class UniqueCallStackJournalCaptor final : public UniqueCallStackCaptor {
public:
    explicit UniqueCallStackJournalCaptor(const CallStackOptions& options)
        : UniqueCallStackCaptor(options.numLevels()), m_options(options) {}
    const CallStackOptions& getCallStackOptions() const { return m_options; }

protected:
    void processNewUniqueStack(const CallStackInfo& info, CallStackId) override;

private:
    CallStackOptions m_options;
};
