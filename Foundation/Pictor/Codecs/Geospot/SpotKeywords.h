// The keyword text of a band-interleaved raster's header, rotation file or projection file: lines of a
// keyword in any letter case, one character of any kind, and a value. The first line that begins with the
// keyword counts. A last line without a line feed may have it anywhere, but only in the letter case given.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace Pictor {

class SpotKeywords {
public:
    explicit SpotKeywords(std::string text);

    // Each returns nothing, or an empty word, when the keyword is absent or its value is of another kind.
    std::optional<std::int64_t> findIntKey(std::string_view keyword) const;
    std::optional<double> findDoubleKey(std::string_view keyword) const;
    std::string_view findStringKey(std::string_view keyword) const;

private:
    std::string_view textAfter(std::string_view keyword) const;

    std::string m_text;
};

} // namespace Pictor
