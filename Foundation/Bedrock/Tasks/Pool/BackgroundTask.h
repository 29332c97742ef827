// A task that launches itself as soon as its object is whole. The most derived class names itself to the
// virtual base, and every class ends its constructor with `CheckForInitialise` and waits in its destructor:
//
//     class ReadFonts final : public BackgroundTask {
//     public:
//         ReadFonts()
//             : Initialisable(typeid(ReadFonts)),
//               BackgroundTask(/*executeTaskImmediatelyWhenDisabled=*/false, /*disabled=*/false,
//                              /*delayInMilliseconds=*/0) {
//             CheckForInitialise();
//         }
//         ~ReadFonts() override { awaitResults(); }
//
//     private:
//         void executeTask() override { enumerateFonts(); }
//     };
#pragma once

#include "Bedrock/Tasks/Pool/Task.h"

#include <mutex>
#include <typeinfo>

class Initialisable : public Task {
protected:
    explicit Initialisable(const std::type_info& completeType) : m_completeType(completeType) {}

    virtual void Initialise() = 0;
    // Calls Initialise() when the object has become the complete one.
    void CheckForInitialise();
    const std::type_info& completeType() const { return m_completeType; }

private:
    const std::type_info& m_completeType;
};

class BackgroundTask : public virtual Initialisable {
public:
    // Work that has not run, since the task is disabled or no worker took it, runs now on the calling thread.
    void waitTillTaskCompleted();

    unsigned produceResults() override;
    CostAccumulator& getCostAccumulator() const override;

protected:
    // A disabled task does its work in its constructor, or when somebody waits for it.
    BackgroundTask(bool executeTaskImmediatelyWhenDisabled, bool disabled, unsigned delayInMilliseconds);

    virtual void executeTask() = 0;
    void Initialise() override;

private:
    const bool m_isDisabled;
    const bool m_executeTaskImmediatelyWhenDisabled;
    std::atomic<bool> m_isCompleted = false;
    std::mutex m_catchingUp; // held by the waiter that runs the work
    const unsigned m_delay;
};
