/*
 * Gives access to the one image of a CALS file: the file object parses the header and makes the
 * frame, which answers properties and starts row iterators from what it keeps.
 */
#pragma once

#include "Pictor/Codecs/Cals/CalsHeader.h"
#include "Pictor/Codecs/Framework/ReadFileBase.h"

namespace Pictor {

class CalsReadFile : public ReadFileBase {
public:
    using ReadFileBase::ReadFileBase;
    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override;
};

// From the first damage on, rows are white.
class CalsReadFileFrame : public ReadFrameBase {
public:
    // `code` is the file without its header.
    CalsReadFileFrame(const ReadSource& source, FrameDescription description, const CalsHeader& header,
                      BoundedReader code)
        : ReadFrameBase(source, std::move(description)), m_header(header), m_code(std::move(code)) {}

    std::unique_ptr<RowIteratorInterface> createRowIterator() override;
    using ReadFrameBase::property;
    std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const override;

private:
    void addProperties(FormatCodecPropertySetIterator& list) const override;

    // Header and code are const, so a new iterator starts from the same first byte whatever was
    // read before.
    const CalsHeader m_header;
    const BoundedReader m_code;
};

} // namespace Pictor
