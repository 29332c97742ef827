/*
 * Checks the stream with a plain thread as the script and the test's own thread as the main
 * thread. `run` starts the script; the test then takes or peeks at items, and the recording filter
 * notes what is replayed. No script engine is launched, so only signals end the stream's waits,
 * and a script that returns has to signal without an item. A script that sits in an event must be
 * freed before `join`, by taking more items or by stopping the stream.
 */
#include "Bedrock/Journal/Playback/JournalFilterStream.h"

#include "Testing/RecordingPlayFilter.h"

#include <gmock/gmock.h>
#include <thread>

using testing::ElementsAre;

namespace {

// Arguments that tell one event and one place from another.
template <class T> T argument(int& seed) { return T(++seed); }
// False for each third seed: 0 and 1 give true, 2 gives false.
template <> bool argument<bool>(int& seed) { return ++seed % 3; }
template <> AString argument<AString>(int& seed) { return AString().format("text %d", ++seed); }
template <> JournalValues argument<JournalValues>(int& seed) {
    // Seed 0 gives 1 and 0.25; quarters are exact in binary.
    return {_variant_t(LONG(++seed)), _variant_t(u"value"), _variant_t(seed / 4.0), _variant_t(true)};
}

template <class... Arguments>
void send(JournalFilter& journal, void (JournalFilter::*event)(Arguments...), [[maybe_unused]] int seed) {
    // The braces fix the order from left to right, so seed 0 gives "text 1" before "text 2".
    const std::tuple<std::decay_t<Arguments>...> arguments{argument<std::decay_t<Arguments>>(seed)...};
    std::apply([&](const auto&... each) { (journal.*event)(each...); }, arguments);
}

void sendMixed(JournalFilter& journal, int count) {
    constexpr void (*kinds[])(JournalFilter&, int seed) = {
#define JOURNAL_EVENT(kind, parameters, arguments)                                                           \
    [](JournalFilter& filter, int seed) { send(filter, &JournalFilter::kind, seed); },
#include "Bedrock/Journal/Playback/JournalEvents.def"
    };
    // Steps of 7 reach every kind if their number is no multiple of 7, and each run gets the same
    // order.
    for (int i = 0; i < count; ++i) kinds[i * 7 % std::size(kinds)](journal, i);
}

void sendWithoutEnd(JournalFilter& journal) {
    for (;;) journal.Maximize();
}

class JournalFilterStreamTest : public testing::Test {
protected:
    // Comes before the members go: the thread uses them, and destroying a joinable `std::thread`
    // terminates the program.
    ~JournalFilterStreamTest() override { join(); }
    void run(const Script& script) {
        m_script = std::thread([this, script] {
            try {
                script(*stream);
                stream->signalItemPosted();
            } catch (const AbortScriptPlayback&) {
                wasAborted = true;
            }
        });
    }
    void join() {
        if (m_script.joinable()) m_script.join();
    }
    void playAll() {
        while (stream->takeItem()) {}
    }

    RecordingPlayFilter filter;
    std::unique_ptr<JournalFilterStream> stream = std::make_unique<JournalFilterStream>(filter);
    std::atomic<bool> wasAborted = false;

private:
    std::thread m_script;
};

TEST_F(JournalFilterStreamTest, BringsEveryKindOfEventInOrderWithItsArguments) {
    constexpr int count = 10'000;
    RecordingPlayFilter direct;
    sendMixed(direct, count);
    run([](JournalFilter& journal) { sendMixed(journal, count); });
    playAll();
    EXPECT_EQ(filter.texts(), direct.texts());
    EXPECT_EQ(filter.texts()[0], R"(Command("text 1", "text 2"))");
    EXPECT_EQ(filter.ends, 1);
    EXPECT_FALSE(stream->takeItem());
    EXPECT_EQ(filter.ends, 2);
}

TEST_F(JournalFilterStreamTest, AnEventKeepsItsArgumentsWhileTheNextOnesAreTaken) {
    run([](JournalFilter& journal) {
        journal.Data(u"outer", {_variant_t(u"wall"), _variant_t(LONG(1))});
        journal.Data(u"taken", {_variant_t(u"door")});
        journal.Data(u"peeked", {_variant_t(u"roof")});
        journal.Restore();
    });
    // Called inside the replay of "outer": it takes "taken" and leaves "peeked" held, and "outer"
    // is then put in front of that.
    filter.onNextReceived = [this] {
        EXPECT_TRUE(stream->takeItem());
        EXPECT_TRUE(stream->peekItem());
    };
    XItem* const first = stream->peekItem();
    EXPECT_EQ(stream->peekItem(), first);
    EXPECT_EQ(stream->takeItem().get(), first);
    EXPECT_THAT(filter.texts(),
                ElementsAre(R"(Data("outer", { 8:"wall", 3:"1" }))", R"(Data("taken", { 8:"door" }))",
                            R"(Data("peeked", { 8:"roof" }))"));
    // Gives "peeked", which was received already, so the count stays at 3.
    EXPECT_TRUE(stream->takeItem());
    EXPECT_EQ(filter.received.size(), 3u);
    EXPECT_TRUE(stream->takeItem());
    EXPECT_EQ(filter.received.size(), 4u);
    EXPECT_FALSE(stream->takeItem());
}

TEST_F(JournalFilterStreamTest, StoppingEndsAScriptThatWaitsForItsFirstEvent) {
    run(sendWithoutEnd);
    // The script may be ahead of its first call or waiting in it; both lead to the exception.
    stream->stop();
    join();
    EXPECT_TRUE(wasAborted);
    EXPECT_FALSE(stream->takeItem());
    EXPECT_THAT(filter.received, testing::IsEmpty());
}

TEST_F(JournalFilterStreamTest, AScriptLeavesItsEventBeforeTheStreamIsGone) {
    run(sendWithoutEnd);
    // Once an item has arrived the script is inside `postItem`, and the destructor has to outwait
    // it.
    EXPECT_TRUE(stream->takeItem());
    stream.reset();
    join();
    EXPECT_TRUE(wasAborted);
}

TEST_F(JournalFilterStreamTest, StoppingWakesAMainThreadThatWaitsForTheScript) {
    CEvent mayEnd;
    run([&](JournalFilter&) { mayEnd.Lock(); });
    std::thread stopper([this] { stream->stop(); });
    EXPECT_FALSE(stream->takeItem());
    // Only now may the script end, so it was `stop` that woke the main thread.
    mayEnd.SetEvent();
    stopper.join();
    join();
}

} // namespace
