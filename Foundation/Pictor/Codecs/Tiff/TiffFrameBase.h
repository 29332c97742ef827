// What the read files and frames of the TIFF and QB TIFF codecs do alike.
#pragma once

#include "Pictor/Codecs/Framework/ReadFileBase.h"
#include "Pictor/Codecs/Tiff/TiffDialect.h"
#include "Pictor/Codecs/Tiff/TiffRows.h"

namespace Pictor {

// Where a frame lies in its file.
struct TiffFramePlace {
    int frame = 0;
    int directory = 0;
    int band = 0;
};

// A directory gives one frame, one for each of its bands, or none. The file is open only while they are
// counted; each frame opens it again.
class TiffReadFileBase : public ReadFileBase {
public:
    int frameCount() const override { return m_frameCount; }
    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override;

protected:
    // `countFrames` is given a handle that stands on the directory, and returns 0 unless that has readable
    // blocks (TiffPlanes.h). It is kept.
    TiffReadFileBase(const ReadSource& source, std::function<int(TIFF*)> countFrames);

    // The handle stands on a directory for which `countFrames` gives more than the band. May return null.
    virtual std::unique_ptr<ReadImageFileFrameInterface> makeFrame(std::shared_ptr<TiffHandle> handle,
                                                                   const TiffFramePlace& place) const = 0;

private:
    struct AcceptedDirectory {
        int firstFrame;
        int index;
        std::uint64_t offset;
    };

    const std::function<int(TIFF*)> m_countFrames;
    std::vector<AcceptedDirectory> m_directories;
    int m_frameCount = 0;
};

// A format's constructor sets the model of the description, and the pixel source.
class TiffFrameBase : public ReadFrameBase {
public:
    std::unique_ptr<RowIteratorInterface> createRowIterator() override;
    // Also finds a private tag by its name (see TiffPrivateTag), always in the first directory of the file. A
    // frame of a stream has no private tags.
    std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const override;
    // Id 0 gives the first of the codec's own properties.
    std::unique_ptr<FormatCodecPropertyInterface> property(int id) const override;

protected:
    TiffFrameBase(const ReadSource& source, std::shared_ptr<TiffHandle> handle, TiffDialect dialect);

    TIFF* tiff() const { return m_handle->get(); }
    // Appends the byte order, and the GeoTIFF placement if there is one.
    void addByteOrderAndPlacement(FormatCodecPropertySetIterator& list) const;

    const std::shared_ptr<TiffHandle> m_handle; // never leaves its directory
    const TiffDirectory m_directory;
    const TiffDialect m_dialect;
    TiffPixelSource m_pixelSource;
};

} // namespace Pictor
