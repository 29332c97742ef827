/*
 * Derives a frame's description from the band count of a view and feeds the view's lines to the
 * base iterator as rows. `begin` sets the view to the region and output size, and `readRow` then
 * reads forward from there, so a new region or size takes effect only with the next `begin`. The
 * line buffer also records success: it has the size of a row only if the view accepted the
 * request.
 */
#include "Pictor/Codecs/Wavelet/WaveletFrame.h"

#include <numeric>

namespace Pictor {

namespace {

FrameDescription descriptionOf(const WaveletView* view, WaveletFrame::FourthBand fourthBand) {
    const int bands = view ? view->bandCount() : 0;
    const Size2i size = view ? view->size() : Size2i();
    FrameDescription frame = FrameDescription::of(ModelKind::Plain, size.width, size.height);
    if (!view) frame.sideCars.reset();
    if (bands == 1) {
        frame.setModel(ModelKind::Gray);
    } else if (bands == 3 || bands == 4) {
        frame.setModel(ModelKind::Rgb);
        // This makes `bandCount()` 4, so that the iterator requests the fourth band as well.
        if (bands == 4 && fourthBand == WaveletFrame::FourthBand::Alpha) frame.bitsPerPixel = 32;
    } else {
        // The model stays `Plain`, for which `createRowIterator` returns null.
        frame.pixelSizeCode = PixelSize::Bits64;
        frame.bitsPerPixel = 64;
    }
    return frame;
}

} // namespace

Size2i WaveletRowIterator::outputSize() const {
    if (!m_subSampledSize || regionSize() == Size2i()) return regionSize();
    return imageBytes(m_subSampledSize->width, m_subSampledSize->height, 1) > 0 ? *m_subSampledSize
                                                                                : Size2i();
}

void WaveletRowIterator::begin() {
    BasicRegionRowIterator::begin();
    m_linesRead = 0;
    m_line.clear();
    std::vector<int> bands(static_cast<std::size_t>(bandCount()));
    std::iota(bands.begin(), bands.end(), 0);
    if (m_view && m_view->setView({bands, region(), outputSize()}) == CNCSError::Success)
        m_line.resize(std::size_t(m_frame.rowBytes(width())));
}

void WaveletRowIterator::copyRow(DataBuffer& row) {
    const int bytes = m_frame.rowBytes(width());
    // A buffer sized by `rowBytes()` has 300 bytes for 100 pixels of three bands, where the row
    // has 400. Such a row goes through a buffer of its own and loses its end.
    if (row.size() >= bytes) return BasicRegionRowIterator::copyRow(row);
    DataBuffer whole(bytes);
    BasicRegionRowIterator::copyRow(whole);
    std::copy_n(whole.constData(), row.size(), row.data());
}

bool WaveletRowIterator::readRow(int y, std::uint8_t* pixels) {
    if (m_line.size() != std::size_t(m_frame.rowBytes(width()))) return false;
    std::uint8_t* const line[] = {m_line.data()};
    // Rows that the caller skipped are read and dropped, since the view only goes forward. Asking
    // for the same row again reads nothing and repeats the last result. A failure counts for its
    // own line only.
    for (; m_linesRead <= y - region().minY; ++m_linesRead)
        m_isLineSound = (bandCount() == 1 ? m_view->readLineBil(line) : m_view->readLineRgba(line[0])) ==
                        CNCSError::Success;
    if (m_isLineSound) std::ranges::copy(m_line, pixels);
    return m_isLineSound;
}

WaveletFrame::WaveletFrame(const ReadSource& source, const WaveletView* view, FourthBand fourthBand)
    : ReadFrameBase(source, descriptionOf(view, fourthBand)) {}

std::unique_ptr<RowIteratorInterface> WaveletFrame::createRowIterator() {
    if (modelKind() == ModelKind::Plain) return nullptr;
    return std::make_unique<WaveletRowIterator>(m_description, openView());
}

bool WaveletFrame::chooseSubSampling(const Size2i& full, const Size2i& wanted, Size2i& atOrBelow,
                                     Size2i& atOrAbove) {
    // Any smaller size can be delivered exactly, so both answers are the same. Wanting 500 x 800
    // of 1000 x 800 gives the full size, as both sides must shrink.
    atOrBelow = atOrAbove = wanted.width < full.width && wanted.height < full.height ? wanted : full;
    return true;
}

} // namespace Pictor
