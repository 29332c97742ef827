// Digital orthophoto quadrangles with a keyword header (DoqHeader.h): gray or color pictures, which are only
// read.
#pragma once

#include "Pictor/Codecs/Doq/DoqReader.h"
#include "Pictor/Codecs/Framework/CodecBase.h"

namespace Pictor {

class DoqFormatCodec : public FileCodec<DoqReadFile> {
public:
    DoqFormatCodec();

    // Loads the name of the property with that DoqCode. Returns false for a code without a name.
    bool getAuxiliaryText(int code, StringBuffer& text) const {
        return propertyName(unsigned(code) - 1, text);
    }

private:
    FileTest testContent(const BoundedReader& file, const ReadSource&) const override {
        return DoqHeader(file).validate() ? FileReadable : FileOfOtherFormat;
    }
};

} // namespace Pictor
