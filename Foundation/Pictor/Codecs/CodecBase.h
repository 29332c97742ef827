// The answers that all codecs and their files give alike. A codec states its facts, says how it tests a file,
// and brings the two classes that open and write one.
#pragma once

#include "Pictor/Codecs/CodecInterfaces.h"
#include "Pictor/Codecs/CodecStreams.h"

#include <span>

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

// A frame that delivers 8-bit samples in rows from the top, and finds its properties in the list that it
// makes.
class ReadFrameBase : public ReadImageFileFrameInterface {
public:
    using ReadImageFileFrameInterface::getSize;
    bool supportsAccess(int access) const override { return access == FrameAccess::Rows; }
    int frameIndex() const override { return 0; }
    std::uint32_t dataType() const override;
    std::uint32_t modelVariant() const override { return 0; }
    int orientation() const override { return Orientation::TopLeft; }
    bool isTiled(int, const int*) const override { return false; }
    std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const override;
    std::unique_ptr<FormatCodecPropertyInterface> property(int id) const override;
};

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
    std::unique_ptr<WriteTarget> openTarget() const;

    bool m_isWritten = false;

private:
    const ImageFormatCodec& m_codec;
    DataStreamInterface* m_stream;
    FileSpecifier m_file;
};

// A write frame finds single properties in its list too.
class WriteFrameBase : public WriteImageFileFrameInterface {
public:
    std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const override;
    std::unique_ptr<FormatCodecPropertyInterface> property(int id) const override;
};

} // namespace Pictor
