/*
 * Opens an image file or stream through a codec, keeps one of its frames selected and wraps the
 * codec's row iterators as row providers. The constructors settle the codec first, then open the
 * file and select a frame inside `requireOpened`, which turns a false result or a codec's
 * exception into one descriptor exception. Later questions go through `openFrame`, which reopens a
 * closed file on demand, so const methods may change the mutable file and frame pointers. Requests
 * for rows end in `provideRows`, whose provider shares the file, the frame and the damage flag
 * with the descriptor.
 */
#include "Pictor/Files/FileReadDescriptor.h"

#include "Pictor/Codecs/Framework/CodecInterfaces.h"
#include "Pictor/Codecs/Framework/RowConversions.h"
#include "Pictor/Codecs/Properties/CommonProperties.h"
#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Pipeline/FilterFactory.h"
#include "Pictor/Pipeline/Orient.h"
#include "Pictor/Pipeline/Rounding.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Session/Exceptions.h"
#include "Pictor/Session/Session.h"

#include <algorithm>
#include <cstring>

namespace Pictor {

namespace {

// Throws a pointer, so a handler has to catch by pointer too. The method named in the message
// follows from the kind of failure, not from the caller.
[[noreturn]] void refuse(DescriptorFailure failure) {
    const bool isAboutFrame = failure == DescriptorFailure::InvalidFrame;
    throw new FileDescriptorException(isAboutFrame ? "FileReadDescriptor::FileReadDescriptor"
                                                   : "FileReadDescriptorImp::construct",
                                      failure);
}

// Refuses the file if `open` returns false or its codec throws, unless the system is at fault.
template <class Open> void requireOpened(Open open) {
    // The handlers that rethrow stand before the one for PICTORException, because the first
    // handler that matches wins. A refusal from inside `open`, such as InvalidFrame, thus keeps
    // its own reason.
    try {
        if (open()) return;
    } catch (SystemException*) {
        throw;
    } catch (FileDescriptorException*) {
        throw;
    } catch (PICTORException* exception) {
        // This exception goes no further, so its pointer is given to an owner here. Control then
        // leaves the handler and reaches the refusal below.
        const OwnedPictorException owned(exception);
    }
    refuse(DescriptorFailure::CannotOpen);
}

// What to open for a specifier: an XML descriptor of one image stands for that image's file and frame.
struct Target {
    // A descriptor with two components or more is not replaced: the specifier stays as given, and
    // the codec has to understand it.
    explicit Target(const FileSpecifier& specifier) : file(specifier) {
        const PICTORSession& session = PICTORSession::instance();
        if (specifier.kind() == FileSpecifier::descriptor && session.countDescriptorComponents(specifier) < 2)
            session.getDescriptorComponent(specifier, 0, file, frame);
    }
    FileSpecifier file;
    unsigned frame = 0;
};

// The colours of a frame as opaque pixels of an RgbModel.
std::vector<std::uint32_t> paletteOf(const ReadImageFileFrameInterface& frame) {
    const int count = frame.paletteSize();
    // Must come before `getPalette`, because the buffer below has room for 256 colours of 3 bytes.
    if (count > 256) refuse(DescriptorFailure::InvalidFrame);
    // Zeroed, so that a colour the codec does not fill in becomes black.
    std::uint8_t colors[3 * 256] = {};
    frame.getPalette(count, colors);
    std::vector<std::uint32_t> entries;
    for (int i = 0; i < count; ++i) {
        const std::uint8_t* const color = colors + 3 * i;
        // The first byte ends up lowest: the bytes 0x10, 0x20, 0x30 give 0xFF302010.
        entries.push_back(color[0] | color[1] << 8 | color[2] << 16 | 0xFF000000);
    }
    return entries;
}

// Replaces the top byte of each entry, so 0xFF302010 with alpha 0x80 becomes 0x80302010. Without a
// transparency property, or when it has no palette alpha, the entries stay opaque.
void setPaletteAlpha(std::vector<std::uint32_t>& entries, const ReadImageFileFrameInterface& frame) {
    const auto property = frame.property(PropertyId::Transparency);
    const auto* const transparency = dynamic_cast<const FormatCodecTransparency*>(property.get());
    // Not initialised: it is read only after `getPaletteAlpha` has returned true. The index stays
    // in range because `paletteOf` refuses more than 256 entries.
    std::uint8_t alpha[256];
    if (!transparency || !transparency->getPaletteAlpha(alpha)) return;
    for (std::size_t i = 0; i < entries.size(); ++i)
        entries[i] = (entries[i] & 0xFFFFFF) | std::uint32_t(alpha[i]) << 24;
}

// A cast of null gives null, so a missing property and one of another type both mean no alpha
// channel. So does a transparency of any other kind.
bool hasAlphaChannel(const ReadImageFileFrameInterface& frame) {
    const auto property = frame.property(PropertyId::Transparency);
    const auto* const transparency = dynamic_cast<const FormatCodecTransparency*>(property.get());
    return transparency && transparency->kind() == TransparencyKind::AlphaChannel;
}

// Only the value 1 means blue first; a missing property or any other value gives red first.
ChannelOrder orderOf(const ReadImageFileFrameInterface& frame) {
    const auto property = frame.property(PropertyId::ChannelOrder);
    const auto* const order = dynamic_cast<const FormatCodecChannelOrderProperty*>(property.get());
    return order && order->order() == 1 ? ChannelOrder::BlueFirst : ChannelOrder::RedFirst;
}

std::unique_ptr<DataModel> packedModel(const ReadImageFileFrameInterface& frame) {
    const PackedLayout layout = frame.modelVariant();
    if (frame.dataType() != SampleFormat::Packed ||
        (layout != PackedLayout::Rgb555 && layout != PackedLayout::Rgb565))
        refuse(DescriptorFailure::InvalidFrame);
    // Three times 5 bits leave one of 16 over for alpha. A frame that reports 15 bits has none,
    // and 5-6-5 uses up all 16.
    const bool hasAlpha = layout == PackedLayout::Rgb555 && frame.bitsPerPixel() == 16;
    return std::make_unique<RgbModel5b>(hasAlpha, orderOf(frame), layout);
}

// Builds the model that describes the frame's rows. It can throw InvalidFrame, for a palette that
// is too long or an unsuitable packed layout, so `selectFrame` calls it before it changes
// anything.
std::unique_ptr<DataModel> modelOf(const ReadImageFileFrameInterface& frame) {
    const std::uint32_t bits = frame.bitsPerPixel();
    // Bits beyond those of the colours are taken as alpha: 64 bits against 48 is enough. With no
    // bits to spare the frame's transparency property decides.
    const auto hasAlpha = [&](std::uint32_t colorBits) { return bits > colorBits || hasAlphaChannel(frame); };
    switch (frame.modelKind()) {
    case ModelKind::Rgb:
        return std::make_unique<RgbModel>(0, orderOf(frame), frame.pixelSizeCode(), bits);
    case ModelKind::Palette: {
        std::vector<std::uint32_t> entries = paletteOf(frame);
        setPaletteAlpha(entries, frame);
        // The number of entries comes from the palette and may be smaller than the bits per pixel
        // allow.
        return std::make_unique<RgbPaletteModel>(int(bits), int(entries.size()), entries.data());
    }
    case ModelKind::Gray:
        return std::make_unique<RgbGrayModel>();
    case ModelKind::Bitonal: {
        std::vector<std::uint32_t> entries = paletteOf(frame);
        if (entries.empty()) entries = {0xFFFFFFFF, 0xFF000000}; // in a file a set bit is black
        return std::make_unique<BitonalModel>(int(entries.size()), entries.data());
    }
    case ModelKind::Rgb5:
        return packedModel(frame);
    case ModelKind::Rgb10:
        return std::make_unique<RgbModel10>(hasAlpha(30), orderOf(frame));
    case ModelKind::Rgb16i:
        return std::make_unique<RgbModel16i>(hasAlpha(48), orderOf(frame));
    case ModelKind::Rgb16f:
        return std::make_unique<RgbModel16f>(hasAlpha(48), orderOf(frame));
    case ModelKind::Rgb32f:
        return std::make_unique<RgbModel32f>(hasAlpha(96), orderOf(frame));
    case ModelKind::Gray16i:
        return std::make_unique<RgbGrayModel16i>(frame.dataType(), int(bits));
    case ModelKind::Gray16f:
        return std::make_unique<RgbGrayModel16f>();
    case ModelKind::Gray32f:
        return std::make_unique<RgbGrayModel32f>();
    case ModelKind::Gray32i:
        return std::make_unique<RgbGrayModel32i>(frame.dataType(), int(bits));
    // A kind without a case is not refused: it gets a plain model with the frame's own sample
    // format and pixel size.
    default:
        return std::make_unique<DataModel>(frame.dataType(), frame.pixelSizeCode(), bits);
    }
}

// Turns a codec's iterator, which stands on a current row, into a provider that hands out the next
// one. Region and output size must be set on the iterator before it comes here, because the
// constructor reads the size and calls `begin`. The model is cloned, so the provider does not
// depend on the descriptor, which may select another frame or be destroyed.
class ReadRowProviderImp : public RowProviderInterface {
public:
    ReadRowProviderImp(std::shared_ptr<ReadImageFileInterface> file,
                       std::shared_ptr<ReadImageFileFrameInterface> frame,
                       std::unique_ptr<RowIteratorInterface> rows, const DataModel& model,
                       std::shared_ptr<std::atomic<bool>> metDamage)
        : m_metDamage(std::move(metDamage)), m_file(std::move(file)), m_frame(std::move(frame)),
          m_rows(std::move(rows)), m_model(model.clone()), m_size{m_rows->width(), m_rows->height()},
          m_rowBytes(int(RowProviderInterface::rowBytes())), m_rowsLeft(m_size.height) {
        // A codec may deliver more bytes than a row has in this library.
        if (m_rows->rowBytes() > m_rowBytes) m_wideRow.resize(m_rows->rowBytes());
        m_rows->begin();
    }
    // The body runs before the members are destroyed, so iterator, frame and file all still exist
    // when `end` is called.
    ~ReadRowProviderImp() override { m_rows->end(); }

    void nextRow(DataBuffer& row) override {
        // Past the last row the caller's buffer is left as it is.
        if (m_rowsLeft == 0) return;
        // The codec writes its whole row into the buffer of its own, and only the part that
        // belongs to the pixels goes on. Written directly, the surplus would run past the
        // `m_rowBytes` bytes expected of the caller's row.
        if (m_wideRow.size() > 0) {
            m_rows->copyRow(m_wideRow);
            std::memcpy(row.data(), m_wideRow.data(), std::size_t(m_rowBytes));
        } else {
            m_rows->copyRow(row);
        }
        // The bits behind the last pixel are 0: filters look at whole bytes, writers save them.
        if (m_model->hasPixelSizeCode(PixelSize::Bits1))
            clearTrailingBits(row.data(), std::size_t(m_size.width));
        // Asked while the iterator still stands on the row just copied. The flag is only ever set,
        // so one damaged row marks the descriptor and its copies for good.
        if (m_rows->isDamaged()) *m_metDamage = true;
        // The iterator is not moved past its end: an image of 3 rows takes three copies but two
        // steps.
        if (--m_rowsLeft > 0) m_rows->nextRow();
    }
    int rowsLeft() const override { return m_rowsLeft; }
    Size2i size() const override { return m_size; }
    const DataModel* dataModel() const override { return m_model.get(); }

private:
    const std::shared_ptr<std::atomic<bool>> m_metDamage;
    // The iterator goes first, the file last.
    const std::shared_ptr<ReadImageFileInterface> m_file;
    const std::shared_ptr<ReadImageFileFrameInterface> m_frame;
    const std::unique_ptr<RowIteratorInterface> m_rows;
    const std::unique_ptr<DataModel> m_model;
    // Members are initialised in the order of their declaration, so `m_rows` must stay above this
    // one, which asks it for width and height.
    const Size2i m_size;
    const int m_rowBytes;
    int m_rowsLeft;
    DataBuffer m_wideRow;
};

} // namespace

// The codec is sought for the resolved target, so a descriptor of one image finds the codec of
// that image. `m_file` keeps the specifier as it was given. An empty path is refused without
// asking the session.
FileReadDescriptor::FileReadDescriptor(const FileSpecifier& file, ReadArgument* argument)
    : m_file(file), m_argument(argument) {
    ImageFormatCodec* codec = nullptr;
    if (!file.path().isEmpty()) PICTORSession::instance().findCodec(Target(file).file, codec);
    if (!codec) refuse(DescriptorFailure::NoCodec);
    m_codec = codec;
    openFile();
}

// The codec is taken at its word, with no test of the file's format. A missing codec is reported
// as CannotOpen here, not as NoCodec.
FileReadDescriptor::FileReadDescriptor(const FileSpecifier& file, const ImageFormatCodec* codec,
                                       ReadArgument* argument)
    : m_file(file), m_codec(codec), m_argument(argument) {
    if (file.path().isEmpty()) refuse(DescriptorFailure::NoCodec);
    if (!codec) refuse(DescriptorFailure::CannotOpen);
    openFile();
}

// Looked up anew at each opening, so a file that is reopened after `close` gets the argument the
// session has by then.
ReadArgument* FileReadDescriptor::readArgument() const {
    return m_argument ? m_argument : PICTORSession::instance().readArgument();
}

void FileReadDescriptor::openFile() {
    const Target target(m_file);
    requireOpened([&] {
        // Must be set before `selectFrame`, which would otherwise open the file by itself through
        // `openFrame`.
        m_readFile = m_codec->openRead(target.file, readArgument());
        return m_readFile && selectFrame(int(target.frame));
    });
}

FileReadDescriptor::FileReadDescriptor(DataStreamInterface* stream, const ImageFormatCodec* codec)
    : m_codec(codec), m_stream(true) {
    // The codec must both announce the feature and implement the interface. A null codec fails the
    // first test and ends as NoStreams too.
    const auto* const streaming = codec && codec->supportsFeature(StreamingFeature)
                                      ? dynamic_cast<const ImageFormatCodecStreamingInterface*>(codec)
                                      : nullptr;
    if (!streaming) refuse(DescriptorFailure::NoStreams);
    requireOpened([&] {
        m_readFile = streaming->openRead(stream);
        return m_readFile && selectFrame(0);
    });
}

// The copy gets a file, a frame and a model of its own, so that another thread can use it; only
// the damage flag is shared.
FileReadDescriptor::FileReadDescriptor(const FileReadDescriptor& other)
    : m_file(other.m_file), m_codec(other.m_codec), m_argument(other.m_argument),
      m_metDamage(other.m_metDamage) {
    if (other.m_stream) refuse(DescriptorFailure::InvalidFrame);
    // The frame index stays -1, so `openFrame` finds no frame for the copy until `selectFrame` is
    // called.
    if (!other.m_readFile) return; // a closed file stays closed, without a frame
    requireOpened([&] {
        m_readFile = m_codec->reopenRead(*other.m_readFile, readArgument());
        return m_readFile && selectFrame(other.m_frameIndex);
    });
}

FileReadDescriptor::~FileReadDescriptor() = default;

FileTest FileReadDescriptor::testFile(const FileSpecifier& file, ImageFormatCodec** codec) {
    *codec = nullptr;
    if (file.path().isEmpty()) return FileOfOtherFormat;
    const PICTORSession& session = PICTORSession::instance();
    const Target target(file);
    // Only a plain file is tested for readability; the other kinds of specifier go straight to the
    // search for a codec.
    if (target.file.kind() == FileSpecifier::file && !session.isReadableFile(target.file))
        return FileOfOtherFormat;
    return session.findCodec(target.file, *codec);
}

// Frame index and model stay, so `openFrame` can fetch the same frame again and `dataModel` goes
// on answering. Row providers hold their own shares of file and frame and are not disturbed.
void FileReadDescriptor::close() {
    if (m_stream) return; // nobody could open it again
    m_frame.reset();
    m_readFile.reset();
}

bool FileReadDescriptor::isFileValid() const { return m_readFile && m_readFile->fileCount() > 0; }

FileSpecifier FileReadDescriptor::fileSpecifierOfFile() const {
    return m_readFile ? m_readFile->fileSpecifier() : FileSpecifier();
}

// Fetches only what is missing, so calling it before each question costs little. The frame comes
// from `m_frameIndex`, not from the target, so a frame selected later survives `close`. A codec's
// exception ends as null, which callers treat as having no frame; a SystemException passes
// through. A stream is never reopened here, because `close` leaves it open.
ReadImageFileFrameInterface* FileReadDescriptor::openFrame() const {
    try {
        if (!m_readFile) m_readFile = m_codec->openRead(Target(m_file).file, readArgument());
        if (m_readFile && !m_frame && m_frameIndex >= 0) m_frame = m_readFile->frame(m_frameIndex);
    } catch (SystemException*) {
        throw;
    } catch (PICTORException* exception) {
        const OwnedPictorException owned(exception); // the file was changed while it was closed
    }
    return m_frame.get();
}

// All that can fail comes before the first member changes, so frame, model and index always belong
// together, even when `modelOf` throws.
bool FileReadDescriptor::selectFrame(int index) {
    openFrame();
    if (!m_readFile || index < 0 || index >= m_readFile->frameCount()) return false;
    // The model was built when this frame was selected, so it remains to check that `openFrame`
    // could fetch the frame.
    if (index == m_frameIndex) return m_frame != nullptr;
    std::shared_ptr<ReadImageFileFrameInterface> frame = m_readFile->frame(index);
    if (!frame) return false;
    int height, width;
    frame->getSize(height, width);
    // A frame for which `imageBytes` gives 0 is turned down like one that is missing.
    if (imageBytes(width, height, 1) == 0) return false;
    m_model = modelOf(*frame);
    m_frame = std::move(frame);
    m_frameIndex = index;
    return true;
}

// Needs the selected frame as well: the result is 0 when the file opens but that frame does not.
int FileReadDescriptor::frameCount() const { return openFrame() ? m_readFile->frameCount() : 0; }

Size2i FileReadDescriptor::size() const {
    Size2i size;
    if (const auto* const frame = openFrame()) frame->getSize(size.height, size.width);
    return size;
}

Size2i FileReadDescriptor::orientedSize() const { return Pictor::orientedSize(size(), orientation()); }

Orientation FileReadDescriptor::orientation() const {
    const auto* const frame = openFrame();
    return frame ? frame->orientation() : Orientation::TopLeft;
}

std::unique_ptr<FormatCodecPropertySetIterator> FileReadDescriptor::properties() const {
    const auto* const frame = openFrame();
    return frame ? frame->properties() : nullptr;
}

std::unique_ptr<FormatCodecPropertyInterface> FileReadDescriptor::property(const StringBuffer& name) const {
    const auto* const frame = openFrame();
    return frame ? frame->property(name) : nullptr;
}

std::unique_ptr<FormatCodecPropertyInterface> FileReadDescriptor::property(int id) const {
    const auto* const frame = openFrame();
    return frame ? frame->property(id) : nullptr;
}

bool FileReadDescriptor::supportsAccess(FrameAccess access) const {
    const auto* const frame = openFrame();
    return frame && frame->supportsAccess(access);
}

// The order is the ranking: a stream is reported as such whatever its frame supports, and
// subsampling goes before tiles.
AccessKind FileReadDescriptor::accessKind() const {
    if (m_stream) return AccessKind::Stream;
    if (supportsAccess(FrameAccess::SubSampling)) return AccessKind::SubSampling;
    return supportsAccess(FrameAccess::Tiles) ? AccessKind::Tiles : AccessKind::Rows;
}

DirectTileReadInterface* FileReadDescriptor::tileReader() const {
    // `supportsAccess` has to run first, because it fills `m_frame` when the file was closed.
    return supportsAccess(FrameAccess::Tiles) ? dynamic_cast<DirectTileReadInterface*>(m_frame.get())
                                              : nullptr;
}

RowProviderPtr FileReadDescriptor::createRowProvider() const {
    auto* const frame = openFrame();
    return frame ? provideRows(frame->createRowIterator()) : nullptr;
}

// Lets the codec deliver a reduced size where it can and leaves the rest to the scale filter. The
// target is measured before the orientation, which is applied last to the scaled rows.
RowProviderPtr FileReadDescriptor::createScaledRowProvider(double scale, ResampleKernel kernel) const {
    if (!openFrame()) return nullptr;
    const Size2i stored = size();
    // Rounded down but kept at 1 or more: 3 lines at scale 0.1 give 0 and are raised to 1.
    const Size2i target{std::max(truncateToInt(stored.width * scale), 1),
                        std::max(truncateToInt(stored.height * scale), 1)};
    // The lower size is taken only if it is exactly the target; otherwise the codec delivers the
    // upper one and the filter goes on from there.
    Size2i lower, upper;
    RowProviderPtr rows = chooseSubSampling(stored, target, lower, upper)
                              ? subSampledRowProvider(stored, {0, 0}, lower == target ? lower : upper)
                              : createRowProvider();
    if (rows) rows = createScaleFilter(std::move(rows), target, kernel, {.useIntermediateScale = true});
    if (!rows || orientation() == Orientation::TopLeft) return rows;
    return std::make_unique<ReorientFilter>(std::move(rows), orientation());
}

RowProviderPtr FileReadDescriptor::regionRowProvider(const Size2i& regionSize, const Size2i& origin) const {
    return provideRegion<SubRegionRowIteratorInterface>(regionSize, origin, [](auto&) {});
}

RowProviderPtr FileReadDescriptor::subSampledRowProvider(const Size2i& regionSize, const Size2i& origin,
                                                         const Size2i& outputSize) const {
    return provideRegion<SubSamplingRowIteratorInterface>(
        regionSize, origin,
        [&](SubSamplingRowIteratorInterface& rows) { rows.setSubSampledSize(outputSize); });
}

bool FileReadDescriptor::chooseSubSampling(const Size2i& regionSize, const Size2i& requested, Size2i& lower,
                                           Size2i& upper) const {
    // A cast of null gives null, so a frame that cannot be opened counts as one without
    // subsampling, and both sizes stay untouched.
    auto* const sampling = dynamic_cast<SubSamplingInterface*>(openFrame());
    return sampling && sampling->chooseSubSampling(regionSize, requested, lower, upper);
}

// Call it after `openFrame` has returned a frame: that implies a valid index, which `selectFrame`
// sets only together with the model used here.
RowProviderPtr FileReadDescriptor::provideRows(std::unique_ptr<RowIteratorInterface> rows) const {
    if (!rows) return nullptr;
    return std::make_unique<ReadRowProviderImp>(m_readFile, m_frame, std::move(rows), *m_model, m_metDamage);
}

// Returns null when the codec's iterator lacks the wanted interface. `prepare` runs before the
// region is set, and the provider is made last, because its constructor reads the iterator's size
// and begins the iteration.
template <class Iterator, class Prepare>
RowProviderPtr FileReadDescriptor::provideRegion(const Size2i& size, const Size2i& origin,
                                                 Prepare prepare) const {
    auto* const frame = openFrame();
    std::unique_ptr<RowIteratorInterface> rows = frame ? frame->createRowIterator() : nullptr;
    auto* const region = dynamic_cast<Iterator*>(rows.get());
    if (!region) return nullptr;
    prepare(*region);
    region->setRegionStart(origin.height, origin.width);
    // The end is inclusive: 5 rows from row 10 on end at row 14. Row comes before column in these
    // calls.
    region->setRegionEnd(origin.height + size.height - 1, origin.width + size.width - 1);
    return provideRows(std::move(rows));
}

} // namespace Pictor
