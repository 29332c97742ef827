// The bases of a format's read file and its frames. They do everything but parse and decode, side-cars
// included.
#pragma once

#include "Pictor/Codecs/Framework/CodecInterfaces.h"
#include "Pictor/Codecs/Framework/FrameDescription.h"
#include "Pictor/Codecs/Properties/CodecProperties.h"
#include "Pictor/Codecs/Streams/ReadSource.h"

namespace Pictor {

// A format implements `frame`, and `frameCount` if that is not 1.
class ReadFileBase : public ReadImageFileInterface {
public:
    explicit ReadFileBase(const ReadSource& source) : m_source(source), m_files{source.file()} {}

    const ImageFormatCodec* codec() const override { return &m_source.codec(); }
    const FileSpecifier& fileSpecifier() const override { return m_source.file(); }
    int fileCount() const override { return int(m_files.size()); }
    // An index outside the list gives the first file.
    FileSpecifier& fileSpecifier(FileSpecifier& file, int index) const override;
    int frameCount() const override { return 1; }

protected:
    const ReadSource m_source;
    // The files of the image: at first the one that was opened. A format of several files appends the others.
    std::vector<FileSpecifier> m_files;
};

// A format implements `createRowIterator`; `addProperties` if it has any; `supportsAccess` if it has more
// than rows. Properties are made, and side-cars read, once, when they are first asked for.
class ReadFrameBase : public ReadImageFileFrameInterface {
public:
    ReadFrameBase(const ReadSource& source, FrameDescription description)
        : m_source(source), m_description(std::move(description)) {}

    using ReadImageFileFrameInterface::getSize;
    bool supportsAccess(FrameAccess access) const override { return access == FrameAccess::Rows; }
    int frameIndex() const override { return m_description.index; }
    void getSize(int& height, int& width) const override;
    ModelKind modelKind() const override { return m_description.modelKind; }
    PixelSize pixelSizeCode() const override { return m_description.pixelSizeCode; }
    std::uint32_t bitsPerPixel() const override { return m_description.bitsPerPixel; }
    SampleFormat dataType() const override { return m_description.dataType; }
    PackedLayout modelVariant() const override { return m_description.modelVariant; }
    Orientation orientation() const override { return m_description.orientation; }
    int paletteSize() const override { return int(m_description.palette.size() / 3); }
    void getPalette(int count, unsigned char* colors) const override;
    bool isTiled(int, const int*) const override { return false; }
    std::unique_ptr<FormatCodecPropertySetIterator> properties() const override;
    // Looks among the file's own properties.
    std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const override;
    // Finds nothing for id 0. A placement in the file goes before that of a side-car.
    std::unique_ptr<FormatCodecPropertyInterface> property(int id) const override;

protected:
    // Appends the properties that the file itself holds.
    virtual void addProperties(FormatCodecPropertySetIterator& /*list*/) const {}

    // For a format that overrides the look-ups: what `addProperties` gave, and the valid side-cars.
    const FormatCodecPropertySetIterator& ownProperties() const;
    const PropertyArray& sideCars() const;

    const ReadSource m_source;
    FrameDescription m_description;

private:
    mutable std::optional<FormatCodecPropertySetIterator> m_ownProperties;
    mutable std::optional<PropertyArray> m_sideCars;
};

// A frame whose look-ups leave nothing out: names find side-cars too, and id 0 finds the first property that
// has it.
template <class Frame> class SearchingAllProperties : public Frame {
public:
    using Frame::Frame;

    std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const override {
        return copyOf(this->properties()->findByName(name));
    }
    std::unique_ptr<FormatCodecPropertyInterface> property(int id) const override {
        return id == PropertyId::CodecSpecific ? copyOf(this->ownProperties().findById(id))
                                               : Frame::property(id);
    }
};

} // namespace Pictor
