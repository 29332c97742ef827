// The numbers in the name of a numbered file: name.0003.ext, or name.0012.0003.ext with a first number.
#pragma once

struct FileVersionNumbers {
    static constexpr int None = -1;

    constexpr FileVersionNumbers() = default;
    explicit constexpr FileVersionNumbers(int number) : second(number) {}
    constexpr FileVersionNumbers(int first, int second) : first(first), second(second) {}

    friend bool operator==(const FileVersionNumbers&, const FileVersionNumbers&) = default;

    int first = None;
    int second = None;
};
