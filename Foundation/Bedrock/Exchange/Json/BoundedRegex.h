// A regular expression that is safe on outside input: matching keeps its state on the heap, and gives up
// after a bounded number of steps. The standard library's recurses once for each character.
#pragma once

#include "Platform/Base/Types.h"

#include <memory>
#include <string>
#include <vector>

class BoundedRegex {
public:
    // Charges the steps of all matches on this thread to `stepsLeft`, until it is destroyed. They give up
    // once that is below 0.
    class Budget {
    public:
        explicit Budget(Int64& stepsLeft);
        Budget(const Budget&) = delete;
        Budget& operator=(const Budget&) = delete;
        ~Budget();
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
