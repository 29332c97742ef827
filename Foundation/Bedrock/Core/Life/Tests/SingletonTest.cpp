/*
 * Tests the order in which singletons are made, hidden and deleted, and how ExchangeString and
 * ConstString treat their texts. The singleton classes here derive from Told, which writes each
 * step into `g_told`, and they are enrolled in `g_roots`, so a test can tear them down in
 * mid-process without touching Bedrock's own. The fixture tears down what a test leaves and
 * empties the record for the next one.
 */
#include "Bedrock/Core/Life/Singleton.h"

#include "Bedrock/Core/Life/ThreadLocal.h"
#include "Bedrock/Core/Text/ExchangeString.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

#include <thread>
#include <vector>

namespace {

using testing::ElementsAre;

std::vector<std::string> g_told;
DllRoots g_roots; // torn down by the tests

template <class T> class Told : public Published<T> {
public:
    static DllRoots& dllRoots() { return g_roots; }
    Told() { g_told.push_back(std::string("make ") + T::s_name); }
    ~Told() override { g_told.push_back(std::string("delete ") + T::s_name); }
    // The base clears the slot first, so the object can no longer be found by the time `hide` is
    // recorded.
    void _breakIdentity() override {
        Published<T>::_breakIdentity();
        g_told.push_back(std::string("hide ") + T::s_name);
    }
};

class Older : public Told<Older> {
public:
    static constexpr char s_name[] = "older";
};

// Older is made before `new Newer`, so it is enrolled first and deleted last. Were it gone
// already, the destructor would make another, and a second `make older` would show in the record.
class Newer : public Told<Newer> {
public:
    static constexpr char s_name[] = "newer";
    static void establishPrecursors() { Older::singleton(); }
    ~Newer() override { Older::singleton(); } // still there
};

class Late : public Told<Late> {
public:
    static constexpr char s_name[] = "late";
};

class MakesLate : public Told<MakesLate> {
public:
    static constexpr char s_name[] = "maker";
    ~MakesLate() override { Late::singleton(); }
};

class SingletonTest : public testing::Test {
protected:
    ~SingletonTest() override {
        // Comes before the clear, since teardown itself adds to the record.
        Singleton::_nukeAllFromOneDll(&g_roots);
        g_told.clear();
    }
};

TEST_F(SingletonTest, DiesBeforeThoseItWasBuiltOn) {
    Newer::singleton();
    Singleton::_nukeAllFromOneDll(&g_roots);
    EXPECT_THAT(g_told, ElementsAre("make older", "make newer", "hide newer", "delete newer", "hide older",
                                    "delete older"));
    EXPECT_EQ(Newer::singletonIfExists(), nullptr);
}

// Late is made in ~MakesLate, which runs before ~Told records `delete maker`. It goes on a new
// list, which the first call leaves alone.
TEST_F(SingletonTest, MadeDuringTeardownWaitsForTheNextOne) {
    MakesLate::singleton();
    Singleton::_nukeAllFromOneDll(&g_roots);
    EXPECT_THAT(g_told, ElementsAre("make maker", "hide maker", "make late", "delete maker"));
    Singleton::_nukeAllFromOneDll(&g_roots);
    EXPECT_EQ(g_told.back(), "delete late");
}

TEST_F(SingletonTest, IsMadeOnceWhenManyThreadsAskFirst) {
    std::vector<std::thread> threads;
    for (int i = 0; i < 16; ++i) threads.emplace_back([] { Newer::singleton(); });
    for (std::thread& thread : threads) thread.join();
    EXPECT_THAT(g_told, ElementsAre("make older", "make newer"));
}

TEST(ExchangeString, HandsOutEachTextOnce) {
    ExchangeString text(u"one");
    EXPECT_EQ(text.exchange(u"two"), u"one");
    EXPECT_EQ(text.getAndClear(), u"two");
    EXPECT_EQ(text.getAndClear(), u"");
}

// As a signed char 0xE9 is -23, which in 16 bits is 0xFFE9.
TEST(ExchangeString, WidensBytesAsSignedCharacters) { EXPECT_EQ(ConstString("\xE9").astr(), u"\uFFE9"); }

TEST(ExchangeString, RefusesToCopyAText) {
    ReportRecorder reports;
    const ConstString text(u"text");
    EXPECT_THROW(ConstString{text}, DbgCrashException);
    EXPECT_EQ(ConstString(ConstString()).astr(), u"");
}

} // namespace
