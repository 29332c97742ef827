// How a caller picks the compression of a TIFF file: the write frame offers PropertyId::Compression as an
// exclusive set, and each of its members has this second base.
#pragma once

namespace Pictor {

enum class TiffCompressionCode : int {
    None,
    ModifiedHuffman,
    ModifiedHuffmanWords,
    Group3,
    Group4,
    Lzw,
    PackBits,
    Jpeg,
    Deflate,
};

class TiffCompressionChoice {
public:
    explicit TiffCompressionChoice(TiffCompressionCode code) : m_code(code) {}
    TiffCompressionChoice(const TiffCompressionChoice&) = default;
    TiffCompressionChoice& operator=(const TiffCompressionChoice&) = default;
    virtual ~TiffCompressionChoice() = default;

    TiffCompressionCode compressionCode() const { return m_code; }

private:
    TiffCompressionCode m_code;
};

} // namespace Pictor
