// IG4 files: a bitonal image in strips of Group 4 fax code, lowest bit first. They are only read.
//
// The file begins with its size and ends with a trailer (Trailer.h), which points at the end of the strips
// and at their table. That is little-endian: the number of strips (2 bytes), the rows of each (2), 4 not
// read, and 256 offsets (4 each).
#pragma once

#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Framework/ReadFileBase.h"

namespace Pictor {

class Ig4ReadFile : public ReadFileBase {
public:
    using ReadFileBase::ReadFileBase;
    // Returns null unless the strips lie in the file, one after the other, and cover the image.
    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override;
};

class Ig4FormatCodec : public FileCodec<Ig4ReadFile> {
public:
    Ig4FormatCodec();

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;
};

} // namespace Pictor
