/*
 * Checks which messages reach a monitor and which monitor is current, with a monitor that pushes
 * itself when constructed and collects the texts it is given. `log` sends the severity's number as
 * the text, so the collected string shows which severities came through and in what order. The
 * tests need an empty stack at their start; monitors leave it when they go out of scope.
 */
#include "Bedrock/Exchange/Log/DataExchangeLogWrapper.h"

#include "Testing/PrintText.h"
#include "Testing/Refusal.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

using Log = DataExchangeLogWrapper;
using Severity = DataExchangeMessageSeverity;
using Verbosity = DataExchangeMessageVerbosity;

struct Monitor final : IDataConversionMonitor {
    explicit Monitor(Verbosity::Enum verbosity) : verbosity(verbosity) { Log::pushConversionMonitor(this); }
    bool processMessage_(DataExchangeMessageId::Enum, Severity::Enum, Arr<const AString> arguments) override {
        received += arguments[0];
        // Differs from the true that `logMessage` returns when no monitor takes the message.
        return false;
    }
    Verbosity::Enum getVerbosity_() const override { return verbosity; }

    Verbosity::Enum verbosity;
    AString received;
};

bool log(int severity, bool force = false) {
    return Log::logMessage(DataExchangeMessageId::None, Severity::Enum(severity), AString().assign(severity),
                           force);
}

TEST(DataExchangeLog, AMonitorReceivesWhatItsVerbosityAdmitsAndWhatIsForced) {
    // The last 0 of each text is the forced Info; what stands before it passed the verbosity, such
    // as 123 for Default.
    const std::pair<Verbosity::Enum, const TCHAR*> cases[] = {
        {Verbosity::Minimal, u"30"}, {Verbosity::Default, u"1230"}, {Verbosity::Verbose, u"01230"}};
    for (const auto& [verbosity, expected] : cases) {
        const Monitor monitor(verbosity);
        for (int severity = 0; severity < 4; ++severity) log(severity);
        EXPECT_FALSE(log(Severity::Info, /*force=*/true));
        EXPECT_EQ(monitor.received, expected);
    }
    // The monitors of the loop are gone, so even a fatal error goes nowhere.
    EXPECT_TRUE(log(Severity::FatalError));
}

TEST(DataExchangeLog, ADestroyedMonitorLeavesEveryPlaceOnTheStack) {
    Monitor outer(Verbosity::Verbose);
    {
        Monitor inner(Verbosity::Verbose);
        Log::pushConversionMonitor(&outer);
        Log::pushConversionMonitor(&inner);
    }
    // Of outer, inner, outer, inner the two entries of `outer` are left.
    EXPECT_EQ(Log::popConversionMonitor(), &outer);
    EXPECT_EQ(Log::popConversionMonitor(), &outer);
    EXPECT_EQ(Log::popConversionMonitor(), nullptr);
}

TEST(DataExchangeLog, EachThreadHasMonitorsOfItsOwn) {
    Monitor main(Verbosity::Verbose);
    std::thread([&main] {
        EXPECT_EQ(Log::getCurrentConversionMonitor(), &main) << "the only conversion that runs";
        Monitor own(Verbosity::Verbose);
        std::thread([] {
            EXPECT_EQ(Log::getCurrentConversionMonitor(), nullptr) << "now one of two";
        }).join();
        log(Severity::Warning);
        EXPECT_EQ(own.received, u"1");
        EXPECT_EQ(Log::popConversionMonitor(), &own);
        // Popping does not borrow: `main` is still pushed on its own thread, but null is returned.
        EXPECT_EQ(Log::popConversionMonitor(), nullptr);
    }).join();
    EXPECT_EQ(main.received, u"");
    EXPECT_EQ(Log::popConversionMonitor(), &main);
}

TEST(DataExchangeLog, RefusesValuesWithoutNames) {
    // Both values are nameless; the id is checked first and so is the one reported.
    const Refusal id = refusalOf(
        [] { Log::logMessage(DataExchangeMessageId::Enum(11), Severity::Enum(4), /*force=*/false); });
    EXPECT_EQ(id.summary, u"ArgumentOutOfRangeException(messageId): Please refer to DataExchangeMessageId.");
    EXPECT_EQ(id.id.getFunction(),
              u"bool __cdecl DataExchangeLogWrapper::logMessage(enum DataExchangeMessageId::Enum,enum "
              u"DataExchangeMessageSeverity::Enum,bool)");
    // Construction accepts the value; it is refused when a message is logged.
    const Monitor confused((Verbosity::Enum(3)));
    EXPECT_EQ(refusalOf([] { log(0); }).summary,
              u"ArgumentOutOfRangeException(verbosity): Please refer to DataExchangeMessageVerbosity.");
}

} // namespace
