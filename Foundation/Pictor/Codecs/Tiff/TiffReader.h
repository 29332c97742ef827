#pragma once

#include "Pictor/Codecs/Tiff/TiffFrameBase.h"

namespace Pictor {

enum class LzwSupport : int { None, Reading, ReadingAndWriting };

// Whether the directory holds bands that only the QB TIFF codec can tell apart. The whole file is then left
// to that codec.
bool isBandListMismatch(const TiffDirectory& directory);
// The frames that the handle's directory gives: one for each band of a gray image, else one, or none when its
// pixels cannot be delivered.
int countDirectoryFrames(TIFF* tiff, LzwSupport lzw);

class TiffReadFile : public TiffReadFileBase {
public:
    // The source's codec must be a TiffFormatCodec.
    explicit TiffReadFile(const ReadSource& source);

private:
    std::unique_ptr<ReadImageFileFrameInterface> makeFrame(std::shared_ptr<TiffHandle> handle,
                                                           const TiffFramePlace& place) const override;
};

class TiffReadFileFrame : public TiffFrameBase, public DirectTileReadInterface {
public:
    TiffReadFileFrame(const ReadSource& source, std::shared_ptr<TiffHandle> handle,
                      const TiffFramePlace& place);

    // False for a color space that libtiff cannot convert in this layout.
    bool isReadable() const;

    std::unique_ptr<RowIteratorInterface> createRowIterator() override;
    bool supportsAccess(FrameAccess access) const override;
    bool isTiled(int, const int*) const override { return m_directory.isTiled(); }
    int tileSize() const override;
    bool readTile(int tileRow, int tileColumn, unsigned char* buffer) override;

private:
    void addProperties(FormatCodecPropertySetIterator& list) const override;
    void chooseBandModel();
    void choosePaletteModel();
    void chooseColorModel();
    void decideOnAlpha();
    bool isMultipliedByAlpha() const;
    void chooseFillValue();
    bool offersTiles() const;
    bool offersRegions() const;

    bool m_mayBeMultiplied = false; // by alpha; found out before the first pixels are delivered
};

} // namespace Pictor
