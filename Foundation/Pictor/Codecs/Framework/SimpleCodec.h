// A whole codec for a format that is only read and has one frame in one file, made of two classes:
//
// - Header derives from FrameDescription and has `FileTest read(const BoundedReader&)`, which fills it.
//   It may have `void addProperties(FormatCodecPropertySetIterator&) const`.
// - Rows derives from one of the bases in RowIterators.h and is made of (const Header&, BoundedReader).
//
// Tests/SimpleCodecTest.cpp shows a complete format.
#pragma once

#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Framework/ReadFileBase.h"
#include "Pictor/Codecs/Framework/RowIterators.h"

namespace Pictor {

// Also refuses a size that no image can have.
template <class Header> FileTest readHeader(Header& header, const BoundedReader& file) {
    const FileTest test = header.read(file);
    return test == FileReadable && !header.hasValidSize() ? FileEncodingUnsupported : test;
}

template <class Header, class Rows> class SimpleFrame : public ReadFrameBase {
public:
    SimpleFrame(const ReadSource& source, Header header, BoundedReader file)
        : ReadFrameBase(source, header), m_header(std::move(header)), m_file(std::move(file)) {}

    bool supportsAccess(FrameAccess access) const override {
        return access == FrameAccess::Rows ||
               (access == FrameAccess::Regions && std::is_base_of_v<SubRegionRowIteratorInterface, Rows>);
    }
    std::unique_ptr<RowIteratorInterface> createRowIterator() override {
        return std::make_unique<Rows>(m_header, m_file);
    }

private:
    void addProperties([[maybe_unused]] FormatCodecPropertySetIterator& list) const override {
        if constexpr (requires { m_header.addProperties(list); }) m_header.addProperties(list);
    }

    const Header m_header;
    const BoundedReader m_file;
};

// Also serves as the ReadFile of a FileCodec or StreamingCodec that writes.
template <class Header, class Rows> class SimpleReadFile : public ReadFileBase {
public:
    using ReadFileBase::ReadFileBase;

    std::unique_ptr<ReadImageFileFrameInterface> frame(int) override {
        const BoundedReader file = m_source.open();
        Header header;
        if (readHeader(header, file) != FileReadable) return nullptr;
        return std::make_unique<SimpleFrame<Header, Rows>>(m_source, std::move(header), file);
    }
};

// The same for a format that refuses every index but 0.
template <class Header, class Rows> class OneFrameReadFile : public SimpleReadFile<Header, Rows> {
public:
    using SimpleReadFile<Header, Rows>::SimpleReadFile;

    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override {
        return index == 0 ? SimpleReadFile<Header, Rows>::frame(index) : nullptr;
    }
};

template <class Header, class Rows> class SimpleCodec : public FileCodec<SimpleReadFile<Header, Rows>> {
public:
    using FileCodec<SimpleReadFile<Header, Rows>>::FileCodec;

private:
    FileTest testContent(const BoundedReader& file, const ReadSource&) const override {
        Header header;
        return readHeader(header, file);
    }
};

} // namespace Pictor
