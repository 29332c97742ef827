/*
 * Checks how a captured address is turned into function, file, line and module, and how a
 * signature is cut down to a name. The probe records the line of its own capture, so the expected
 * number follows when the code above it moves.
 */
#include "Platform/Faults/CallStack.h"

#include "Testing/PrintText.h"

#include <gtest/gtest.h>

namespace stack {

template <class T> struct Probe {
    int line = 0;
    [[gnu::noinline]] int take(void** frames) {
        // Must stay directly above the capture, since it counts on the call being on the very next
        // line.
        line = __LINE__ + 1;
        const int count = RtlCaptureStackBackTrace(0, 3, frames, nullptr);
        // Leaves something to do after the call, which could otherwise become a jump and take this
        // function's frame off the stack.
        asm volatile("");
        return count;
    }
};

} // namespace stack

TEST(CallStack, NamesFunctionFileLineAndModule) {
    void* frames[3] = {};
    stack::Probe<int> probe;
    ASSERT_EQ(probe.take(frames), 3);
    const platform::CodeLocation own = platform::locate(frames[0]);
    EXPECT_EQ(own.function, u"stack::Probe<int>::take");
    EXPECT_EQ(own.file, u"\\source\\Foundation\\Platform\\Faults\\Tests\\CallStackTest.cpp");
    EXPECT_EQ(own.line, probe.line);
    EXPECT_EQ(own.module.Right(21), u"\\PlatformFaults_tests");
    EXPECT_EQ(platform::locate(frames[1]).function,
              u"CallStack_NamesFunctionFileLineAndModule_Test::TestBody");

    const platform::CodeLocation nowhere = platform::locate(nullptr);
    EXPECT_TRUE(nowhere.function.IsEmpty() && nowhere.file.IsEmpty() && nowhere.module.IsEmpty());
    EXPECT_EQ(nowhere.line, 0);
}

// Only the function's own parameter list goes, with what follows it. Lists inside template
// arguments, or in the path to a lambda, are part of the name. Text with unbalanced parentheses
// comes back unchanged.
TEST(CallStack, ANameHasNoParametersAndNoResult) {
    const struct {
        const char *signature, *name;
    } cases[] = {
        {"main", "main"},
        {"a::b(int, char const*)", "a::b"},
        {"a::C<int (*)(char)>::b(int) const", "a::C<int (*)(char)>::b"},
        {"unsigned long a::b<int>(a::C<int>)", "a::b<int>"},
        {"(anonymous namespace)::b(int)", "(anonymous namespace)::b"},
        {"a::C::operator()(int) const", "a::C::operator()"},
        {"std::ostream& a::operator<< <char>(std::ostream&, char)", "a::operator<< <char>"},
        {"a::C::operator std::vector<int>()", "a::C::operator std::vector<int>"},
        {"a::b(int)::{lambda(int)#1}::operator()(int) const", "a::b(int)::{lambda(int)#1}::operator()"},
        {"a::b(int) [clone .cold]", "a::b"},
        {"broken)", "broken)"},
    };
    for (const auto& c : cases) EXPECT_EQ(platform::nameOfSignature(c.signature), c.name);
}
