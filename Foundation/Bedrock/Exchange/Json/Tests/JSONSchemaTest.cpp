/*
 * Runs `validateAgainstSchema` on pairs of a schema and a text and compares the error code, then
 * checks what a failed validation writes to the journal. The table expects different codes for a
 * schema that is refused, a schema or text that cannot be parsed, and a value that does not
 * conform. The two functions at the top build schemas whose validation could go very deep or take
 * very long.
 */
#include "Bedrock/Exchange/Json/JSONSchema.h"

#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"

#include <gmock/gmock.h>

namespace {

// Each definition applies the next one `uses` times.
AString chainedSchema(int length, int uses) {
    // With a length of 60 and 2 uses, the last definition is reached along 2^60 ways, though only
    // 243 subschemas exist. With one use there is a single way, and each definition adds two to
    // the chain, itself and the reference to it.
    AString schema = R"({"allOf":[{"$ref":"#/definitions/0"}],"definitions":{)";
    for (int i = 0; i < length; ++i) {
        schema += AString().format(R"("%d":{"allOf":[{})", i);
        for (int use = 0; use < uses; ++use)
            schema += AString().format(R"(,{"$ref":"#/definitions/%d"})", i + 1);
        schema += "]},";
    }
    return schema + AString().format(R"("%d":{"type":"number"}}})", length);
}

// Accepts the numbers up to `count`, each by an alternative of its own.
AString schemaWithAlternatives(int count) {
    // The text is left open, and the format below closes both this object and the alternative
    // around it. The 50 names give each alternative 50 entries to go through.
    AString properties = R"("properties":{"0":{})";
    for (int i = 1; i < 50; ++i) properties += AString().format(R"(,"%d":{})", i);
    AString schema = R"({"items":{"anyOf":[{"type":"null"})";
    for (int i = 1; i <= count; ++i) schema += AString().format(R"(,{"enum":[%d],%s}})", i, properties);
    return schema + "]}}";
}

TEST(JSONSchema, GivesTheResultOfEachCaseAndSurvivesHostileOnes) {
    const AString longText = "\"" + AString(u'a', 100000) + "\"";
    // Ends with a comma, because its row appends "1", [1] and true, which must count as different
    // from the number 1.
    AString manyNumbers = "[";
    for (int i = 0; i < 100000; ++i) manyNumbers += AString().format("%d,", i);
    // Makes 1001 items of 700 in the row that uses it, and each of them is accepted only by the
    // last of 701 alternatives.
    AString repeated;
    for (int i = 0; i < 1000; ++i) repeated += ",700";
    // 9007199254740992 is 2^53, and 2^53 + 1 rounds to it as a double, so those rows fail if
    // numbers are compared as doubles. In "circle by way of ids", "#" would lead back to the inner
    // schema if its id counted; it has to mean the root, which is then applied to the element.
    const struct {
        const char* name;
        AString schema;
        AString json = "1";
        // A row with only a name and a schema keeps this and the text "1": there the schema itself
        // must be refused.
        Err expected = Err::InvalidInput;
    } cases[] = {
        {"anything", "{}", "[1]", Err::Success},
        {"strict types", R"({"type":"number"})", R"("12")", Err::DoesNotConform},
        {"schema is no JSON", "{", "1", Err::Failure},
        {"text is no JSON", "{}", "1 2", Err::Failure},
        {"format of a string", R"({"format":"date"})", R"("2019-02-30")", Err::DoesNotConform},
        {"format of others", R"({"items":{"format":"date"}})", R"(["2019-02-28",1,{}])", Err::Success},
        {"patterned names", R"({"patternProperties":{"^a":{}},"additionalProperties":false})",
         R"({"ab":1,"b":1})", Err::DoesNotConform},
        {"fraction of a multiple", R"({"multipleOf":2})", "4.5", Err::DoesNotConform},
        {"decimal multiples", R"({"items":{"multipleOf":0.01}})", R"([100,19.99,"0.001"])", Err::Success},
        {"multiples beyond the precision", R"({"items":{"multipleOf":0.01}})",
         "[500000000000,1234567890123.01]", Err::Success},
        {"beyond the precision of doubles", R"({"enum":[9007199254740993]})", "9007199254740992",
         Err::DoesNotConform},
        {"a limit beyond it", R"({"minimum":9007199254740993})", "9007199254740992", Err::DoesNotConform},
        {"an exclusive limit", R"({"maximum":2,"exclusiveMaximum":true})", "2", Err::DoesNotConform},
        {"a flag without its limit", R"({"exclusiveMaximum":true})"},
        {"beyond the signed range", R"({"maximum":10})", "18446744073709551615", Err::DoesNotConform},
        {"many unique items", R"({"uniqueItems":true})", manyNumbers + R"("1",[1],true])", Err::Success},
        {"equal items", R"({"uniqueItems":true})", R"([{"a":1,"b":0},{"b":-0.0,"a":1.0}])",
         Err::DoesNotConform},
        {"line break at the end", R"({"pattern":"^a$"})", R"("a\n")", Err::DoesNotConform},
        {"foreign digit", R"({"pattern":"\\d"})", R"("\u0663")", Err::DoesNotConform},
        {"literal brackets", R"({"pattern":"^{[[\\w-.]{4}}$"})", R"("{[a-.}")", Err::Success},
        {"own id", R"({"id":"http://h/s#","items":{"$ref":"http://h/s#/a"},"a":{"type":"null"}})", "[1]",
         Err::DoesNotConform},
        {"circle by way of ids",
         R"({"id":"http://h","items":{"$ref":"#/a"},"a":{"id":"http://h/a","allOf":[{"$ref":"#"}]}})", "[1]",
         Err::Success},
        {"circle in a later keyword", R"({"contains":{"$ref":"#/contains"}})"},
        {"draft 3", R"({"divisibleBy":2})"},
        {"another document", R"({"$ref":"other.json"})"},
        {"nothing there", R"({"not":{"$ref":"#/missing"}})"},
        {"characters that stand for themselves", R"({"$ref":"#/$defs/a:b","$defs":{"a:b":{"type":"null"}}})",
         "1", Err::DoesNotConform},
        {"two readings of a reference",
         R"({"not":{"$ref":"#/x%7E1"},"x/":{},"x~1":{"allOf":[{"$ref":"#/x%7E1"}]}})"},
        {"refers to itself", R"({"$ref":"#"})"},
        {"circle", R"({"allOf":[{"$ref":"#"}]})"},
        {"zero divisor", R"({"multipleOf":0})"},
        {"bad pattern", R"({"pattern":"["})"},
        {"long string", R"({"pattern":"^(a|b)*$"})", longText, Err::Success},
        {"exponential pattern", R"({"pattern":"^(a+)+b$"})", longText, Err::DoesNotConform},
        {"deep recursion", R"({"items":{"$ref":"#"}})", AString(u'[', 1000) + AString(u']', 1000),
         Err::Success},
        {"long chain", chainedSchema(3000, 1), "1", Err::Success},
        {"many alternatives", schemaWithAlternatives(700), "[700" + repeated + "]", Err::Success},
        {"exponential schema", chainedSchema(60, 2), "1", Err::DoesNotConform},
    };
    for (const auto& each : cases)
        EXPECT_EQ(JSONSchema::validateAgainstSchema(each.json, each.schema), each.expected) << each.name;
}

TEST(JSONSchema, ReportsEveryError) {
    const CommentRecorder journal;
    // 12 is no string and exceeds 3, so one call has two errors, and each gives three lines.
    EXPECT_EQ(JSONSchema::validateAgainstSchema("12", R"({"type":"string","maximum":3})"),
              Err::DoesNotConform);
    std::vector<AString> lines;
    // 11 characters identify a line without fixing the wording after them. `ElementsAre` also
    // checks the order and that there are exactly nine lines.
    for (const AString& line : journal.comments) lines.push_back(line.left(11));
    EXPECT_THAT(lines, testing::ElementsAre(u"valijson sc", u"validateJSO", u"Validation ", u"Error # 1",
                                            u"Context: \"<", u"Description", u"Error # 2", u"Context: \"<",
                                            u"Description"));
}

} // namespace
