/*
 * Checks how a set of coroutines picks whose turn it is, and how sets, coroutines and pipes let go
 * of each other. Step and Pipe add a letter to g_steps for what is done to them, so one string
 * shows both what ran and in what order. No test clears g_steps, so these comparisons need a test
 * to start with it empty, as in a process of its own.
 */
#include "Bedrock/Tasks/Parallel/CoRoutine.h"
#include "Bedrock/Tasks/Parallel/PipeHolder.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>
#include <memory>
#include <optional>

namespace {

using testing::Each;
using testing::SizeIs;

std::string g_steps;

class Step final : public _CoBase {
public:
    explicit Step(char name, double ready, int steps = 1) : m_name(name), m_ready(ready), m_left(steps) {}
    double readiness() override { return m_ready; }
    bool advance() override {
        g_steps += m_name;
        // True on the last step: with steps = 3 the calls give false, false, true. Later calls
        // count below zero and give false.
        return --m_left == 0;
    }

private:
    char m_name;
    double m_ready;
    int m_left;
};

class Pipe final : public _PipeBase {
public:
    ~Pipe() override { g_steps += '~'; }
    void readyTarget() override { g_steps += 'r'; }
    void finishTarget() override { g_steps += 'f'; }
};

TEST(CoRoutine, TheReadiestTakesTheStep) {
    CoRoutineSet set;
    EXPECT_TRUE(set.doCoRoutine());
    Step equals[] = {Step('a', 0.5, 3), Step('b', 0.5)}, idle('i', 1e-10), ready('r', 0.7);
    idle.connect(&set, nullptr);
    EXPECT_TRUE(set.doCoRoutine());
    equals[1].connect(&set, nullptr);
    equals[0].connect(&set, nullptr);
    // Goes on until a step reports its end, so 'a' runs three times. It stays in the set: once 'r'
    // has had its turn and left, 'a' is stepped a fourth time.
    set.invokeCoRoutines();
    ready.connect(&set, nullptr);
    set.doCoRoutine();
    ready.disconnect();
    set.doCoRoutine();
    EXPECT_EQ(g_steps, "aaara") << "of equals the one at the lower address";
}

TEST(CoRoutine, RefusesToConnectTwice) {
    ReportRecorder reports;
    CoRoutineSet set, other;
    Pipe pipe;
    Step step('s', 1);
    EXPECT_FALSE(step.disconnect());
    EXPECT_FALSE(step.connect(nullptr, &pipe));
    EXPECT_TRUE(step.connect(&set, &pipe));
    EXPECT_FALSE(step.connect(&other, nullptr));
    set = CoRoutineSet(set);
    EXPECT_EQ(step.pipe(), &pipe);
    EXPECT_TRUE(step.disconnect());
    EXPECT_EQ(step.pipe(), nullptr);
    EXPECT_THAT(reports.warnings, SizeIs(3));
    EXPECT_THAT(reports.warnings, Each(AString("Bad CoBase transition")));
}

TEST(CoRoutine, LeavesNothingBehindWhenItOrItsSetDies) {
    auto set = std::make_unique<CoRoutineSet>();
    std::optional<Step> first(std::in_place, '1', 1);
    Step second('2', 0.5);
    first->connect(set.get(), nullptr);
    second.connect(set.get(), nullptr);
    CoRoutineSet copy(*set);
    // The first step is the readier one, so a pointer to it left in the set or in its copy would
    // show up as a '1'.
    first.reset();
    set->doCoRoutine();
    set.reset();
    copy.doCoRoutine();
    EXPECT_EQ(g_steps, "22");
    EXPECT_TRUE(second.connect(&copy, nullptr)) << "its set is gone";
}

TEST(CoRoutine, KeepsItsPipeWhileItIsTakenOutOfItsSet) {
    Pipe pipe;
    Step step('s', 1);
    {
        CoRoutineSet set;
        step.connect(&set, &pipe);
        set.disconnect(&step);
        set.doCoRoutine();
        EXPECT_EQ(g_steps, "");
        set.connect(&step);
        EXPECT_EQ(step.pipe(), &pipe);
        set.disconnect(&step);
    }
    EXPECT_EQ(step.pipe(), nullptr) << "its set is gone";
}

TEST(PipeHolder, OwnsOnePipeAtATime) {
    ReportRecorder reports;
    {
        PipeHolder holder;
        holder.flush();
        EXPECT_FALSE(holder.assign({}));
        EXPECT_TRUE(holder.assignAndPrime(makeOwner<Pipe>()));
        const _PipeBase* const first = holder.pipe();
        Owner<_PipeBase> second(new Pipe);
        // A refused pipe stays with the caller, which is why second can still be assigned after
        // the flush.
        EXPECT_FALSE(holder.assignAndPrime(std::move(second)));
        EXPECT_EQ(holder.pipe(), first);
        holder.flush();
        EXPECT_TRUE(holder.assign(std::move(second)));
        EXPECT_EQ(holder.pipe()->getNextSerialNumber(), 1);
        EXPECT_EQ(holder.pipe()->getNextSerialNumber(), 2);
    }
    // The first pipe is primed, finished and destroyed; the second was assigned without priming
    // and is just destroyed.
    EXPECT_EQ(g_steps, "rf~~");
    EXPECT_THAT(reports.warnings, SizeIs(3));
    EXPECT_THAT(reports.warnings, Each(AString("PipeHolder problem")));
}

} // namespace
