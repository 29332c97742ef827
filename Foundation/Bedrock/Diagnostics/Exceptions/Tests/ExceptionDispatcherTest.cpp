/*
 * Tests the order in which handlers hear of an exception, and what happens when one of them
 * changes the list during the call. Each handler adds two characters to a shared string, which
 * then shows who was called and whether the exception was already handled.
 */
#include "Bedrock/Diagnostics/Exceptions/ExceptionDispatcher.h"

#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <functional>
#include <optional>
#include <string>

namespace {

std::string g_heard;

struct Handler final : ExceptionHandler {
    Handler(
        char name, bool handles, std::function<void()> act = [] {})
        : name(name), handles(handles), act(std::move(act)) {}
    bool onException(const ApplicationException*, const IExceptionHandler* from) override {
        g_heard += {name, from ? '?' : '!'}; // already handled: !
        act();
        return handles;
    }
    char name;
    bool handles;
    std::function<void()> act;
};

TEST(ExceptionDispatcher, OffersAnExceptionToAllLiveHandlers) {
    ExceptionDispatcher dispatcher;
    EXPECT_FALSE(dispatcher.onException(nullptr));
    std::optional<Handler> dying;
    Handler late('d', false);
    // While it is being called, the first handler destroys the second and registers a new one.
    Handler first('a', false, [&] { dying.reset(), dispatcher.addExceptionHandler(&late); });
    dying.emplace('x', true);
    Handler handling('b', true), last('c', false);
    for (Handler* handler : {&first, &*dying, &handling, &last}) dispatcher.addExceptionHandler(handler);
    EXPECT_TRUE(dispatcher.onException(nullptr));
    // x is gone before its turn, d is not in the copy being walked, and c comes after b has
    // handled the exception.
    EXPECT_EQ(g_heard, "a?b?c!");

    EXPECT_TRUE(dispatcher.removeExceptionHandler(&first));
    EXPECT_FALSE(dispatcher.removeExceptionHandler(&first));
    EXPECT_TRUE(dispatcher.removeExceptionHandler(&handling));
    g_heard.clear();
    EXPECT_FALSE(dispatcher.onException(nullptr));
    // d now takes part, and with b removed nobody handles the exception, so both get the
    // dispatcher.
    EXPECT_EQ(g_heard, "c?d?");

    const ReportRecorder reports;
    // c is still registered, so this only warns.
    dispatcher.addExceptionHandler(&last);
    EXPECT_EQ(reports.warnings.size(), 1u);
}

} // namespace
