/*
 * Changes real environment variables through the wrapper and reads them back with `getenv`, to see
 * both the values and their restoration.
 */
#include "Bedrock/Storage/System/EnvironmentVariable.h"

#include "Testing/PrintText.h"

#include <cstdlib>

namespace {

using namespace SysUtil;

TEST(EnvironmentVariable, AddsPathsAtEitherEnd) {
    EnvironmentVariable variable(u"BEDROCK_LIST");
    AString value;
    EXPECT_FALSE(variable.get(value));
    variable.addPath(u"A", /*append=*/true);
    variable.addPath(u"B", /*append=*/true);
    variable.setDelimiter(u',');
    variable.addPath(u"P", /*append=*/false);
    // One character more than `LongestValue`, so it is refused and the list stays.
    EXPECT_FALSE(variable.set(AString(u'x', 32767)));
    // A new delimiter serves later additions only: "A;B" keeps its semicolon.
    EXPECT_STREQ(std::getenv("BEDROCK_LIST"), "P,A;B");
    value = u"<%bedrock_list%>";
    EXPECT_TRUE(ExpandEnvironmentStringsW(value));
    EXPECT_EQ(value, u"<P,A;B>");
    variable.reset();
    EXPECT_FALSE(std::getenv("BEDROCK_LIST"));
}

TEST(EnvironmentVariable, AScopeRestoresAllThatItChanged) {
    // Longer than `set()` accepts, yet the scope must restore it.
    const std::string longValue(40000, 'x');
    setenv("BEDROCK_OLD", longValue.c_str(), 1);
    setenv("PATH", "/usr/bin:/bin", 1);
    {
        EnvironmentVariableModScope scope;
        scope.setEnvironmentVariable(u"BEDROCK_OLD", u"first");
        // Another letter case means the same variable, whose initial value must not become
        // "first".
        scope.setEnvironmentVariable(u"bedrock_old", u"second");
        scope.setEnvironmentVariable(u"BEDROCK_NEW", u"new");
        scope.addPathToEnvironmentVariable(u"path", u"C:\\opt\\tools", /*append=*/false);
        EXPECT_STREQ(std::getenv("BEDROCK_OLD"), "second");
        // The host sees the added folder and the delimiter in its own form.
        EXPECT_STREQ(std::getenv("PATH"), "/opt/tools:/usr/bin:/bin");
    }
    EXPECT_TRUE(std::getenv("BEDROCK_OLD") == longValue);
    EXPECT_FALSE(std::getenv("BEDROCK_NEW"));
    EXPECT_STREQ(std::getenv("PATH"), "/usr/bin:/bin");
}

} // namespace
