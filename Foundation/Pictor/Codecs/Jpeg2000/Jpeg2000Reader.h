// A JPEG 2000 file has one frame: gray of 8 bits, or RGB without the fourth band.
#pragma once

#include "Pictor/Codecs/Wavelet/CNCSFile.h"
#include "Pictor/Codecs/Wavelet/WaveletFrame.h"

namespace Pictor {

class Jpeg2000ReadFile : public ReadFileBase {
public:
    using ReadFileBase::ReadFileBase;

    // Returns null for any index but 0, and when the file does not open.
    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override;
};

class Jpeg2000ReadFileFrame : public WaveletFrame {
public:
    Jpeg2000ReadFileFrame(const ReadSource& source, const CNCSFile& file)
        : WaveletFrame(source, &file, FourthBand::Ignored), m_file(file) {}

    bool supportsAccess(FrameAccess access) const override {
        return access == FrameAccess::Rows ||
               (m_file.hasCheapWindows() && WaveletFrame::supportsAccess(access));
    }
    using WaveletFrame::property;
    // Looks among the side-cars only.
    std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const override;

private:
    std::unique_ptr<WaveletView> openView() const override { return std::make_unique<CNCSFile>(m_file); }
    void addProperties(FormatCodecPropertySetIterator& list) const override;

    const CNCSFile m_file;
};

} // namespace Pictor
