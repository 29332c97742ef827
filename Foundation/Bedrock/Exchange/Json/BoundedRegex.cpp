#include "Bedrock/Exchange/Json/BoundedRegex.h"

#include <stdexcept>
#include <string_view>
#include <time.h>
#include <unicode/regex.h>

struct BoundedRegex::Pattern {
    std::unique_ptr<icu::RegexPattern> compiled;
};

namespace {

void check(UErrorCode status, const char* what) {
    if (U_FAILURE(status)) throw std::runtime_error(std::string(what) + ": " + u_errorName(status));
}

// ICU's digits and letters are those of all scripts.
std::string escapeInIcuForm(char escaped) {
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
        if (c == '\\' && !rest.empty()) {
            result += escapeInIcuForm(pattern[++i]);
        } else if (close != rest.npos &&
                   (result.ends_with("\\p") || result.ends_with("\\P") ||
                    (!inSet && close > 0 && rest.find_first_not_of("0123456789,") == close))) {
            result += pattern.substr(i, close + 2); // a count, or the name of a property
            i += close + 1;
        } else if (c == '{' || c == '}' || (inSet && (c == '[' || c == '&' || c == ':' || c == '$')) ||
                   (inSet && c == '-' && result.ends_with(']') && !result.ends_with("\\]"))) {
            result += {'\\', c};
        } else if (c == '$') {
            result += "\\z";
        } else {
            if (c == '[' || c == ']') inSet = c == '[';
            result += c;
        }
    }
    return result;
}

constexpr auto noLimit = std::chrono::nanoseconds::max();
thread_local std::chrono::nanoseconds t_timeLeft = noLimit;

// Charges the time until it is destroyed.
class TimedStep {
public:
    TimedStep() {
        if (t_timeLeft == noLimit) return;
        if (t_timeLeft < std::chrono::nanoseconds::zero())
            throw std::runtime_error("Matching the patterns takes too long.");
        m_start = now();
    }
    TimedStep(const TimedStep&) = delete;
    ~TimedStep() {
        if (t_timeLeft != noLimit) t_timeLeft -= now() - m_start;
    }

private:
    static std::chrono::nanoseconds now() {
        timespec time;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
    }

    std::chrono::nanoseconds m_start{};
};

class Match {
public:
    Match(const icu::RegexPattern& pattern, const std::string& text)
        : m_text(icu::UnicodeString::fromUTF8(text)), m_matcher(pattern.matcher(m_text, m_status)) {
        checkStatus();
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

    const TimedStep m_timed;
    UErrorCode m_status = U_ZERO_ERROR;
    const icu::UnicodeString m_text;
    const std::unique_ptr<icu::RegexMatcher> m_matcher;
};

} // namespace

BoundedRegex::TimeLimit::TimeLimit(std::chrono::nanoseconds limit) { t_timeLeft = limit; }
BoundedRegex::TimeLimit::~TimeLimit() { t_timeLeft = noLimit; }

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
    if (!match.matches()) return false;
    if (groups) *groups = match.groups();
    return true;
}
