// Lets GoogleTest show UTF-16 texts as texts. Every test that compares an `AString` or a `CString` includes
// it and writes EXPECT_EQ(text, u"..."): two bare `const TCHAR*` would compare their addresses.
#pragma once

#include "Platform/Base/Text.h"
#include "Platform/Base/Utf8.h"

#include <gtest/gtest.h>

inline std::string readable(const TCHAR* text) { return testing::PrintToString(platform::utf8(text)); }

template <class Text> requires std::is_class_v<Text> && std::is_convertible_v<const Text&, const TCHAR*>
void PrintTo(const Text& text, std::ostream* out) {
    *out << readable(text);
}

template <class Text> requires std::is_class_v<Text> && std::is_convertible_v<const Text&, const TCHAR*>
class testing::internal::FormatForComparison<const TCHAR*, Text> {
public:
    static std::string Format(const TCHAR* text) { return readable(text); }
};
