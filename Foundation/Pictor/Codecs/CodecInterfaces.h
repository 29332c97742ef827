// What every image file format offers: a codec recognises its files and opens them; a read file has frames, a
// frame describes one image and hands out its rows; a write file takes a frame description and pulls the rows
// to store. FileReadDescriptor and FileWriteDescriptor drive these; call them directly only to add a format.
#pragma once

#include "Pictor/Pixels/DataModel.h"
#include "Pictor/Pixels/Orientation.h"
#include "Pictor/Session/FileTest.h"

#include <cstdint>
#include <memory>

namespace Pictor {

class DataBuffer;
class DataStreamInterface;
class FileSpecifier;
class FormatCodecPropertyInterface;
class FormatCodecPropertySetIterator;
class ImageFormatCodec;
class StringBuffer;

// An object that the session hands to every file test and opening, so that codecs can find companion files
// through it.
class ReadArgument {
public:
    virtual ~ReadArgument() = default;
};

// Bits of ImageFormatCodec::accessModes.
namespace CodecAccess {
enum : unsigned { Reads = 1, Writes = 2 };
}

// The only codec feature that the library asks for: the codec is an ImageFormatCodecStreamingInterface too.
inline constexpr int StreamingFeature = 6;

// The ways in which a frame can be read.
enum class FrameAccess : int {
    Rows = 0,        // whole rows from the top; every frame has it
    Tiles = 1,       // the frame is a DirectTileReadInterface
    Regions = 2,     // its row iterators are SubRegionRowIteratorInterface
    SubSampling = 3, // they are SubSamplingRowIteratorInterface, and the frame is a SubSamplingInterface
};

// Call begin, then copyRow and nextRow for each row (no nextRow after the last one), then end. In a row of
// bits a set one is black, whatever the file has, unless neither colour is.
class RowIteratorInterface {
public:
    virtual ~RowIteratorInterface() = default;
    virtual int rowBytes() const = 0;
    // The buffer has room for rowBytes at least.
    virtual void copyRow(DataBuffer& row) = 0;
    // False asks the caller to stop.
    virtual bool nextRow() = 0;
    virtual int height() const = 0;
    virtual int width() const = 0;
    virtual void begin() = 0;
    virtual void end() = 0;
};

// Delivers a part of the frame, at first the whole. Start and end are both inside the region and are clamped
// to the frame.
class SubRegionRowIteratorInterface : public RowIteratorInterface {
public:
    virtual void resetRegion() = 0;
    virtual void setRegionStart(int row, int column) = 0;
    virtual void getRegionStart(int& row, int& column) const = 0;
    virtual void setRegionEnd(int row, int column) = 0;
    virtual void getRegionEnd(int& row, int& column) const = 0;
};

class SubSamplingRowIteratorInterface : public SubRegionRowIteratorInterface {
public:
    // Delivers the region reduced to this size.
    virtual void setSubSampledSize(const Size2i& size) = 0;
    virtual void clearSubSampling() = 0;
};

class DirectTileReadInterface {
public:
    virtual ~DirectTileReadInterface() = default;
    // The edge length of the frame's tiles when they are square, else 0.
    virtual int tileSize() const = 0;
    virtual bool readTile(int tileRow, int tileColumn, unsigned char* buffer) = 0;
};

class SubSamplingInterface {
public:
    virtual ~SubSamplingInterface() = default;
    // The nearest sizes that the format can deliver, one not above the wanted size and one not below it.
    virtual bool chooseSubSampling(const Size2i& full, const Size2i& wanted, Size2i& atOrBelow,
                                   Size2i& atOrAbove) = 0;
};

class ReadImageFileFrameInterface {
public:
    virtual ~ReadImageFileFrameInterface() = default;
    virtual bool supportsAccess(FrameAccess access) const = 0;
    virtual int frameIndex() const = 0;
    // Rows and columns as delivered, before the orientation is applied.
    virtual void getSize(int& height, int& width, int& depth) const {
        getSize(height, width);
        depth = 1;
    }
    virtual void getSize(int& height, int& width) const = 0;
    virtual ModelKind modelKind() const = 0;
    virtual PixelSize pixelSizeCode() const = 0;
    virtual std::uint32_t bitsPerPixel() const = 0;
    // How the samples are numbers, and a variant within the model kind: DataModel's sampleFormat and layout.
    virtual SampleFormat dataType() const = 0;
    virtual PackedLayout modelVariant() const = 0;
    virtual Orientation orientation() const = 0;
    virtual int paletteSize() const = 0;
    // Copies that many red, green, blue triples.
    virtual void getPalette(int count, unsigned char* colors) const = 0;
    // Null when the frame cannot be read. The frame must outlive the iterator.
    virtual std::unique_ptr<RowIteratorInterface> createRowIterator() = 0;
    virtual bool isTiled(int count, const int* acceptedSizes) const = 0;
    virtual std::unique_ptr<FormatCodecPropertySetIterator> properties() const = 0;
    virtual std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const = 0;
    virtual std::unique_ptr<FormatCodecPropertyInterface> property(int id) const = 0;
};

class ReadImageFileInterface {
public:
    virtual ~ReadImageFileInterface() = default;
    virtual const ImageFormatCodec* codec() const = 0;
    // Unset when the image comes from a stream.
    virtual const FileSpecifier& fileSpecifier() const = 0;
    virtual int fileCount() const = 0;
    // File 0 is the main one, the others are its companions.
    virtual FileSpecifier& fileSpecifier(FileSpecifier& file, int index) const = 0;
    virtual int frameCount() const = 0;
    // The read file must outlive its frames.
    virtual std::unique_ptr<ReadImageFileFrameInterface> frame(int index) = 0;
};

// Describes the image to write. Set the model kind first: it chooses the defaults of the rest.
class WriteImageFileFrameInterface {
public:
    virtual ~WriteImageFileFrameInterface() = default;
    virtual void setSize(int height, int width) = 0;
    virtual void setModelKind(ModelKind kind) = 0;
    // The bits that one pixel of the delivered rows occupies, and those of them that carry data.
    virtual void setPixelSizeBits(int bits) = 0;
    virtual void setBitsPerPixel(int bits) = 0;
    virtual void setPaletteSize(int count) = 0;
    // As many red, green, blue triples as the palette size.
    virtual void setPalette(const unsigned char* colors) = 0;
    virtual std::unique_ptr<FormatCodecPropertySetIterator> properties() const = 0;
    virtual std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const = 0;
    virtual std::unique_ptr<FormatCodecPropertyInterface> property(int id) const = 0;
    // Keeps a copy; false when the format cannot store it.
    virtual bool setProperty(const FormatCodecPropertyInterface& property) = 0;
    virtual void resetProperties() = 0;
    virtual bool isComplete() const = 0;
};

class WriteImageFileInterface {
public:
    virtual ~WriteImageFileInterface() = default;
    virtual std::unique_ptr<WriteImageFileFrameInterface> createFrame() = 0;
    virtual const ImageFormatCodec* codec() const = 0;
    // The target must not exist yet: an existing file is never written over.
    virtual bool setFileSpecifier(const FileSpecifier& file) = 0;
    virtual const FileSpecifier& fileSpecifier() const = 0;
    virtual bool isValid() const = 0;
    virtual FileSpecifier& fileSpecifier(FileSpecifier& file) const = 0;
    // Pulls every row and stores the frame. 1 or more: written. Below 1: refused, nothing was written. Throws
    // FormatCodecException for arguments that do not fit, and FileIOException when the bytes did not reach
    // the file.
    virtual int writeFrame(WriteImageFileFrameInterface* frame, RowIteratorInterface* rows) = 0;
};

// One codec serves all files of its format from any thread, so it keeps no state.
class ImageFormatCodec {
public:
    virtual ~ImageFormatCodec() = default;
    virtual void getVersion(int& a, int& b, int& c, int& d, int& e) const = 0;
    virtual void getApiVersion(int& major, int& minor) const = 0;
    virtual unsigned accessModes() const = 0;
    virtual bool canCreateFile(const FileSpecifier& file) const = 0;
    // True when testFile may accept files of other formats; such codecs are asked last.
    virtual bool hasWeakSignature() const = 0;
    virtual bool isMultiFile() const = 0;
    virtual int frameRelation() const = 0;
    virtual bool supportsFeature(int feature) const = 0;
    // With id 0 the codec's own properties are meant, which are told apart by name.
    virtual bool supportsProperty(int id, const StringBuffer* name) const = 0;
    virtual int fileExtensionCount() const = 0;
    virtual bool fileExtension(int index, StringBuffer& text) const = 0;
    virtual bool formatName(StringBuffer& text) const = 0;
    virtual bool formatDescription(StringBuffer& text) const = 0;
    virtual void creditsText(StringBuffer& text) const = 0;
    virtual FileTest testFile(const FileSpecifier& file, ReadArgument* argument) const = 0;
    virtual bool canWrite(const DataModel& model, const Size2i& size) const = 0;
    virtual std::unique_ptr<ReadImageFileInterface> openRead(const FileSpecifier& file,
                                                             ReadArgument* argument) const = 0;
    virtual std::unique_ptr<ReadImageFileInterface> openRead(const FileSpecifier& file) const = 0;
    virtual std::unique_ptr<WriteImageFileInterface> createWriteFile() const = 0;
    // Opens once more the file that another read file has open; null when that one reads a stream.
    virtual std::unique_ptr<ReadImageFileInterface> reopenRead(const ReadImageFileInterface& other,
                                                               ReadArgument* argument) const = 0;
    // The extension comes in lower case, with or without its dot; only its first three letters count.
    virtual bool matchesExtension(const char* extension) const = 0;
};

// A second base of the codecs that support StreamingFeature. The stream stays the caller's.
class ImageFormatCodecStreamingInterface {
public:
    virtual ~ImageFormatCodecStreamingInterface() = default;
    virtual std::unique_ptr<ReadImageFileInterface> openRead(DataStreamInterface* stream) const = 0;
    virtual std::unique_ptr<WriteImageFileInterface> createWriteFile(DataStreamInterface* stream) const = 0;
};

// Asked before a codec is registered with the session, which takes major version 7 only.
class FormatCodecApiVersionInterface {
public:
    virtual ~FormatCodecApiVersionInterface() = default;
    virtual int majorVersion() const = 0;
    virtual int minorVersion() const = 0;
};

} // namespace Pictor
