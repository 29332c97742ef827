/*
 * Holds the process-wide state in atomics: the number of living kit objects, the open setting and
 * the ECW decoder. The end of the last object clears the setting but leaves the decoder installed.
 */
#include "Pictor/Codecs/Wavelet/WaveletKit.h"

#include "Pictor/Codecs/Wavelet/WaveletView.h"

#include <atomic>

namespace Pictor {

namespace {

constinit std::atomic<int> g_users = 0;
constinit std::atomic<std::uint32_t> g_openSetting = 0;
constinit std::atomic<EcwDecoder*> g_ecwDecoder = nullptr;

} // namespace

WaveletKit::WaveletKit() { ++g_users; }

WaveletKit::~WaveletKit() {
    if (--g_users == 0) g_openSetting = 0;
}

void WaveletKit::setJpeg2000OpenSetting(std::uint32_t bits) { g_openSetting = bits; }

std::uint32_t WaveletKit::jpeg2000OpenSetting() { return g_openSetting; }

EcwDecoder* WaveletKit::setEcwDecoder(EcwDecoder* decoder) { return g_ecwDecoder.exchange(decoder); }

std::unique_ptr<WaveletView> WaveletKit::openEcwView(const std::string& path) {
    // Loaded once, so that the test and the call use the same pointer even if another thread
    // exchanges it in between.
    EcwDecoder* const decoder = g_ecwDecoder;
    return decoder ? decoder(path) : nullptr;
}

} // namespace Pictor
