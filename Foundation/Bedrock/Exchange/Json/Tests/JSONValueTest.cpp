/*
 * Checks that `JSON::Value` can act as a reference into a tree, and what that means for moving,
 * copying, lifetime, threads and memory. Assigning from an element moves its content and leaves
 * null behind, while copying a named value makes a tree of its own. The document tests add the
 * forms of numbers, the round trip of doubles and failed parses.
 */
#include "Bedrock/Exchange/Json/JSONUtil.h"

#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Testing/PeakMemory.h"
#include "Testing/PrintText.h"
#include "Testing/ScarceMemory.h"

#include <bit>
#include <gtest/gtest.h>
#include <random>
#include <thread>

namespace {

JSON::Document parsed(const AString& text) {
    JSON::Document document;
    EXPECT_EQ(document.parse(text), Err::Success);
    return document;
}

// Also removes blanks inside strings, so it suits only values whose strings have none.
AString compact(const JSON::Value& value) {
    AString text = JSON::stringify(value);
    text.replace("\n", "");
    text.replace(" ", "");
    return text;
}

TEST(JSONValue, WritesMovesAndCopiesThroughReferences) {
    JSON::Value root;
    root["a"]["b"] = 1;
    root["a"]["c"] = u"é";
    root["list"].SetArray().PushBack(JSON::Value(2.5));
    // This read creates the missing member as an empty string, which is why "read" appears in the
    // text below.
    EXPECT_TRUE(root["read"].IsString());

    JSON::Value member = root["a"];
    member["b"] = true;
    const JSON::Value other(7.0);
    member = other; // detaches
    EXPECT_EQ(compact(root), uR"({"a":{"b":true,"c":"é"},"list":[2.5],"read":""})");

    const LONG copies = accessDeepCopyOps().getCount();
    JSON::Value copy = root;
    EXPECT_EQ(accessDeepCopyOps().getCount(), copies + 1);
    // Leaves null at "c", and `root` then becomes its own former member. `copy` was made before
    // and keeps "é".
    member = root["a"]["c"]; // moves
    root = root["a"];
    EXPECT_EQ(compact(member) + compact(root), uR"("é"{"b":true,"c":null})");
    EXPECT_STREQ(copy["a"]["c"].GetString(), "é");
}

TEST(JSONValue, AReferenceKeepsItsTreeAliveAndAnElementCanBeAppendedToItsOwnArray) {
    // The temporary that `SetInt` works on is gone after this line, so `number` has to keep the
    // tree alive.
    const JSON::Value number = JSON::Value().SetInt(3);
    EXPECT_EQ(number.GetInt(), 3);

    JSON::Document array = parsed("[[1]]");
    // The element is moved out, which leaves null, while the array it lies in may have to grow.
    array.PushBack(array[0]);
    EXPECT_EQ(compact(array), u"[null,[1]]");
}

TEST(JSONValue, ATreeKeepsWhatIsMovedIntoIt) {
    JSON::Value root;
    AString expected;
    for (const char* name : {"a", "b", "c"}) {
        JSON::Value part;
        part.SetArray();
        for (int i = 0; i < 1000; ++i) part.PushBack(JSON::Value(name));
        expected += (expected.isEmpty() ? "{\"" : ",\"") + AString(name) + "\":" + compact(part);
        // `part` is destroyed at the end of each round, so `root` must hold its memory until the
        // comparison.
        root[name] = std::move(part);
        EXPECT_TRUE(part.IsNull());
    }
    EXPECT_EQ(compact(root), expected + "}");
}

TEST(JSONValue, EachThreadBuildsItsOwnTree) {
    const auto build = [] {
        for (int i = 0; i < 20'000; ++i) {
            JSON::Value own;
            own["height"] = i;
            EXPECT_EQ(own["height"].GetInt(), i);
        }
    };
    const std::jthread threads[] = {std::jthread(build), std::jthread(build)};
}

TEST(JSONValue, TheWrongKindGivesNothing) {
    // 3.0 is a double and no integer, so `GetInt` gives 0 and not 3.
    JSON::Document value = parsed("3.0");
    EXPECT_EQ(value.GetInt(), 0);
    EXPECT_STREQ(value.GetString(), "");
    EXPECT_EQ(value.Size(), 0u);
    EXPECT_FALSE(value.HasMember("a"));
    EXPECT_TRUE(value[0].IsNull());
    EXPECT_EQ(compact(value.PushBack(JSON::Value())), u"3.0");
    EXPECT_TRUE(parsed("[1]")[1].IsNull());
}

TEST(JSONDocument, GivesItsMemoryBackWhileOtherValuesLive) {
    AString text = "[0";
    for (int i = 1; i < 250'000; ++i) text += ",123";
    text += "]";
    JSON::Value kept;
    // The peak never falls, so the difference shows how far memory use rose above it. 150
    // documents of 250,000 values at 16 bytes make the 600 MB, and the one element in `kept` must
    // not hold them all.
    const std::int64_t before = peakMemoryKB();
    for (int i = 0; i < 150; ++i) {
        JSON::Document document;
        ASSERT_EQ(document.parse(text), Err::Success);
        kept["last"] = document[unsigned(i)];
    }
    EXPECT_EQ(kept["last"].GetInt(), 123);
    EXPECT_LT(peakMemoryKB() - before, 400'000) << "600 MB were parsed";
}

TEST(JSONValue, ASmallTextDoesNotKeepTheLargeArrayMadeAfterIt) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "the sanitizer keeps freed memory";
#endif
    const std::int64_t before = peakMemoryKB();
    std::vector<JSON::Value> kept;
    for (int i = 0; i < 160; ++i) {
        // Too long to be stored in place, so this value needs a pool that `kept` holds. If `large`
        // drew from the same pool, its memory would stay as well.
        kept.push_back(JSON::Value("a text that is too long to be stored in place"));
        JSON::Value large;
        large.SetArray();
        for (int element = 0; element < 100'000; ++element) large.PushBack(JSON::Value(element));
    }
    EXPECT_LT(peakMemoryKB() - before, 400'000) << "600 MB were allocated";
}

TEST(JSONValue, ThrowsWithoutMemoryAndTakesMembersAgainLater) {
#if defined __SANITIZE_ADDRESS__ || defined __SANITIZE_THREAD__
    GTEST_SKIP() << "the sanitizer needs the whole address space";
#endif
    JSON::Value object;
    object.SetObject();
    unsigned count = 0;
    const auto add = [&] {
        JSON::Value name("name"), value(1.5);
        object.AddMember(name, value);
        // Reached only if `AddMember` did not throw, so `count` stays at the members that are
        // really there.
        ++count;
    };
    {
        const ScarceMemory scarce(64 << 20);
        EXPECT_THROW(while (true) add(), std::bad_alloc);
        EXPECT_THROW(JSON::stringify(object), std::bad_alloc);
    }
    // These come after a failed growth, when a wrong capacity would let them be written beyond the
    // end. All members have the same name and still count one by one.
    for (int i = 0; i < 1000; ++i) add();
    EXPECT_EQ(object.Size(), count);
}

TEST(JSONDocument, ANumberHasEveryIntegerFormThatItFits) {
    // The letters stand for Int, Uint, Int64, Uint64 and Double. 2147483647 is 2^31 - 1 and has
    // all four integer forms; one more is no Int. 1e2 is a double though it is whole, and 1e-99999
    // is parsed though it is too small for one.
    const std::pair<const char*, const char*> cases[] = {{"2147483647", "iuIU"},
                                                         {"2147483648", "uIU"},
                                                         {"4294967296", "IU"},
                                                         {"9223372036854775808", "U"},
                                                         {"18446744073709551616", "d"},
                                                         {"-2147483648", "iI"},
                                                         {"-2147483649", "I"},
                                                         {"-9223372036854775809", "d"},
                                                         {"1e2", "d"},
                                                         {"1e-99999", "d"}};
    for (const auto& [text, expected] : cases) {
        const JSON::Document number = parsed(text);
        const std::string forms = std::string(number.IsInt() ? "i" : "") + (number.IsUint() ? "u" : "") +
                                  (number.IsInt64() ? "I" : "") + (number.IsUint64() ? "U" : "") +
                                  (number.IsDouble() ? "d" : "");
        EXPECT_EQ(forms, expected) << text;
    }
}

TEST(JSONDocument, DoublesComeBackBitForBit) {
    std::mt19937_64 random(1);
    for (int i = 0; i < 20000; ++i) {
        // A shift by 12 clears the sign and the 11 bits of the exponent.
        const UInt64 bits = random() >> (i % 2 ? 0 : 12); // every other one is subnormal
        if (!std::isfinite(std::bit_cast<double>(bits))) continue;
        const AString text = JSON::stringify(JSON::Value(std::bit_cast<double>(bits)));
        // Compares the bits, because == takes -0.0 and 0.0 for equal.
        ASSERT_EQ(std::bit_cast<UInt64>(parsed(text).GetDouble()), bits) << testing::PrintToString(text);
    }
}

TEST(JSONDocument, AFailedParseKeepsTheContent) {
    const auto nested = [](int depth) { return AString(u'[', depth) + AString(u']', depth); };
    JSON::Document document = parsed("[1]");
    for (const AString& text :
         {AString(), AString(" "), AString("{} x"), AString("[1,]"), AString("1.8e308"),
          AString("1") + AString(u'\0', 1), AString("[\"\\uDFAA\"]"), nested(1001), AString(u'[', 200000)})
        EXPECT_EQ(document.parse(text), Err::Failure);
    EXPECT_EQ(compact(document), u"[1]");
    EXPECT_EQ(document.parse(nested(1000)), Err::Success);
}

} // namespace
