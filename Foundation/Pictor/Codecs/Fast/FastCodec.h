// Landsat 7 scenes in the FAST-L7A format (FastDataSet.h), which are only read. Any file of the set opens it;
// each band is a gray frame.
#pragma once

#include "Pictor/Codecs/Fast/FastDataSet.h"
#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Framework/RawRowIterator.h"
#include "Pictor/Codecs/Framework/ReadFileBase.h"

namespace Pictor {

using FASTRowIterator_8_8 = RawRowIterator;

class FASTReadFileFrame : public SearchingAllProperties<ReadFrameBase> {
public:
    // The data set must outlive the frame. `index` is that of a located band.
    FASTReadFileFrame(const ReadSource& source, const FASTDataSet& dataSet, int index);

    // Whether the band file is still there, and can stand for an image of the frame's size.
    bool hasData() const {
        return m_file.isOpen() && m_description.isPlausibleFor(m_file.size(), /*pixelsPerByte=*/1);
    }

    bool supportsAccess(FrameAccess access) const override {
        return access == FrameAccess::Rows || access == FrameAccess::Regions;
    }
    std::unique_ptr<RowIteratorInterface> createRowIterator() override {
        return std::make_unique<FASTRowIterator_8_8>(m_description, m_file);
    }

private:
    void addProperties(FormatCodecPropertySetIterator& list) const override;

    const FASTDataSet& m_dataSet;
    const FASTDataSet::LocatedBand& m_band;
    const BoundedReader m_file;
};

// Its files are the header, then those of the frames.
class FASTReadFile : public ReadFileBase {
public:
    // Throws PICTORException* unless the data set is readable.
    explicit FASTReadFile(const ReadSource& source);

    using ReadFileBase::fileSpecifier;
    // An index outside the list gives an empty path.
    FileSpecifier& fileSpecifier(FileSpecifier& file, int index) const override;
    int frameCount() const override { return int(m_dataSet.locatedBands().size()); }
    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override;

private:
    const FASTDataSet m_dataSet;
};

class FASTFormatCodec : public FileCodec<FASTReadFile> {
public:
    FASTFormatCodec();

    // Returns whether the file can be read.
    bool canCreateFile(const FileSpecifier& file) const override;
    using FileCodec::openRead;
    // Returns null, and does not throw, for a set that is not readable.
    std::unique_ptr<ReadImageFileInterface> openRead(const FileSpecifier& file,
                                                     ReadArgument* argument) const override;
    // Loads the name of the property with that FastCode. Returns false for BandFilename and for unknown
    // codes.
    bool getAuxiliaryText(int code, StringBuffer& text) const;

private:
    FileTest testContent(const BoundedReader&, const ReadSource& source) const override {
        return FASTDataSet(source).getStatus();
    }
};

} // namespace Pictor
