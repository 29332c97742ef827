// The numbers in the name of a numbered file: name.0003.ext, or name.0012.0003.ext with a first number.
#pragma once

#include <compare>

struct FileVersionNumbers {
    static constexpr int None = -1;

    constexpr FileVersionNumbers() = default;
    explicit constexpr FileVersionNumbers(int number) : second(number) {}
    constexpr FileVersionNumbers(int first, int second) : first(first), second(second) {}

    friend auto operator<=>(const FileVersionNumbers&, const FileVersionNumbers&) = default;

    int first = None;
    int second = None;
};
