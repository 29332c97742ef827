#pragma once

#include "Pictor/Codecs/CodecBase.h"
#include "Pictor/Codecs/CodecProperties.h"

#include <cstdint>

struct png_info_def;
struct png_struct_def;

namespace Pictor {

class PngWriteFile : public WriteFileBase {
public:
    using WriteFileBase::WriteFileBase;
    std::unique_ptr<WriteImageFileFrameInterface> createFrame() override;
    int writeFrame(WriteImageFileFrameInterface* frame, RowIteratorInterface* rows) override;
};

// An image with alpha keeps it only when it is given a transparency of kind AlphaChannel.
class PngWriteFileFrame : public WriteFrameBase {
public:
    // Drops all properties.
    void setModelKind(ModelKind kind) override;
    void setBitsPerPixel(int bits) override;
    void setPalette(const unsigned char* colors) override;
    std::unique_ptr<FormatCodecPropertySetIterator> properties() const override;
    bool setProperty(const FormatCodecPropertyInterface& property) override;
    void resetProperties() override { m_properties = {}; }
    bool isComplete() const override;

private:
    friend class PngWriteFile;

    bool keepsAlpha() const;
    int rowBytes() const;
    void writeHeader(png_struct_def* png, png_info_def* info) const;

    int m_bitsPerPixel = 32;
    int m_colorType = -1;
    PropertyArray m_properties;
};

} // namespace Pictor
