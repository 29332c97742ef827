// The conversion of pixels from the colors of an ICC profile to those that a screen shows, which are sRGB.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

namespace Pictor {

class ColorProfile {
public:
    // What the samples stand for. Unknown: the bytes are no profile.
    enum class Space { Unknown, Gray, Rgb, Other };
    static Space spaceOf(std::span<const std::uint8_t> profile);

    // Takes a profile for gray or RGB. Returns null when it is damaged, or its colors are those of the screen
    // already.
    static std::unique_ptr<const ColorProfile> open(std::span<const std::uint8_t> profile);
    ColorProfile(const ColorProfile&) = delete;
    ColorProfile& operator=(const ColorProfile&) = delete;
    ~ColorProfile();

    int bandCount() const { return m_bandCount; } // 1 for gray
    // In place. The samples of one band follow those of the other.
    void convert(std::uint8_t* bands, std::size_t pixelCount) const;

private:
    explicit ColorProfile(std::span<const std::uint8_t> profile);
    bool changesColors() const;

    int m_bandCount;
    void* m_transform = nullptr; // null when the profile is damaged
};

} // namespace Pictor
