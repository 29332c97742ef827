// What is process-wide in the wavelet kit, which decodes for the JPEG 2000, ECW and NITF codecs and
// compresses JPEG 2000. CNCSFile.h reads, CNCSJP2FileView.h writes. Everything here is thread-safe.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace Pictor {

class WaveletView;

// The result of a call into the kit.
// clang-format off
enum class [[nodiscard]] CNCSError : int {
    Success = 0,
    OpenFailed = 1,      // no such file, or none that the kit decodes
    InvalidArgument = 2, // also a call out of turn
    DecodingFailed = 3,  // the data is damaged or cut off
    EncodingFailed = 4,
    WriteFailed = 5,
    Cancelled = 6,
    SeekFailed = 48,
};
// clang-format on

// Opens the ECW file at a native path; returns null when it is none.
using EcwDecoder = std::unique_ptr<WaveletView>(const std::string& path);

// The kit is initialised while at least one of these lives; each codec that uses the kit holds one. When the
// last one goes, the open setting is forgotten.
class WaveletKit {
public:
    WaveletKit();
    WaveletKit(const WaveletKit&) = delete;
    WaveletKit& operator=(const WaveletKit&) = delete;
    ~WaveletKit();

    // Bytes that a stream reads ahead. Few, so that skipping a tile reads next to nothing of it.
    static constexpr std::uint32_t streamBufferBytes = 1024;

    // A set of bits for a decoder to consult when it opens a JPEG 2000 file. OpenJPEG has no use for it.
    static void setJpeg2000OpenSetting(std::uint32_t bits);
    static std::uint32_t jpeg2000OpenSetting();

    // There is no free decoder for ECW, so no view opens until an application that has one installs it here.
    // Returns the previous decoder.
    static EcwDecoder* setEcwDecoder(EcwDecoder* decoder);
    static std::unique_ptr<WaveletView> openEcwView(const std::string& path);
};

} // namespace Pictor
