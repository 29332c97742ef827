/*
 * Builds an lcms2 transform from an embedded profile to sRGB, or to gray with the same tone curve,
 * and applies it to 8-bit samples. The constructor chooses one or three bands by the profile's
 * color space and leaves the transform null on failure. The factory then runs a set of test colors
 * through it and drops an object that would change nothing, so a caller who gets one has a working
 * transform for its lifetime.
 */
#include "Pictor/Codecs/Wavelet/ColorProfile.h"

#include "Pictor/Codecs/Streams/ByteOrder.h"

#include <algorithm>
#include <cstdlib>
#include <lcms2.h>
#include <vector>

namespace Pictor {

namespace {

constexpr std::size_t spaceOffset = 16, signatureOffset = 36, headerBytes = 128; // big-endian, 4 bytes each

struct ProfileDeleter {
    void operator()(void* profile) const { cmsCloseProfile(profile); }
};
using Profile = std::unique_ptr<void, ProfileDeleter>;

// Gray with the tone curve of sRGB.
Profile makeScreenGray() {
    // In the order g, a, b, c, d: (a * x + b) ^ g from d on, and c * x below it. Both pieces give
    // about 0.0031 at 0.04045.
    constexpr cmsFloat64Number curve[] = {2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045};
    constexpr int linearStart = 4; // a power behind a line
    cmsToneCurve* const tones = cmsBuildParametricToneCurve(nullptr, linearStart, curve);
    Profile profile(cmsCreateGrayProfile(cmsD50_xyY(), tones));
    cmsFreeToneCurve(tones);
    return profile;
}

} // namespace

ColorProfile::Space ColorProfile::spaceOf(std::span<const std::uint8_t> profile) {
    // The size comes first, since the signature is read at bytes 36 to 39.
    if (profile.size() < headerBytes || bigEndian<std::uint32_t>(&profile[signatureOffset]) != cmsMagicNumber)
        return Space::Unknown;
    switch (bigEndian<std::uint32_t>(&profile[spaceOffset])) {
    case cmsSigGrayData:
        return Space::Gray;
    case cmsSigRgbData:
        return Space::Rgb;
    default:
        return Space::Other;
    }
}

std::unique_ptr<const ColorProfile> ColorProfile::open(std::span<const std::uint8_t> profile) {
    std::unique_ptr<const ColorProfile> opened(new ColorProfile(profile));
    if (!opened->m_transform || !opened->changesColors()) return nullptr;
    return opened;
}

ColorProfile::ColorProfile(std::span<const std::uint8_t> profile)
    : m_bandCount(spaceOf(profile) == Space::Gray ? 1 : 3) {
    const Profile source(cmsOpenProfileFromMem(profile.data(), cmsUInt32Number(profile.size())));
    const Profile screen = m_bandCount == 1 ? makeScreenGray() : Profile(cmsCreate_sRGBProfile());
    if (!source || !screen) return;
    // One layout serves source and target, which lets the conversion write over its input. It also
    // makes lcms2 refuse a profile of another color space, such as CMYK.
    const cmsUInt32Number layout = m_bandCount == 1 ? TYPE_GRAY_8 : TYPE_RGB_8_PLANAR;
    m_transform = cmsCreateTransform(source.get(), layout, screen.get(), layout,
                                     cmsGetHeaderRenderingIntent(source.get()), /*dwFlags=*/0);
}

ColorProfile::~ColorProfile() {
    if (m_transform) cmsDeleteTransform(m_transform);
}

// With planar samples lcms2 takes the pixel count as the distance between bands too, so an image
// cannot be converted in pieces by passing a smaller count.
void ColorProfile::convert(std::uint8_t* bands, std::size_t pixelCount) const {
    cmsDoTransform(m_transform, bands, bands, cmsUInt32Number(pixelCount));
}

// Rounding alone is no change: many files have a profile that says sRGB.
bool ColorProfile::changesColors() const {
    // Six levels from 0 to 255 for each band give 216 colors, stored band after band. Color 100
    // has the levels 4, 4 and 2, thus 204, 204 and 102.
    constexpr int step = 51, levels = 6;
    std::vector<std::uint8_t> colors;
    for (const int divisor : {1, levels, levels * levels})
        for (int color = 0; color < levels * levels * levels; ++color)
            colors.push_back(std::uint8_t(color / divisor % levels * step));
    // For gray only the first band stays.
    colors.resize(std::size_t(m_bandCount * levels * levels * levels));
    std::vector<std::uint8_t> converted = colors;
    convert(converted.data(), colors.size() / std::size_t(m_bandCount));
    return !std::ranges::equal(colors, converted,
                               [](int before, int after) { return std::abs(before - after) <= 1; });
}

} // namespace Pictor
