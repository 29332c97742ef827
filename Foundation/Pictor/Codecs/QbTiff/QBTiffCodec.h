// Satellite scenes in TIFF files of one shape: uncompressed strips marked as RGB, three or more bands of 8 or
// 16 bits in planes of their own, and an image description that begins with a band list. Each band is a gray
// frame.
//
// No extension leads here: the TIFF codec reads three bands of 8 bits as colors, and leaves all other such
// files to this codec.
#pragma once

#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Tiff/TiffFrameBase.h"

namespace Pictor {

class QBTiffReadFile : public TiffReadFileBase {
public:
    explicit QBTiffReadFile(const ReadSource& source);

private:
    std::unique_ptr<ReadImageFileFrameInterface> makeFrame(std::shared_ptr<TiffHandle> handle,
                                                           const TiffFramePlace& place) const override;
};

// Its `frameIndex` is that of its directory.
class QBTiffReadFileFrame : public TiffFrameBase {
public:
    QBTiffReadFileFrame(const ReadSource& source, std::shared_ptr<TiffHandle> handle,
                        const TiffFramePlace& place);
    bool supportsAccess(FrameAccess access) const override;

private:
    void addProperties(FormatCodecPropertySetIterator& list) const override;
};

class QBTiffFormatCodec : public FileCodec<QBTiffReadFile> {
public:
    QBTiffFormatCodec();

    // Takes a TiffPropertyIndex. Returns true for one that has no name too, and leaves the text alone then.
    bool propertyName(unsigned index, StringBuffer& text) const;

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;
};

} // namespace Pictor
