// A regular expression that is safe on outside input: matching keeps its state on the heap, and gives up
// after a bounded number of steps. The standard library's recurses once for each character.
#pragma once

#include <chrono>
#include <memory>
#include <string>
#include <vector>

class BoundedRegex {
public:
    // Limits the processor time of all matches on this thread together, until it is destroyed.
    class TimeLimit {
    public:
        explicit TimeLimit(std::chrono::nanoseconds limit);
        TimeLimit(const TimeLimit&) = delete;
        TimeLimit& operator=(const TimeLimit&) = delete;
        ~TimeLimit();
    };

    // Texts are UTF-8, and the pattern is ECMAScript. Throws std::runtime_error if the pattern is invalid.
    explicit BoundedRegex(const std::string& pattern);

    // Both throw std::runtime_error when they give up.
    bool occursIn(const std::string& text) const;
    // `groups`, if given, receives the whole match and the captured groups.
    bool matches(const std::string& text, std::vector<std::string>* groups = nullptr) const;

private:
    struct Pattern;
    std::shared_ptr<const Pattern> m_pattern;
};
