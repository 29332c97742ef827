// An open image file: finds the codec, takes one frame, and reports its size, pixels and properties or hands
// out its rows. Make an Image of it to work with the pixels.
//
// The file is open only while needed: after `close` the next question opens it again. One thread uses a
// descriptor at a time; another thread takes a copy.
#pragma once

#include "Pictor/Pixels/Orientation.h"
#include "Pictor/Pixels/RowProvider.h"
#include "Pictor/Session/FileTest.h"
#include "Pictor/Session/StringBuffer.h"

#include <atomic>
#include <memory>

namespace Pictor {

class DataStreamInterface;
class DirectTileReadInterface;
class FormatCodecPropertyInterface;
class FormatCodecPropertySetIterator;
class ImageFormatCodec;
class ReadArgument;
class ReadImageFileFrameInterface;
class ReadImageFileInterface;
class RowIteratorInterface;
enum class ResampleKernel : unsigned;
enum class FrameAccess : int;

// The best way in which the pixels of a descriptor can be reached.
enum class AccessKind : int { Rows = 0, Tiles = 1, SubSampling = 2, Stream = 5 };

class FileReadDescriptor {
public:
    // Each throws FileDescriptorException when the file cannot be read: NoCodec when no codec knows it,
    // CannotOpen when its codec cannot open it, NoStreams when the codec does not read streams. Without a
    // read argument the session's is used;
    // one that is given must outlive the descriptor, its copies and the images made of it.
    explicit FileReadDescriptor(const FileSpecifier& file, ReadArgument* argument = nullptr);
    FileReadDescriptor(const FileSpecifier& file, const ImageFormatCodec* codec,
                       ReadArgument* argument = nullptr);
    // The stream stays the caller's and outlives the descriptor and its row providers.
    FileReadDescriptor(DataStreamInterface* stream, const ImageFormatCodec* codec);
    // Opens the file once more. Throws InvalidFrame for a descriptor on a stream.
    FileReadDescriptor(const FileReadDescriptor& other);
    FileReadDescriptor& operator=(const FileReadDescriptor&) = delete;
    ~FileReadDescriptor();

    // Sets `*codec` to the codec whose format the file has; to null with FileOfOtherFormat.
    static FileTest testFile(const FileSpecifier& file, ImageFormatCodec** codec);

    // A descriptor is its own representation.
    FileReadDescriptor* rep() { return this; }
    const FileReadDescriptor* rep() const { return this; }

    const FileSpecifier& fileSpecifier() const { return m_file; }
    const ImageFormatCodec* codec() const { return m_codec; }
    bool isFromStream() const { return m_stream; }
    // Of the file as its codec has it open; false and unset while it is closed.
    bool isFileValid() const;
    FileSpecifier fileSpecifierOfFile() const;

    int frameCount() const;
    int frameIndex() const { return m_frameIndex; }
    // False, and the old frame stays, when the file has no such frame.
    bool selectFrame(int index);

    // Without a frame: size 0 x 0, TopLeft, nothing else.
    Size2i size() const;
    // Width and height of the upright image.
    Size2i orientedSize() const;
    Orientation orientation() const;
    const DataModel* dataModel() const { return m_model.get(); }
    std::unique_ptr<FormatCodecPropertySetIterator> properties() const;
    std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const;
    std::unique_ptr<FormatCodecPropertyInterface> property(int id) const;

    bool supportsAccess(FrameAccess access) const;
    AccessKind accessKind() const;
    // Null unless the frame supports FrameAccess::Tiles. Valid until the frame is closed or changed.
    DirectTileReadInterface* tileReader() const;

    // Rows as stored, before the orientation. They stay readable when the descriptor is closed or destroyed.
    // Null when the frame cannot be read.
    RowProviderPtr createRowProvider() const;
    // The upright frame at `scale` times its size, one pixel at least. Null when the frame cannot be read,
    // and where `createScaleFilter` returns null.
    RowProviderPtr createScaledRowProvider(double scale, ResampleKernel kernel) const;
    // The frame must support FrameAccess::Regions. Of 1-bit pixels the region may begin up to 7 pixels
    // earlier, at a whole byte: the provider's size tells.
    RowProviderPtr regionRowProvider(const Size2i& regionSize, const Size2i& origin) const;

    // These two need FrameAccess::SubSampling: the sizes nearest to the request that the frame delivers by
    // itself, and a region delivered at one of them.
    bool chooseSubSampling(const Size2i& regionSize, const Size2i& requested, Size2i& lower,
                           Size2i& upper) const;
    RowProviderPtr subSampledRowProvider(const Size2i& regionSize, const Size2i& origin,
                                         const Size2i& outputSize) const;

    // Whether a row read so far, through this descriptor or a copy of it, lacked pixels that a fill value
    // replaced.
    bool hasMetDamage() const { return *m_metDamage; }
    // For whoever finds that the tile reader fails.
    void noteDamage() const { *m_metDamage = true; }

    void close();

private:
    ReadArgument* readArgument() const;
    void openFile();
    ReadImageFileFrameInterface* openFrame() const;
    RowProviderPtr provideRows(std::unique_ptr<RowIteratorInterface> rows) const;
    template <class Iterator, class Prepare>
    RowProviderPtr provideRegion(const Size2i& size, const Size2i& origin, Prepare prepare) const;

    FileSpecifier m_file;
    const ImageFormatCodec* m_codec = nullptr;
    ReadArgument* m_argument = nullptr;
    bool m_stream = false;
    int m_frameIndex = -1;
    std::unique_ptr<DataModel> m_model;
    std::shared_ptr<std::atomic<bool>> m_metDamage = std::make_shared<std::atomic<bool>>(false);
    // Shared with the row providers. The frame is declared last: it must go before its file.
    mutable std::shared_ptr<ReadImageFileInterface> m_readFile;
    mutable std::shared_ptr<ReadImageFileFrameInterface> m_frame;
};

using FileReadDescriptorRep = FileReadDescriptor;

} // namespace Pictor
