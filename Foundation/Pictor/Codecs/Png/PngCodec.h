// Portable network graphics, read and written through libpng.
#pragma once

#include "Pictor/Codecs/Png/PngReader.h"
#include "Pictor/Codecs/Png/PngWriter.h"

namespace Pictor {

class PngFormatCodec : public StreamingCodec<PngReadFile, PngWriteFile> {
public:
    PngFormatCodec();
    bool supportsProperty(int id, const StringBuffer* name) const override;
    void creditsText(StringBuffer& text) const override;
    FileTest testFile(const FileSpecifier& file, ReadArgument* argument) const override;
    bool canWrite(const DataModel& model, const Size2i& size) const override;

    // The properties that only this format has, by their index.
    bool hasPropertyIndex(unsigned index) const;
    bool propertyName(unsigned index, StringBuffer& text) const;
};

} // namespace Pictor
