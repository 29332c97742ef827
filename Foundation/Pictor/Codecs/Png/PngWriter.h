/*
 * Declares the writing half of a PNG codec. The file class makes frames of its own type through
 * makeFrame and, as a friend of that type, can use its private helpers when writeFrame runs.
 * libpng's two structs are only forward declared, so including this header does not pull in png.h.
 */
#pragma once

#include "Pictor/Codecs/Framework/WriteFileBase.h"

#include <cstdint>

struct png_info_def;
struct png_struct_def;

namespace Pictor {

class PngWriteFile : public WriteFileBase {
public:
    using WriteFileBase::WriteFileBase;
    int writeFrame(WriteImageFileFrameInterface* frame, RowIteratorInterface* rows) override;

private:
    std::unique_ptr<WriteFrameBase> makeFrame() override;
};

// An image with alpha keeps it only when it is given a transparency of kind AlphaChannel.
class PngWriteFileFrame : public WriteFrameBase {
public:
    PngWriteFileFrame() { m_bitsPerPixel = 32; }

    // Drops all properties.
    void setModelKind(ModelKind kind) override;
    void setBitsPerPixel(int bits) override;
    void setPalette(const unsigned char* colors) override;
    bool isComplete() const override;

private:
    friend class PngWriteFile;

    void addProperties(FormatCodecPropertySetIterator& list) const override;
    bool accepts(const FormatCodecPropertyInterface& property) const override;
    bool keepsAlpha() const;
    int compressionLevel() const;
    int rowBytes() const;
    void writeHeader(png_struct_def* png, png_info_def* info) const;

    // -1 is no PNG colour type; the valid ones start at 0.
    int m_colorType = -1;
};

} // namespace Pictor
