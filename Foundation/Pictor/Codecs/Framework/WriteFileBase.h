// The bases of a format's write file and its frame. A `writeFrame` goes like this:
//
//     const auto& frame = checkedFrame<PcxWriteFileFrame>(anyFrame, rows, "PCX");
//     const std::unique_ptr<WriteTarget> target = openTarget();
//     if (!target->isOpen()) return 0;
//     writeHeader(frame, *target);
//     if (!writeRows(*rows, [&](int, const std::uint8_t* row) { encode(row, *target); })) return 0;
//     target->finish();
//     return frameWritten(frame);
//
// A format of several frames keeps its target as a member and calls `commit` in place of `finish`. It writes
// all of a frame, its directory too, inside `writeFrame`: nothing can report a failure later.
#pragma once

#include "Pictor/Codecs/Framework/CodecInterfaces.h"
#include "Pictor/Codecs/Properties/CodecProperties.h"
#include "Pictor/Codecs/Streams/WriteTarget.h"
#include "Pictor/Pixels/DataBuffer.h"

#include <vector>

namespace Pictor {

// Keeps what it is told. A format overrides the setters that it restricts, and calls these from them.
class WriteFrameBase : public WriteImageFileFrameInterface {
public:
    void setSize(int height, int width) override;
    void setModelKind(ModelKind kind) override { m_modelKind = kind; }
    void setPixelSizeBits(int bits) override { m_pixelSizeBits = bits; }
    void setBitsPerPixel(int bits) override { m_bitsPerPixel = bits; }
    void setPaletteSize(int count) override;
    void setPalette(const unsigned char* colors) override;
    // Those of `addProperties`, then a blank world file and resource file for the target.
    std::unique_ptr<FormatCodecPropertySetIterator> properties() const override;
    std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const override;
    std::unique_ptr<FormatCodecPropertyInterface> property(int id) const override;
    // Keeps what the format `accepts`, and any other valid placement for the side-cars.
    bool setProperty(const FormatCodecPropertyInterface& property) override;
    void resetProperties() override;
    bool isComplete() const override { return true; }

    int width() const { return m_width; }
    int height() const { return m_height; }
    ModelKind modelKind() const { return m_modelKind; }
    int pixelSizeBits() const { return m_pixelSizeBits; }
    int bitsPerPixel() const { return m_bitsPerPixel; }
    int paletteSize() const { return int(m_palette.size() / 3); }
    // Red, green and blue of each entry.
    const std::vector<std::uint8_t>& palette() const { return m_palette; }
    // What `setProperty` has accepted, in that order.
    const PropertyArray& acceptedProperties() const { return m_properties; }
    // Of those of one class; null when there is none.
    template <class Property> const Property* firstAccepted() const {
        for (int i = 0; i < m_properties.count(); ++i)
            if (const auto* const property = dynamic_cast<const Property*>(m_properties.at(i)))
                return property;
        return nullptr;
    }
    template <class Property> const Property* lastAccepted() const {
        for (int i = m_properties.count() - 1; i >= 0; --i)
            if (const auto* const property = dynamic_cast<const Property*>(m_properties.at(i)))
                return property;
        return nullptr;
    }

protected:
    // Appends the properties that can be set, with their defaults or current values.
    virtual void addProperties(FormatCodecPropertySetIterator& /*list*/) const {}
    // Whether the file itself can store the property.
    virtual bool accepts(const FormatCodecPropertyInterface& /*property*/) const { return false; }
    virtual bool writesSideCars() const { return true; }
    // Whether model, depth and palette go together.
    virtual bool isConsistent() const { return true; }
    // Whether those are the two colors of the palette, in this order.
    bool isWhiteAndBlack() const;

    int m_width = 0, m_height = 0;
    ModelKind m_modelKind = ModelKind::Plain;
    int m_pixelSizeBits = 0;
    int m_bitsPerPixel = 0;
    std::vector<std::uint8_t> m_palette;

private:
    friend class WriteFileBase;

    PropertyArray m_properties;
    PropertyArray m_placements;
    FileSpecifier m_image; // what the blank side-cars are named after
};

// A format implements `makeFrame` and `writeFrame`.
class WriteFileBase : public WriteImageFileInterface {
public:
    WriteFileBase(const ImageFormatCodec& codec, DataStreamInterface* stream)
        : m_codec(codec), m_stream(stream) {}

    std::unique_ptr<WriteImageFileFrameInterface> createFrame() final;
    const ImageFormatCodec* codec() const override { return &m_codec; }
    bool setFileSpecifier(const FileSpecifier& file) override;
    void setFinalFileSpecifier(const FileSpecifier& file) override { m_finalFile = file; }
    const FileSpecifier& fileSpecifier() const override { return m_file; }
    bool isValid() const override { return true; }
    FileSpecifier& fileSpecifier(FileSpecifier& file) const override { return file = m_file; }

protected:
    // May return null when the output is not usable.
    virtual std::unique_ptr<WriteFrameBase> makeFrame() = 0;
    virtual bool takesSeveralFrames() const { return false; }

    // The frame as one of this codec, when it is complete and consistent, the rows have its size and hold
    // enough bytes for its pixels, and the file has room for it. Throws FormatCodecException* for the first
    // thing that is not so; the format's name is for its text.
    template <class Frame>
    const Frame& checkedFrame(const WriteImageFileFrameInterface* frame, const RowIteratorInterface* rows,
                              const char* format) const {
        const auto* const own = dynamic_cast<const Frame*>(frame);
        check(frame, own, rows, format);
        return *own;
    }
    // The same for a format that refuses without throwing: returns null.
    template <class Frame>
    const Frame* fittingFrame(const WriteImageFileFrameInterface* frame,
                              const RowIteratorInterface* rows) const {
        const auto* const own = dynamic_cast<const Frame*>(frame);
        return own && fits(*own, rows) ? own : nullptr;
    }

    // The caller's stream, or the file, which is made now. Throws FormatCodecException* without either.
    std::unique_ptr<WriteTarget> openTarget() const;
    // Call it last, when the target is finished or committed. Counts the frame, writes its side-cars, and
    // returns the count, which is what `writeFrame` returns.
    int frameWritten(const WriteFrameBase& frame);
    int framesWritten() const { return m_framesWritten; }

private:
    void check(const WriteImageFileFrameInterface* frame, const WriteFrameBase* own,
               const RowIteratorInterface* rows, const char* format) const;
    bool fits(const WriteFrameBase& frame, const RowIteratorInterface* rows) const;
    const FileSpecifier& finalFile() const;

    const ImageFormatCodec& m_codec;
    DataStreamInterface* m_stream;
    FileSpecifier m_file;
    FileSpecifier m_finalFile;
    int m_framesWritten = 0;
};

// Pulls every row from the top and hands it to `write` (number, row). Returns false when the caller asks to
// stop.
template <class Write> bool writeRows(RowIteratorInterface& rows, Write write) {
    DataBuffer row(rows.rowBytes());
    rows.begin();
    for (int y = 0; y < rows.height(); ++y) {
        if (y > 0 && !rows.nextRow()) return false;
        rows.copyRow(row);
        write(y, row.as<std::uint8_t>());
    }
    rows.end();
    return true;
}

} // namespace Pictor
