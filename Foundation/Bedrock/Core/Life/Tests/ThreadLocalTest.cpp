/*
 * Tests values that belong to one thread: objects that ThreadLocal makes and deletes, raw pointers
 * in a slot that can be given back, and counts of scopes. Second threads are joined before the
 * final checks, so what they delete at their end must be gone by then. ReportRecorder collects the
 * expected warnings.
 */
#include "Bedrock/Core/Life/ThreadDepth.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

#include <thread>

namespace {

using testing::ElementsAre;

std::atomic<int> g_alive = 0;
struct Counted {
    Counted() { ++g_alive; }
    ~Counted() { --g_alive; }
    int value = 0;
};

// `g_alive` counts over all threads: 1 for this one, 2 while the other has its own, 1 again after
// the join.
TEST(ThreadLocal, EndsWithItsThread) {
    Counted& own = ThreadLocal<Counted>::ofThisThread();
    own.value = 1;
    std::thread([] {
        EXPECT_EQ(ThreadLocal<Counted>::ofThisThreadIfExists(), nullptr);
        EXPECT_EQ(ThreadLocal<Counted>::ofThisThread().value, 0);
        EXPECT_EQ(g_alive, 2);
    }).join();
    EXPECT_EQ(g_alive, 1);
    EXPECT_EQ(&ThreadLocal<Counted>::ofThisThread(), &own);
}

// While disengaged, a read gives null and a store is dropped, each with a warning.
TEST(ControlledLocalPointer, LosesItsValuesOnRelease) {
    ReportRecorder reports;
    ControlledLocalPointer pointer;
    EXPECT_EQ(pointer.ptr(), nullptr);
    pointer = &pointer;
    EXPECT_THAT(reports.warnings, ElementsAre(AString("getValue on disengaged ControlledLocalPointer"),
                                              AString("setValue on disengaged ControlledLocalPointer")));
    pointer.engage();
    pointer = &pointer;
    EXPECT_EQ(pointer.ptr(), &pointer);
    pointer.disengage();
    pointer.engage();
    EXPECT_EQ(pointer.ptr(), nullptr);
}

struct Rooms {
    static constexpr char s_warning[] = "left a room too many";
    static constexpr SourcePlace s_place = SourcePlace::current();
};

TEST(ThreadDepth, CountsTheScopesOfOneThread) {
    ReportRecorder reports;
    const ThreadDepth<Rooms> outer;
    auto inner = std::make_unique<ThreadDepth<Rooms>>();
    EXPECT_EQ(ThreadDepth<Rooms>::ofThisThread(), 2);
    std::thread([&] {
        // The decrement hits this thread's count, which goes from 0 to -1, while the first thread
        // keeps its 2.
        inner.reset(); // ended where it did not begin
        EXPECT_EQ(ThreadDepth<Rooms>::ofThisThread(), -1);
    }).join();
    EXPECT_EQ(ThreadDepth<Rooms>::ofThisThread(), 2);
    EXPECT_THAT(reports.warnings, ElementsAre(AString("left a room too many")));
}

} // namespace
