/*
 * Tests the checks and the translation of exceptions at the border of a public class. Wall plays
 * that class: its public methods either check their arguments themselves or wrap a private method
 * in TRANSLATED. Each test provokes a failure through refusalOf and compares the summary and the
 * function id that a caller would see.
 */
#include "Bedrock/Interface/PublicFrame.h"

#include "Bedrock/Interface/ExtensibleStorageEnums.h"
#include "Testing/PrintText.h"
#include "Testing/Refusal.h"

#include <functional>

namespace {

class Wall {
public:
    explicit Wall(int height) { TRANSLATED(constructor_(height)); }

    void place(ESContainerType::Enum type, const Wall* host, int* layers) const {
        CHECK_POINTER(host);
        CHECK_ENUM(type);
        // The message is a call so that messagesBuilt can show whether it was evaluated; a check
        // that passes must not build it.
        CHECK_STATE(host != this, countedMessage());
        // This comes after the checks, so a refused call leaves the caller's value as it was. A
        // null pointer is allowed here.
        resetOutput(layers);
    }
    Wall& edit(int step) { return TRANSLATED(edit_(step)); }
    static void measure(const double height) {
        // The const of a by-value parameter is no part of the function's type, so the text is
        // written out to keep it.
        PUBLIC_TEXT("void __cdecl Wall::measure(const double)");
        CHECK_ARGUMENT(height > 0, height, "Too low.");
    }

    std::function<void()> deeperCode = [] {};
    mutable int messagesBuilt = 0;

private:
    void constructor_(int height) { CHECK_ARGUMENT(height > 0, height, "Too low."); }
    Wall& edit_(int step) {
        CHECK_STATE(step >= 0, "No such step.");
        deeperCode();
        return *this;
    }
    AString countedMessage() const {
        ++messagesBuilt;
        return "Hosts itself.";
    }
};

TEST(PublicFrame, ReportsTheFirstFailedCheckAndLeavesOutputsAlone) {
    const Wall wall(1);
    const auto unnamed = ESContainerType::Enum(4);
    int layers = 7;
    // The first two calls each break two rules, and the earlier check must win: here host is null
    // and the type unnamed, next the type is unnamed and host is the wall itself.
    const Refusal pointer = refusalOf([&] { wall.place(unnamed, nullptr, &layers); });
    const Refusal enumeration = refusalOf([&] { wall.place(unnamed, &wall, &layers); });
    const Refusal state = refusalOf([&] { wall.place(ESContainerType::Map, &wall, &layers); });
    EXPECT_EQ(pointer.summary, u"ArgumentNullException(host): Null argument");
    EXPECT_EQ(enumeration.summary, u"ArgumentOutOfRangeException(type): Please refer to ESContainerType.");
    EXPECT_EQ(state.summary, u"InvalidOperationException: Hosts itself.");
    EXPECT_EQ(pointer.id.getFunction(),
              u"void __cdecl Wall::place(enum ESContainerType::Enum,const class Wall *,int *) const");
    EXPECT_EQ(pointer.id.getFile(), u"Foundation/Bedrock/Interface/Tests/PublicFrameTest.cpp");
    // This relies on CHECK_ENUM standing on the line right below CHECK_POINTER in place.
    EXPECT_EQ(enumeration.id.getLine(), pointer.id.getLine() + 1);
    EXPECT_EQ(layers, 7);
}

TEST(PublicFrame, APassingCallBuildsNoMessage) {
    Wall wall(1);
    const Wall host(1);
    int layers = 7;
    wall.place(ESContainerType::CountContainerTypes, &host, &layers);
    wall.place(ESContainerType::Map, &host, nullptr);
    EXPECT_EQ(wall.messagesBuilt, 0);
    EXPECT_EQ(layers, 0);
    EXPECT_EQ(&wall.edit(0), &wall);
}

TEST(PublicFrame, AWrittenSignatureReplacesTheCompilers) {
    EXPECT_EQ(refusalOf([] { Wall::measure(0); }).id.getFunction(),
              u"void __cdecl Wall::measure(const double)");
}

TEST(PublicFrame, FailuresOfTheImplementationPass) {
    EXPECT_EQ(refusalOf([] { Wall{0}; }).summary, u"ArgumentException(height): Too low.");
    EXPECT_EQ(refusalOf([] { Wall(1).edit(-1); }).summary, u"InvalidOperationException: No such step.");
}

TEST(PublicFrame, ArgumentAndStateFailuresOfDeeperCodeBecomeInternal) {
    // The lambdas below throw from this file, but their exceptions carry this id, which names a
    // function outside Wall.
    const FunctionId deeper("Level.cpp", 3, "void __cdecl Level::edit_(int)");
    const AString internal = "InternalException: An internal error has occurred.";
    const struct {
        std::function<void()> raise;
        AString expected;
    } cases[] = {
        {[&] { throw ArgumentNullException(deeper, "level"); }, internal},
        {[&] { throw InvalidObjectException(deeper, "Gone."); }, internal},
        {[&] { throw WrongUserException(deeper, "Not yours."); }, "WrongUserException: Not yours."},
        {[&] { throw FileNotFoundException(deeper, "No file."); }, "FileNotFoundException: No file."},
    };
    for (const auto& c : cases) {
        Wall wall(1);
        wall.deeperCode = c.raise;
        const Refusal refusal = refusalOf([&] { wall.edit(0); });
        EXPECT_EQ(refusal.summary, c.expected);
        // Even where the summary turns into the internal one, the id still names the function that
        // failed.
        EXPECT_EQ(refusal.id.getFunction(), deeper.getFunction());
    }
}

} // namespace
