#pragma once

#include "Pictor/Codecs/Framework/ReadFileBase.h"
#include "Pictor/Codecs/Streams/ByteCursor.h"

struct png_info_def;
struct png_struct_def;

namespace Pictor {

// A file as libpng sees it, read up to its first pixels. Whatever libpng finds wrong is thrown as a
// FormatCodecException.
class PngReader {
public:
    enum class Texts { Skip, Read };

    // Unpacks up to 16 MB of texts, and leaves out those beyond.
    explicit PngReader(BoundedReader file, Texts texts = Texts::Skip);
    PngReader(const PngReader&) = delete;
    PngReader& operator=(const PngReader&) = delete;
    ~PngReader();

    png_struct_def* png() const { return m_png; }
    png_info_def* info() const { return m_info; }

private:
    void readInfo(Texts texts);
    static void* allocate(png_struct_def* png, std::size_t bytes);

    ByteCursor m_input;
    png_struct_def* m_png = nullptr;
    png_info_def* m_info = nullptr;
    std::uint64_t m_bytesAllowed; // that libpng may still take
};

class PngReadFile : public ReadFileBase {
public:
    explicit PngReadFile(const ReadSource& source);
    ~PngReadFile() override;
    int frameCount() const override { return m_header ? 1 : 0; }
    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override;

private:
    std::shared_ptr<const PngReader> m_header;
};

class PngReadFileFrame0 : public ReadFrameBase {
public:
    PngReadFileFrame0(const ReadSource& source, std::shared_ptr<const PngReader> header);

    using ReadFrameBase::property;
    std::unique_ptr<RowIteratorInterface> createRowIterator() override;
    std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const override;

private:
    void addProperties(FormatCodecPropertySetIterator& list) const override;

    const std::shared_ptr<const PngReader> m_header;
    bool m_isInverted = false; // bits have to be complemented
};

} // namespace Pictor
