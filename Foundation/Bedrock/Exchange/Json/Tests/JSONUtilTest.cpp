/*
 * Checks how JSON trees are written as text and to files, and how texts are compared. Text comes
 * out indented and files compact, and the writer has to cope with infinite numbers, trees of great
 * depth and a folder that does not exist.
 */
#include "Bedrock/Exchange/Json/JSONUtil.h"

#include "Platform/Base/Exceptions.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

namespace {

// Has no blanks and is in the writer's own form, so it serves both as the input and as the
// expected file.
constexpr char everyKind[] = R"({"a":[1,-2.0,1.5e-7,null,true],"\t\"\u0001":"é","e":[{}]})";

TEST(JSONUtil, WritesIndentedTextAndCompactFiles) {
    JSON::Document document;
    ASSERT_EQ(JSON::parse(everyKind, &document), Err::Success);
    EXPECT_EQ(JSON::stringify(document), uR"({
   "a": [
      1,
      -2.0,
      1.5e-7,
      null,
      true
   ],
   "\t\"\u0001": "é",
   "e": [
      {}
   ]
})");
    JSON::stringify(document, inTestFolder(u"out.json").GetString());
    EXPECT_EQ(contentOf(inTestFolder(u"out.json")), everyKind);

    try {
        JSON::stringify(document, inTestFolder(u"missing\\out.json").GetString());
        FAIL();
    } catch (CFileException* failure) {
        const OwnedException owned(failure);
        EXPECT_EQ(failure->m_cause, CFileException::badPath);
    }
}

TEST(JSONUtil, AnInfiniteNumberBecomesNullWithAWarning) {
    const ReportRecorder reports;
    JSON::Value array;
    array.SetArray().PushBack(JSON::Value(HUGE_VAL)).PushBack(JSON::Value(1.0));
    EXPECT_EQ(JSON::stringify(array), u"[\n   null,\n   1.0\n]");
    EXPECT_EQ(reports.warnings.size(), 1u);
}

TEST(JSONUtil, CopiesAndWritesATreeOfAnyDepth) {
    constexpr std::size_t depth = 200000;
    JSON::Value tree;
    tree.SetArray();
    // Starts at 1 because the innermost array exists already: 200000 arrays give 400000 brackets
    // in the file.
    for (std::size_t level = 1; level < depth; ++level) {
        JSON::Value outer;
        outer.SetArray().Reserve(1).PushBack(std::move(tree));
        tree = std::move(outer);
    }
    // Written from a copy, so that copying is tested at this depth too.
    JSON::stringify(JSON::Value(tree), inTestFolder(u"deep.json").GetString());
    EXPECT_EQ(contentOf(inTestFolder(u"deep.json")).size(), 2 * depth);
}

TEST(JSONUtil, ComparesTextsByTheirTokens) {
    EXPECT_THAT(JSON::tokenizeJSONString(""), testing::IsEmpty());
    // Blanks at the start give an empty first token, while those at the end give none.
    EXPECT_THAT(JSON::tokenizeJSONString(" a\t\r\nb "), testing::ElementsAre("", "a", "b"));
    EXPECT_EQ(JSON::compareJSONStrings("[1," + AString(u' ', 1000000) + "2]", "[1,\n2]"), 0);
    EXPECT_LT(JSON::compareJSONStrings("a", "a b"), 0);
    EXPECT_GT(JSON::compareJSONStrings(u"é", "z"), 0);
}

} // namespace
