/*
 * Reads, clears, pastes and blends pixels directly in a buffer that the caller owns. Writing goes
 * through a PasteSource, which converts and clips the rows; a RowWriter then moves them line by
 * line with a copier or a blender, while Progress lets the session's callback stop the loop.
 * Turned rows bypass the writer and are set pixel by pixel. A paste that is stopped leaves the
 * rows written so far in the buffer. The image without pixels, at the end, accepts calls and does
 * nothing.
 */
#include "Pictor/Images/StaticImage.h"

#include "Pictor/Images/ImageContext.h"
#include "Pictor/Images/PasteSource.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Rows/RowComposers.h"
#include "Pictor/Rows/RowOperations.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>

namespace Pictor {

namespace {

void checkBuffer(const void* buffer, std::int64_t bufferBytes, int rowStride, const Size2i& size,
                 const DataModel& model) {
    if (!buffer) throw new ImageConstructionException("TiledImage::construct", ConstructionFailure::NoPixels);
    if (size.width < 1 || size.height < 1)
        throw new ImageConstructionException("TiledImage::construct", ConstructionFailure::InvalidSize);
    // Rounded up to whole bytes: 10 pixels of 1 bit need (10 + 7) / 8 = 2. The 64-bit product
    // keeps a wide row from overflowing int.
    if (rowStride < (std::int64_t(size.width) * model.bitsPerPixel() + 7) / 8)
        throw new ImageConstructionException(
            "TiledImage::construct:: The set row stride is insufficient for a row of data.",
            ConstructionFailure::StrideTooSmall);
    // The last row counts with its full stride too: 3 rows with a stride of 16 need 48 bytes, even
    // if the pixels fill less.
    if (bufferBytes < std::int64_t(rowStride) * size.height)
        throw new ImageConstructionException(
            "TiledImage::construct:: Allocated buffer is too small for the image",
            ConstructionFailure::BufferTooSmall);
}

// Calls visit (first pixel, count) for the parts of the provider's current row that are valid.
template <class Visit> void forEachSpan(RowProviderInterface& rows, const Visit& visit) {
    if (!rows.queryFlag()) return visit(0, rows.size().width);
    int first = 0, count = 0;
    // Ends at the announced count, or earlier when no further range is delivered.
    for (int spans = rows.queryCount(); spans > 0 && rows.columnRange(first, count); --spans)
        visit(first, count);
}

// Puts the rows of a source into the rows of an image, through a copier or straight into them.
class RowWriter {
public:
    // In direct mode the provider fills the image row itself. That needs a plain copy, no invalid
    // pixels, the full image width, and a stride with room for the provider's whole row, or the
    // next line would be overwritten. Clipped rows as wide as the image can only start at x 0, so
    // no offset is applied. m_isDirect has to be declared before m_line, whose size depends on it.
    RowWriter(const StaticImage& image, PasteSource& source, std::unique_ptr<PixelCopier> copier,
              bool copiesPlainly)
        : m_image(image), m_source(source), m_copier(std::move(copier)),
          m_isDirect(copiesPlainly && !source.rows->queryFlag() &&
                     source.rows->size().width == image.size().width &&
                     std::uint32_t(image.rowStride()) >= source.rows->rowBytes()),
          m_line(m_isDirect ? 0 : int(source.rows->rowBytes())) {}

    void writeNext(int y) {
        RowProviderInterface& rows = *m_source.rows;
        std::byte* const target = m_image.row(y);
        if (m_isDirect) {
            StaticBuffer row(target, int(rows.rowBytes()));
            return rows.nextRow(row);
        }
        rows.nextRow(m_line);
        forEachSpan(rows, [&](int first, int count) {
            m_copier->copy(target, m_source.position.width + first, m_line.constData(), first, count);
        });
    }

private:
    const StaticImage& m_image;
    PasteSource& m_source;
    const std::unique_ptr<PixelCopier> m_copier;
    const bool m_isDirect;
    DataBuffer m_line;
};

// Asks the session's progress callback after each step of rows; false when it wants to stop.
class Progress {
public:
    Progress(int total, int step) : m_total(total), m_step(step) {}
    // With a step of 2, two calls return true at once; the third resets the counter and asks the
    // callback.
    bool advance(int done) {
        if (++m_rows <= m_step) return true;
        m_rows = 0;
        return report(done);
    }
    bool report(int done) const {
        PICTORSession& session = PICTORSession::instance();
        return !session.hasProgressCallback() || session.progressCallback()->progress(done, m_total);
    }

private:
    const int m_total;
    const int m_step;
    int m_rows = 0;
};

// About one percent of the rows: 250 rows give 250 / 100 = 2. Up to 100 rows the step is 1, as the
// division would give 0 below that.
int progressStep(int rows) { return rows > 100 ? rows / 100 : 1; }

} // namespace

StaticImage::StaticImage(void* buffer, std::int64_t bufferBytes, int rowStride, const Size2i& size,
                         const DataModel& model)
    : m_buffer(static_cast<std::byte*>(buffer)), m_size(size), m_rowStride(rowStride), m_model(model.clone()),
      m_clearColor(model.dataType()) {
    checkBuffer(buffer, bufferBytes, rowStride, size, model);
}

StaticImage::~StaticImage() = default;

// The width comes from the stride, so padding counts as pixels: 16 bytes at 24 bits per pixel give
// 128 / 24 = 5, even for an image 4 pixels wide.
Size2i StaticImage::tileSize() const {
    return {int(std::int64_t(m_rowStride) * 8 / m_model->bitsPerPixel()), m_size.height};
}

void StaticImage::setDataModel(const DataModel& model) {
    // Buffer and stride stay as they are, so a model with another pixel size would misplace the
    // pixels within a row.
    if (!model.hasPixelSizeCode(m_model->pixelSizeCode()))
        throw new ImageException("StaticImage::setDataModel", ImageFailure::WrongModel);
    m_model = model.clone();
}

void StaticImage::setClearColor(const ImagePixel& color) {
    if (color.dataType != m_model->dataType())
        throw new ImageException("StaticImage::setClearColor", ImageFailure::WrongPixelType);
    m_clearColor = color;
}

bool StaticImage::isSameImage(const ImageRep& other) const {
    const auto* image = dynamic_cast<const ImageImp*>(&other);
    return image && image->identifier() == identifier();
}

RowProviderPtr StaticImage::read(const Size2i& size, const Size2i& origin, Orientation orientation) {
    // Unlike the paste methods, which clip, reading throws for a region that leaves the image.
    checkRegion(size, origin, "Image::read: Region Out Of Bounds");
    return std::make_unique<StaticImageRowComposer>(m_buffer, m_rowStride, *m_model, size, origin,
                                                    orientation);
}

void StaticImage::clear() {
    const auto copier = createPixelCopier(m_model->pixelSizeCode());
    // Goes by width and not by stride, so the padding behind a row is not part of the fill.
    for (int y = 0; y < m_size.height; ++y) copier->fill(row(y), 0, m_clearColor.value, m_size.width);
}

PasteSource StaticImage::pasteSource(RowProviderPtr rows, const Size2i& position, bool transparent,
                                     const char* failure) {
    PasteSource source(std::move(rows), position, *this, failure);
    // For a bitonal image the request for transparency is dropped, and the rows are copied
    // plainly.
    if (transparent && m_model->kind() != ModelKind::Bitonal) source.makeTransparent();
    return source;
}

void StaticImage::paste(RowProviderPtr rows, const Size2i& position, bool transparent) {
    PasteSource source = pasteSource(std::move(rows), position, transparent, "StaticImage::paste");
    if (!source.rows) return;
    RowWriter writer(*this, source,
                     createPixelCopier(m_model->pixelSizeCode(), source.transparent, source.key),
                     !source.transparent);
    const int total = source.rows->rowsLeft();
    Progress progress(total, progressStep(total));
    for (int row = 0; row < total; ++row) {
        writer.writeNext(source.position.height + row);
        // Stopping also skips the final report, so the callback is told the total only after a
        // complete paste.
        if (!progress.advance(row)) return;
    }
    progress.report(total);
}

void StaticImage::pasteBottomUp(RowProviderPtr rows, const Size2i& position, bool transparent) {
    // No target area is named, since the rows land mirrored from top to bottom and position does
    // not give their place in the buffer.
    rows->keepPixelsOf(*this, /*target=*/nullptr);
    PasteSource source = pasteSource(std::move(rows), position, transparent, "StaticImage::paste");
    if (!source.rows) return;
    RowWriter writer(*this, source,
                     createPixelCopier(m_model->pixelSizeCode(), source.transparent, source.key),
                     !source.transparent);
    const int total = source.rows->size().height;
    Progress progress(total, progressStep(total));
    // In an image 100 high, position 10 starts at buffer row 100 - 1 - 10 = 89 and moves towards
    // 0. Clipping in PasteSource keeps y from going below 0. The callback is asked before a row is
    // written, so a stop leaves that row untouched.
    for (int y = m_size.height - 1 - source.position.height; source.rows->rowsLeft() > 0; --y) {
        if (!progress.advance(total - source.rows->rowsLeft())) return;
        writer.writeNext(y);
    }
}

void StaticImage::blend(RowProviderPtr rows, const Size2i& position, unsigned opacity, bool transparent) {
    if (m_model->kind() != ModelKind::Rgb)
        throw new ImageException("StaticImage:blend", ImageFailure::CannotBlend);
    PasteSource source = pasteSource(std::move(rows), position, transparent, "StaticImage::blend");
    if (!source.rows) return;
    // Blending combines the rows with pixels already in the image, so direct writing, which would
    // replace them, is turned off.
    RowWriter writer(*this, source, createRgbaBlender(int(opacity), source.transparent), false);
    const int total = source.rows->rowsLeft();
    const Progress progress(total, 0);
    for (int row = 0; row < total; ++row) {
        writer.writeNext(source.position.height + row);
        if (!progress.report(row)) return;
    }
    progress.report(total);
}

// Each row becomes a column, read upwards.
void StaticImage::pasteOriented(RowProviderPtr rows, const Size2i& position) {
    const PasteSource source(std::move(rows), position, *this, "StaticImage::paste", Orientation::LeftBottom);
    if (!source.rows) return;
    const auto copier = createPixelCopier(m_model->pixelSizeCode());
    DataBuffer line(int(source.rows->rowBytes()));
    // The width of a provider row is the height of its column. Rows 30 wide at y 10 give 10 + 30 -
    // 1 = 39, so pixel 0 goes to y 39 and pixel 29 to y 10. The size is that of the clipped rows,
    // which keeps both ends inside the image.
    const int bottom = source.position.height + source.rows->size().width - 1;
    for (int x = source.position.width; source.rows->rowsLeft() > 0; ++x) {
        source.rows->nextRow(line);
        forEachSpan(*source.rows, [&](int first, int count) {
            for (int i = first; i < first + count; ++i)
                copier->copy(row(bottom - i), x, line.constData(), i, 1);
        });
    }
}

void StaticImage::addReactor(ImageReactorInterface*) {
    throw new ImageException("StaticImage::addReactor", ImageFailure::NoReactors);
}
void StaticImage::removeReactor(ImageReactorInterface*) {
    throw new ImageException("StaticImage::removeReactor", ImageFailure::NoReactors);
}

// Holds a model although there are no pixels, so that dataModel() does not return null.
NullImageImp::NullImageImp()
    : m_model(std::make_unique<DataModel>(SampleFormat::Unknown, PixelSize::Bits1, 1)) {}
NullImageImp::~NullImageImp() = default;

// Replaces the base method, whose check would throw for a region outside the empty size. Callers
// get null and have to test for it.
std::unique_ptr<ImageContext> NullImageImp::createContext(ContextAccess, const Size2i&, const Size2i&,
                                                          unsigned) {
    return {};
}

} // namespace Pictor
