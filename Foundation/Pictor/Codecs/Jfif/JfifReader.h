#pragma once

#include "Pictor/Codecs/Framework/ReadFileBase.h"

namespace Pictor {

FileTest testJfifFile(const BoundedReader& file);

class JfifReadFile : public ReadFileBase {
public:
    using ReadFileBase::ReadFileBase;
    // Throws PICTORException* when the file cannot be opened or its header is damaged.
    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override;
};

class JfifReadFileFrame : public ReadFrameBase {
public:
    JfifReadFileFrame(const ReadSource& source, BoundedReader file);

    // Returns null for a color space that libjpeg does not know. The rows throw FormatCodecException* at
    // damage that libjpeg cannot pass.
    std::unique_ptr<RowIteratorInterface> createRowIterator() override;

private:
    void addProperties(FormatCodecPropertySetIterator& list) const override { list = m_properties; }

    const BoundedReader m_file;
    FormatCodecPropertySetIterator m_properties;
};

} // namespace Pictor
