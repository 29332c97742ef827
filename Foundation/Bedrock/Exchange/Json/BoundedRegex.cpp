/*
 * Rewrites an ECMAScript pattern in ICU's syntax, compiles it once, and matches it within limits.
 * Each search builds a matcher of its own, which charges the thread's budget, if there is one,
 * before it starts and again as it runs. ICU reports errors through a status, which is turned into
 * an exception here.
 */
#include "Bedrock/Exchange/Json/BoundedRegex.h"

#include <stdexcept>
#include <string_view>
#include <unicode/regex.h>

// Keeps ICU out of the header. Copies of a BoundedRegex share one compiled pattern.
struct BoundedRegex::Pattern {
    std::unique_ptr<icu::RegexPattern> compiled;
};

namespace {

void check(UErrorCode status, const char* what) {
    if (U_FAILURE(status)) throw std::runtime_error(std::string(what) + ": " + u_errorName(status));
}

// ICU's digits and letters are those of all scripts.
std::string escapeInIcuForm(char escaped) {
    // The replacements also work inside a set, since ICU nests them: "[\d_]" becomes "[[0-9]_]".
    switch (escaped) {
    case 'd':
        return "[0-9]";
    case 'D':
        return "[^0-9]";
    case 'w':
        return "[A-Za-z0-9_]";
    case 'W':
        return "[^A-Za-z0-9_]";
    default:
        return {'\\', escaped};
    }
}

// Unlike ECMAScript, ICU lets "$" match before a final line break, nests and intersects sets, and takes every
// brace for a part of a count.
std::string inIcuForm(std::string_view pattern) {
    std::string result;
    bool inSet = false;
    for (std::size_t i = 0; i < pattern.size(); ++i) {
        const char c = pattern[i];
        const std::string_view rest = pattern.substr(i + 1);
        const std::size_t close = c == '{' ? rest.find('}') : rest.npos;
        // Takes the next character along, so an escaped bracket or dollar never reaches the
        // branches below. A lone backslash at the end is copied for ICU to judge.
        if (c == '\\' && !rest.empty()) {
            result += escapeInIcuForm(pattern[++i]);
        } else if (close != rest.npos &&
                   (result.ends_with("\\p") || result.ends_with("\\P") ||
                    (!inSet && close > 0 && rest.find_first_not_of("0123456789,") == close))) {
            // `close` counts from the character after the brace. In "a{2,3}b", i is 1 and close is
            // 3, so five characters are copied and i moves to 5, the closing brace; the loop then
            // goes on with "b".
            result += pattern.substr(i, close + 2); // a count, or the name of a property
            i += close + 1;
        } else if (c == '{' || c == '}' || (inSet && (c == '[' || c == '&' || c == ':' || c == '$')) ||
                   (inSet && c == '-' && result.ends_with(']') && !result.ends_with("\\]"))) {
            // "{a}" becomes "\{a\}", as it is no count. In "[\d-x]" the hyphen follows an inserted
            // set, where ICU could read it as a difference of sets, so the result is "[[0-9]\-x]".
            result += {'\\', c};
        } else if (c == '$') {
            result += "\\z";
        } else {
            // A flag is enough, without a depth, because an opening bracket within a set was
            // escaped above.
            if (c == '[' || c == ']') inSet = c == '[';
            result += c;
        }
    }
    return result;
}

// Null while no Budget exists on this thread; matches then have only their own limits.
thread_local Int64* t_stepsLeft = nullptr;

// A step takes about as long as one of ICU's.
bool charge(Int64 steps) {
    if (t_stepsLeft) *t_stepsLeft -= steps;
    return !t_stepsLeft || *t_stepsLeft >= 0;
}

// Called after each 10,000 steps of a match.
UBool U_CALLCONV goesOn(const void*, std::int32_t) { return charge(10'000); }

class Match {
public:
    Match(const icu::RegexPattern& pattern, const std::string& text)
        : m_text(icu::UnicodeString::fromUTF8(text)), m_matcher(pattern.matcher(m_text, m_status)) {
        // A start has its price too, so that many short matches also use up the budget: a text of
        // 640 bytes costs 4 + 10 = 14 steps.
        constexpr Int64 stepsToStart = 4, bytesPerStep = 64;
        if (!charge(stepsToStart + std::ssize(text) / bytesPerStep)) m_status = U_REGEX_STOPPED_BY_CALLER;
        checkStatus();
        // ICU's functions do nothing once the status is a failure, so an error in these settings
        // surfaces at the check after the match.
        m_matcher->setMatchCallback(goesOn, /*context=*/nullptr, m_status);
        m_matcher->setTimeLimit(2000, m_status); // in units of 10,000 steps: about half a second
        m_matcher->setStackLimit(64 << 20, m_status);
    }

    bool find() { return checked(m_matcher->find(m_status)); }
    bool matches() { return checked(m_matcher->matches(m_status)); }
    std::vector<std::string> groups() {
        std::vector<std::string> texts(std::size_t(m_matcher->groupCount()) + 1);
        for (std::size_t i = 0; i < texts.size(); ++i)
            m_matcher->group(int(i), m_status).toUTF8String(texts[i]);
        return texts;
    }

private:
    void checkStatus() const { check(m_status, "A pattern could not be matched"); }
    bool checked(bool result) const {
        checkStatus();
        return result;
    }

    // The order of these members matters: making the matcher writes the status, and the matcher
    // refers to the text without copying it.
    UErrorCode m_status = U_ZERO_ERROR;
    const icu::UnicodeString m_text;
    const std::unique_ptr<icu::RegexMatcher> m_matcher;
};

} // namespace

// Only the address is kept, so the counter must outlive the budget. A thread has room for one
// budget at a time, which must end on the thread where it began.
BoundedRegex::Budget::Budget(Int64& stepsLeft) { t_stepsLeft = &stepsLeft; }
BoundedRegex::Budget::~Budget() { t_stepsLeft = nullptr; }

BoundedRegex::BoundedRegex(const std::string& pattern) {
    UErrorCode status = U_ZERO_ERROR;
    std::unique_ptr<icu::RegexPattern> compiled(
        icu::RegexPattern::compile(icu::UnicodeString::fromUTF8(inIcuForm(pattern)), /*flags=*/0, status));
    check(status, "Invalid pattern");
    m_pattern = std::make_shared<Pattern>(std::move(compiled));
}

bool BoundedRegex::occursIn(const std::string& text) const {
    return Match(*m_pattern->compiled, text).find();
}

bool BoundedRegex::matches(const std::string& text, std::vector<std::string>* groups) const {
    Match match(*m_pattern->compiled, text);
    // Without a match, `groups` keeps what it held.
    if (!match.matches()) return false;
    if (groups) *groups = match.groups();
    return true;
}
