// The answers that all codecs and their files give alike. A codec states its facts, says how it tests a file,
// and brings the two classes that open and write one.
#pragma once

#include "Pictor/Codecs/CodecInterfaces.h"
#include "Pictor/Codecs/CodecStreams.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Pixels/DataModel.h"

#include <algorithm>
#include <span>
#include <vector>

namespace Pictor {

constexpr std::uint32_t bitSet(std::initializer_list<int> bits) {
    std::uint32_t set = 0;
    for (int bit : bits) set |= 1u << bit;
    return set;
}

struct CodecFacts {
    const char* versionRecord = "";
    unsigned accessModes = CodecAccess::Reads;
    std::uint32_t features = 0;   // a bit for each feature
    std::uint32_t properties = 0; // a bit for each property id
    // Ids of localized texts. Without credits the text is empty; the first extension answers for every other
    // index.
    int nameText = 0;
    int descriptionText = 0;
    int creditsText = 0;
    std::span<const int> extensionTexts = {};
    std::span<const char* const> fileExtensions = {}; // the three letters that `matchesExtension` compares
    bool hasWeakSignature = false;
    bool isMultiFile = false;
};

class CodecBase : public ImageFormatCodec {
public:
    explicit CodecBase(const CodecFacts& facts) : m_facts(facts) {}

    void getVersion(int& a, int& b, int& c, int& d, int& e) const override;
    void getApiVersion(int& major, int& minor) const override { major = 7, minor = 0; }
    unsigned accessModes() const override { return m_facts.accessModes; }
    bool canCreateFile(const FileSpecifier& file) const override;
    bool hasWeakSignature() const override { return m_facts.hasWeakSignature; }
    bool isMultiFile() const override { return m_facts.isMultiFile; }
    int frameRelation() const override { return 0; }
    bool supportsFeature(int feature) const override;
    bool supportsProperty(int id, const StringBuffer* name) const override;
    int fileExtensionCount() const override { return int(m_facts.extensionTexts.size()); }
    bool fileExtension(int index, StringBuffer& text) const override;
    bool formatName(StringBuffer& text) const override;
    bool formatDescription(StringBuffer& text) const override;
    void creditsText(StringBuffer& text) const override;
    using ImageFormatCodec::openRead;
    std::unique_ptr<ReadImageFileInterface> openRead(const FileSpecifier& file) const override {
        return openRead(file, nullptr);
    }
    std::unique_ptr<ReadImageFileInterface> reopenRead(const ReadImageFileInterface& other,
                                                       ReadArgument* argument) const override;
    bool matchesExtension(const char* extension) const override;
    // A format that is only read leaves these two as they are.
    bool canWrite(const DataModel&, const Size2i&) const override { return false; }
    std::unique_ptr<WriteImageFileInterface> createWriteFile() const override { return nullptr; }

private:
    const CodecFacts& m_facts;
};

// A codec that reads and writes files and streams alike. ReadFile is made of (codec, ReadSource), WriteFile
// of (codec, stream or null).
template <class ReadFile, class WriteFile>
class StreamingCodec : public CodecBase, public ImageFormatCodecStreamingInterface {
public:
    using CodecBase::CodecBase;
    using CodecBase::openRead;

    std::unique_ptr<ReadImageFileInterface> openRead(const FileSpecifier& file,
                                                     ReadArgument*) const override {
        return std::make_unique<ReadFile>(*this, ReadSource(file));
    }
    std::unique_ptr<ReadImageFileInterface> openRead(DataStreamInterface* stream) const override {
        return stream ? std::make_unique<ReadFile>(*this, ReadSource(stream)) : nullptr;
    }
    std::unique_ptr<WriteImageFileInterface> createWriteFile() const override {
        return std::make_unique<WriteFile>(*this, nullptr);
    }
    std::unique_ptr<WriteImageFileInterface> createWriteFile(DataStreamInterface* stream) const override {
        return std::make_unique<WriteFile>(*this, stream);
    }
};

// An image of one file with one frame.
class ReadFileBase : public ReadImageFileInterface {
public:
    ReadFileBase(const ImageFormatCodec& codec, const ReadSource& source)
        : m_codec(codec), m_source(source) {}

    const ImageFormatCodec* codec() const override { return &m_codec; }
    const FileSpecifier& fileSpecifier() const override { return m_source.file(); }
    int fileCount() const override { return 1; }
    FileSpecifier& fileSpecifier(FileSpecifier& file, int) const override { return file = m_source.file(); }
    int frameCount() const override { return 1; }

protected:
    const ImageFormatCodec& m_codec;
    const ReadSource m_source;
};

// What the headers of a file say about the pixels of a frame, in the terms of ReadImageFileFrameInterface.
struct FrameDescription {
    // A set bit of a delivered row is black. When a file has it the other way round, this exchanges the two
    // colours and answers true: the bits must be complemented then.
    bool putBlackSecond();

    int width = 0, height = 0;
    ModelKind modelKind = ModelKind::Plain;
    PixelSize pixelSizeCode = PixelSize::Bits1;
    std::uint32_t bitsPerPixel = 0;
    SampleFormat dataType = SampleFormat::Unsigned;
    PackedLayout modelVariant = PackedLayout::None;
    Orientation orientation = Orientation::TopLeft;
    std::vector<std::uint8_t> palette = {}; // red, green and blue of each entry
};

// A frame that answers from its description, delivers rows from the top, and finds its properties in the list
// that it makes.
class ReadFrameBase : public ReadImageFileFrameInterface {
public:
    explicit ReadFrameBase(FrameDescription description) : m_description(std::move(description)) {}

    using ReadImageFileFrameInterface::getSize;
    bool supportsAccess(FrameAccess access) const override { return access == FrameAccess::Rows; }
    int frameIndex() const override { return 0; }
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
    std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const override;
    std::unique_ptr<FormatCodecPropertyInterface> property(int id) const override;

protected:
    FrameDescription m_description;
};

class WriteFrameBase;

class WriteFileBase : public WriteImageFileInterface {
public:
    WriteFileBase(const ImageFormatCodec& codec, DataStreamInterface* stream)
        : m_codec(codec), m_stream(stream) {}

    const ImageFormatCodec* codec() const override { return &m_codec; }
    bool setFileSpecifier(const FileSpecifier& file) override;
    const FileSpecifier& fileSpecifier() const override { return m_file; }
    bool isValid() const override { return true; }
    FileSpecifier& fileSpecifier(FileSpecifier& file) const override { return file = m_file; }

protected:
    // The frame as one of this codec, when it fits the rows and is the first of its file. Throws
    // FormatCodecException for the first thing that does not; the format's name is for its text.
    template <class Frame>
    const Frame& checkedFrame(const WriteImageFileFrameInterface* frame, const RowIteratorInterface* rows,
                              const char* format) const {
        const auto* const own = dynamic_cast<const Frame*>(frame);
        check(frame, own, rows, format);
        return *own;
    }
    std::unique_ptr<WriteTarget> openTarget() const;

    bool m_isWritten = false;

private:
    void check(const WriteImageFileFrameInterface* frame, const WriteFrameBase* own,
               const RowIteratorInterface* rows, const char* format) const;

    const ImageFormatCodec& m_codec;
    DataStreamInterface* m_stream;
    FileSpecifier m_file;
};

// A write frame that keeps what it is told, and finds single properties in its list too.
class WriteFrameBase : public WriteImageFileFrameInterface {
public:
    void setSize(int height, int width) override { m_height = height, m_width = width; }
    void setPixelSizeBits(int bits) override { m_pixelSizeBits = bits; }
    void setPaletteSize(int count) override { m_palette.resize(std::size_t(3 * std::clamp(count, 0, 256))); }
    void setPalette(const unsigned char* colors) override;
    std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const override;
    std::unique_ptr<FormatCodecPropertyInterface> property(int id) const override;

protected:
    friend class WriteFileBase;
    // Whether model, depth and palette go together.
    virtual bool isConsistent() const { return true; }
    int paletteSize() const { return int(m_palette.size() / 3); }

    int m_width = 0, m_height = 0;
    int m_pixelSizeBits = 0;
    std::vector<std::uint8_t> m_palette; // red, green and blue of each entry
};

// Pulls every row from the top and hands it to `write` (number, row). False when the caller asks to stop.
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
