// What all codecs do alike. A codec states its facts, says how it tests a file, and derives from one of:
//
//     SimpleCodec<Header, Rows>             one frame in one file, only read (SimpleCodec.h)
//     FileCodec<ReadFile, WriteFile>        files
//     StreamingCodec<ReadFile, WriteFile>   files and streams
//
// ReadFile derives from ReadFileBase, WriteFile from WriteFileBase; a format that is only read names none.
#pragma once

#include "Pictor/Codecs/Framework/CodecFactories.h"
#include "Pictor/Codecs/Framework/CodecInterfaces.h"
#include "Pictor/Codecs/Streams/ReadSource.h"

#include <span>

namespace Pictor {

constexpr std::uint32_t bitSet(std::initializer_list<int> bits) {
    std::uint32_t set = 0;
    for (int bit : bits) set |= 1u << bit;
    return set;
}

// Which extension text an index outside the list gives.
enum class UnknownExtension { First, Last, Nothing };

struct CodecFacts {
    const char* versionRecord = "";
    unsigned accessModes = CodecAccess::Reads;
    std::uint32_t features = 0;   // a bit for each feature
    std::uint32_t properties = 0; // a bit for each property id
    // Ids of localized texts. Without credits the text is empty.
    int nameText = 0;
    int descriptionText = 0;
    int creditsText = 0;
    std::span<const int> extensionTexts = {};
    UnknownExtension unknownExtension = UnknownExtension::First;
    std::span<const int> propertyNameTexts = {};      // of the codec's own properties, those with id 0
    std::span<const char* const> fileExtensions = {}; // the three letters that `matchesExtension` compares
    bool hasWeakSignature = false;
    bool isMultiFile = false;
    bool canCreateFiles = true; // false: `canCreateFile` refuses every path
    FrameRelation frameRelation = FrameRelation::Independent;
};

class CodecBase : public ImageFormatCodec {
public:
    // The facts must outlive the codec.
    explicit CodecBase(const CodecFacts& facts) : m_facts(facts) {}

    void getVersion(int& major, int& minor, int& build, int& patch, int& revision) const override;
    void getApiVersion(int& major, int& minor) const override;
    unsigned accessModes() const override { return m_facts.accessModes; }
    bool canCreateFile(const FileSpecifier& file) const override;
    bool hasWeakSignature() const override { return m_facts.hasWeakSignature; }
    bool isMultiFile() const override { return m_facts.isMultiFile; }
    FrameRelation frameRelation() const override { return m_facts.frameRelation; }
    bool supportsFeature(int feature) const override;
    bool supportsProperty(int id, const StringBuffer* name) const override;
    int fileExtensionCount() const override { return int(m_facts.extensionTexts.size()); }
    bool fileExtension(int index, StringBuffer& text) const override;
    bool formatName(StringBuffer& text) const override;
    bool formatDescription(StringBuffer& text) const override;
    void creditsText(StringBuffer& text) const override;
    // Opens the file and calls `testContent`. Never throws PICTORException*.
    FileTest testFile(const FileSpecifier& file, ReadArgument* argument) const override;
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

    // The codec's own properties, by their index in `propertyNameTexts`. Both return false outside that list.
    bool hasPropertyIndex(unsigned index) const { return index < m_facts.propertyNameTexts.size(); }
    bool propertyName(unsigned index, StringBuffer& text) const;

protected:
    // Tests an open regular file. `source` has its name and finds its companions.
    virtual FileTest testContent(const BoundedReader& file, const ReadSource& source) const = 0;

private:
    const CodecFacts& m_facts;
};

// ReadFile is made of a ReadSource; WriteFile of the codec and a stream, which is null for a file.
template <class ReadFile, class WriteFile = void> class FileCodec : public CodecBase {
public:
    using CodecBase::CodecBase;
    using CodecBase::openRead;

    std::unique_ptr<ReadImageFileInterface> openRead(const FileSpecifier& file,
                                                     ReadArgument* argument) const override {
        return std::make_unique<ReadFile>(ReadSource(*this, file, argument));
    }
    std::unique_ptr<WriteImageFileInterface> createWriteFile() const override { return writeFileOn(nullptr); }

protected:
    std::unique_ptr<WriteImageFileInterface> writeFileOn([[maybe_unused]] DataStreamInterface* stream) const {
        if constexpr (std::is_void_v<WriteFile>)
            return nullptr;
        else
            return std::make_unique<WriteFile>(*this, stream);
    }
};

template <class ReadFile, class WriteFile = void>
class StreamingCodec : public FileCodec<ReadFile, WriteFile>, public ImageFormatCodecStreamingInterface {
    using Base = FileCodec<ReadFile, WriteFile>;

public:
    using Base::Base;
    using Base::createWriteFile;
    using Base::openRead;

    std::unique_ptr<ReadImageFileInterface> openRead(DataStreamInterface* stream) const override {
        return stream ? std::make_unique<ReadFile>(ReadSource(*this, *stream)) : nullptr;
    }
    std::unique_ptr<WriteImageFileInterface> createWriteFile(DataStreamInterface* stream) const override {
        return this->writeFileOn(stream);
    }
};

} // namespace Pictor
