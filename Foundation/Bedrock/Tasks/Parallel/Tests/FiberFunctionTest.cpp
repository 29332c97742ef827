/*
 * Checks that a function on a fiber can stop in the middle and go on from there. Steps runs a
 * given body and makes yield public, so the body can hand control back to whoever called
 * advance(), and the next advance() returns into the body after that yield. Local variables that
 * the body captures by reference show how far it has come.
 */
#include "Bedrock/Tasks/Parallel/FiberFunction.h"
#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>

#include <functional>
#include <optional>
#include <thread>

namespace {

class Steps final : public FiberFunction {
public:
    explicit Steps(std::function<void(Steps&)> body) : m_body(std::move(body)) {}
    using FiberFunction::yield;

private:
    void run() override { m_body(*this); }

    std::function<void(Steps&)> m_body;
};

TEST(FiberFunction, IsResumedWhereItYielded) {
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([] {
            int step = 0;
            Steps steps([&](Steps& self) {
                step = 1;
                self.yield();
                step = 2;
                self.yield();
                step = 3;
            });
            EXPECT_EQ(step, 0);
            for (int expected = 1; expected <= 3; ++expected) {
                EXPECT_FALSE(steps.done());
                steps.advance();
                EXPECT_EQ(step, expected);
            }
            EXPECT_TRUE(steps.done());
            EXPECT_FALSE(steps.failed());
            // Advancing a finished function does nothing; it neither runs the body again nor
            // fails.
            steps.advance();
        });
}

TEST(FiberFunction, KeepsItsExceptionsToItself) {
    // The body yields inside a catch block and is resumed from inside another one, so two
    // exceptions are being handled on one thread at once. Each side must find its own when it
    // leaves its handler.
    Steps fails([](Steps& self) {
        try {
            throw 1;
        } catch (int) {
            self.yield();
        }
        throw 2;
    });
    try {
        fails.advance();
        throw 'c';
    } catch (char) {
        fails.advance();
    }
    EXPECT_TRUE(fails.done());
    EXPECT_TRUE(fails.failed());
    EXPECT_EQ(std::uncaught_exceptions(), 0);
}

TEST(FiberFunction, MayRunAnotherOneInside) {
    std::string order;
    Steps outer([&](Steps& self) {
        Steps inner([&](Steps& innerSelf) {
            order += 'i';
            innerSelf.yield();
            order += 'j';
        });
        inner.advance();
        self.yield();
        inner.advance();
    });
    outer.advance();
    order += '.';
    outer.advance();
    EXPECT_EQ(order, "i.j");
}

TEST(FiberFunction, MayBeDestroyedUnfinishedOrUnbegun) {
    // The body runs on the first advance(), not on construction, so this FAIL() must never be
    // reached.
    const Steps unbegun([](Steps&) { FAIL(); });
    Steps unfinished([](Steps& self) {
        self.yield();
        FAIL();
    });
    unfinished.advance();
    EXPECT_FALSE(unfinished.done());
}

TEST(FiberFunction, IsAdvancedByItsMakerAlone) {
    const ReportRecorder reports;
    // Even on the right thread, a body that is running cannot advance itself.
    Steps steps([](Steps& self) { EXPECT_THROW(self.advance(), DbgCrashException); });
    std::thread([&] { EXPECT_THROW(steps.advance(), DbgCrashException); }).join();
    steps.advance();
    EXPECT_TRUE(steps.done());
}

} // namespace
