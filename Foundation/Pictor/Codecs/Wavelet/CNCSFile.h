// Reads JPEG 2000: a JP2 file or a bare codestream, which may lie inside another file.
//
//     CNCSFile image;
//     if (image.open(file.slice(offset, length)) != CNCSError::Success) return false;
//     if (image.setView({.bands = {0, 1, 2}, .window = {100, 50, 199, 59}, .outputSize = {100, 10}}) !=
//         CNCSError::Success) return false;
//     return image.readLineRgba(pixels) == CNCSError::Success; // the first of ten lines
//
// Samples of any depth and sign are scaled to 0..255. The palette, channel order, sYCC and color profile of a
// JP2 file are applied, unless `Jp2Content` says otherwise; the components of a bare codestream are delivered
// as they are.
#pragma once

#include "Pictor/Codecs/Wavelet/Jp2File.h"
#include "Pictor/Codecs/Wavelet/WaveletView.h"

namespace Pictor {

class WindowDecoder;

enum class WaveletFileKind { None = 0, Ecw = 1, Jpeg2000 = 2 };

class CNCSFile : public WaveletView {
public:
    CNCSFile();
    // Another view of the same open file, without a window yet; this is cheap. The two do not disturb each
    // other, but only one thread may use them at a time.
    CNCSFile(const CNCSFile& other);
    ~CNCSFile() override;

    // Reads only the headers. Refuses an image that claims far more memory than its bytes can account for.
    CNCSError open(const BoundedReader& file, const Jp2Content& content = {});
    CNCSError open(const FileSpecifier& file) { return open(BoundedReader(file)); }
    void close();

    // Whether a small window takes little time. If not, read the lines of the whole image one after the
    // other.
    bool hasCheapWindows() const { return m_file && m_file->codestream.hasCheapWindows(); }
    WaveletFileKind kind() const { return m_file ? WaveletFileKind::Jpeg2000 : WaveletFileKind::None; }
    Size2i size() const override;
    int bandCount() const override;
    WaveletPlacement placement() const override;

private:
    CNCSError startView(const WaveletRequest& request) override;
    CNCSError decodeLine(int y, std::span<const std::uint8_t*> bands) override;

    std::shared_ptr<Jp2File> m_file;
    std::unique_ptr<WindowDecoder> m_decoder;
};

} // namespace Pictor
