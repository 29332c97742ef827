// What every image file format offers: a codec recognises its files and opens them; a read file has frames, a
// frame describes one image and hands out its rows; a write file takes a frame description and pulls the rows
// to store. FileReadDescriptor and FileWriteDescriptor drive these. A new format does not implement them from
// nothing, but derives from the bases in this folder: start at CodecBase.h.
//
// A codec is shared by all threads. Everything that it makes is used by one thread at a time.
#pragma once

#include "Pictor/Codecs/Streams/ReadArgument.h"
#include "Pictor/Pixels/DataModel.h"
#include "Pictor/Pixels/Orientation.h"
#include "Pictor/Session/FileTest.h"

#include <cstdint>
#include <memory>

namespace Pictor {

class DataBuffer;
class DataStreamInterface;
class FormatCodecPropertyInterface;
class FormatCodecPropertySetIterator;

// Bits of ImageFormatCodec::accessModes.
namespace CodecAccess {
enum : unsigned { Reads = 1, Writes = 2 };
}

// The only codec feature that the library asks for: the codec is an ImageFormatCodecStreamingInterface too.
inline constexpr int StreamingFeature = 6;

// What the frames of one file have to do with each other.
enum class FrameRelation : int { Independent = 0, TextureLevels = 2 };

// The ways in which a frame can be read.
enum class FrameAccess : int {
    Rows = 0,        // whole rows from the top; every frame has it
    Tiles = 1,       // the frame is a DirectTileReadInterface
    Regions = 2,     // its row iterators are SubRegionRowIteratorInterface
    SubSampling = 3, // they are SubSamplingRowIteratorInterface, and the frame is a SubSamplingInterface
};

// Call begin, then copyRow and nextRow for each row (no nextRow after the last one), then end.
//
// Pixels are laid out as the frame's model says: RGB of 8 bits takes four bytes, a palette index one. In a
// row of bits the first pixel is the highest bit, and a set bit has the frame's second color, normally black.
class RowIteratorInterface {
public:
    virtual ~RowIteratorInterface() = default;
    virtual int rowBytes() const = 0;
    // Writes every pixel of the current row, also when the file is damaged; does not advance. The buffer has
    // room for `rowBytes` and for a row of the model. May throw PICTORException*.
    virtual void copyRow(DataBuffer& row) = 0;
    // Returns false to ask the caller to stop: a writer does, a reader goes on to the last row. May throw.
    virtual bool nextRow() = 0;
    // Of what is delivered: the frame, its region, or the reduced region.
    virtual int height() const = 0;
    virtual int width() const = 0;
    // Goes to the first row. May throw.
    virtual void begin() = 0;
    // Frees what reading took. It is called from destructors and must not throw.
    virtual void end() = 0;
    // Whether the file has lacked pixels since `begin`, so that a fill value stands in for them.
    virtual bool isDamaged() const { return false; }
};

// Delivers a part of the frame, at first the whole. Start and end are both inside the region and are clamped
// to the frame; an end before the start leaves no rows. Set the region before `begin`.
class SubRegionRowIteratorInterface : public RowIteratorInterface {
public:
    virtual void resetRegion() = 0;
    // Of 1-bit pixels the column may be moved back to a whole byte.
    virtual void setRegionStart(int row, int column) = 0;
    virtual void getRegionStart(int& row, int& column) const = 0;
    virtual void setRegionEnd(int row, int column) = 0;
    virtual void getRegionEnd(int& row, int& column) const = 0;
};

class SubSamplingRowIteratorInterface : public SubRegionRowIteratorInterface {
public:
    // Delivers the region reduced to this size, which `chooseSubSampling` has offered.
    virtual void setSubSampledSize(const Size2i& size) = 0;
    virtual void clearSubSampling() = 0;
};

class DirectTileReadInterface {
public:
    virtual ~DirectTileReadInterface() = default;
    // The edge length of the frame's tiles when they are square, else 0.
    virtual int tileSize() const = 0;
    // Writes a whole tile, also at the image's edge: `tileSize` lines of `tileSize` pixels, from the top.
    // Returns false when pixels of the image are missing; the caller uses what is in the buffer all the same.
    virtual bool readTile(int tileRow, int tileColumn, unsigned char* buffer) = 0;
};

class SubSamplingInterface {
public:
    virtual ~SubSamplingInterface() = default;
    // The nearest sizes at which the format can deliver a region of size `full`, one not above the wanted
    // size and one not below it. Both are `full` when nothing smaller is wanted or can be had.
    virtual bool chooseSubSampling(const Size2i& full, const Size2i& wanted, Size2i& atOrBelow,
                                   Size2i& atOrAbove) = 0;
};

class ReadImageFileFrameInterface {
public:
    virtual ~ReadImageFileFrameInterface() = default;
    virtual bool supportsAccess(FrameAccess access) const = 0;
    // The frame's number as its codec counts; some formats of one frame say 1.
    virtual int frameIndex() const = 0;
    // Rows and columns as delivered, before the orientation is applied. Only a volume has a depth above 1.
    virtual void getSize(int& height, int& width, int& depth) const {
        getSize(height, width);
        depth = 1;
    }
    virtual void getSize(int& height, int& width) const = 0;
    virtual ModelKind modelKind() const = 0;
    // What a delivered pixel occupies, and how many of those bits carry data: 24 for RGB without alpha.
    virtual PixelSize pixelSizeCode() const = 0;
    virtual std::uint32_t bitsPerPixel() const = 0;
    // Becomes the DataModel's `sampleFormat`. A model's own `dataType` is another thing: a PixelType.
    virtual SampleFormat dataType() const = 0;
    // Becomes the DataModel's `layout`.
    virtual PackedLayout modelVariant() const = 0;
    virtual Orientation orientation() const = 0;
    // At most 256; 0 without a palette.
    virtual int paletteSize() const = 0;
    // Copies that many red, green, blue triples.
    virtual void getPalette(int count, unsigned char* colors) const = 0;
    // Returns null when the frame cannot be read. The frame must outlive the iterator. Several iterators may
    // be in use at once and must not disturb each other.
    virtual std::unique_ptr<RowIteratorInterface> createRowIterator() = 0;
    // Whether the file stores tiles. A format may insist on one of the `count` edge lengths.
    virtual bool isTiled(int count, const int* acceptedSizes) const = 0;
    // Copies of all properties, those of the file before those of its side-cars. Never null.
    virtual std::unique_ptr<FormatCodecPropertySetIterator> properties() const = 0;
    // A copy of the first property of that localized name, or of that PropertyId; null when there is none.
    virtual std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const = 0;
    virtual std::unique_ptr<FormatCodecPropertyInterface> property(int id) const = 0;
};

class ReadImageFileInterface {
public:
    virtual ~ReadImageFileInterface() = default;
    virtual const ImageFormatCodec* codec() const = 0;
    // Unset when the image comes from a stream.
    virtual const FileSpecifier& fileSpecifier() const = 0;
    // How many files make up the image, side-cars not counted; 0 when it cannot be used.
    virtual int fileCount() const = 0;
    // Sets and returns `file`. File 0 is the main one, the others are its companions.
    virtual FileSpecifier& fileSpecifier(FileSpecifier& file, int index) const = 0;
    virtual int frameCount() const = 0;
    // Returns null, or throws PICTORException*, when the frame cannot be read. The file may never have passed
    // `testFile`. The read file must outlive its frames; they live side by side, so they share no file
    // position and no current directory of a library.
    virtual std::unique_ptr<ReadImageFileFrameInterface> frame(int index) = 0;
};

// Describes the image to write. Set the model kind first: it chooses the defaults of the rest. A setter
// throws FormatCodecException* for what the format cannot store.
class WriteImageFileFrameInterface {
public:
    virtual ~WriteImageFileFrameInterface() = default;
    virtual void setSize(int height, int width) = 0;
    virtual void setModelKind(ModelKind kind) = 0;
    // The bits that one pixel of the delivered rows occupies, and those of them that carry data.
    virtual void setPixelSizeBits(int bits) = 0;
    virtual void setBitsPerPixel(int bits) = 0;
    // Matters only to a format that stores signed or floating-point samples as well as unsigned ones.
    virtual void setSampleFormat(SampleFormat /*format*/) {}
    virtual void setPaletteSize(int count) = 0;
    // As many red, green, blue triples as the palette size.
    virtual void setPalette(const unsigned char* colors) = 0;
    // Copies of the properties that can be set, with their defaults or current values; null when there is no
    // such one.
    virtual std::unique_ptr<FormatCodecPropertySetIterator> properties() const = 0;
    virtual std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const = 0;
    virtual std::unique_ptr<FormatCodecPropertyInterface> property(int id) const = 0;
    // Keeps a copy; returns false when the format cannot store it. A property of another format may be
    // ignored.
    virtual bool setProperty(const FormatCodecPropertyInterface& property) = 0;
    // Forgets all properties that were set.
    virtual void resetProperties() = 0;
    // Whether everything that `writeFrame` needs is set.
    virtual bool isComplete() const = 0;
};

class WriteImageFileInterface {
public:
    virtual ~WriteImageFileInterface() = default;
    // Returns null when the output is not usable.
    virtual std::unique_ptr<WriteImageFileFrameInterface> createFrame() = 0;
    virtual const ImageFormatCodec* codec() const = 0;
    // Returns false unless it is a path, and on a stream. The target must not exist yet: an existing file is
    // never written over.
    virtual bool setFileSpecifier(const FileSpecifier& file) = 0;
    // The name that the caller will give the target when it is written. Side-cars are named after it.
    virtual void setFinalFileSpecifier(const FileSpecifier& file) = 0;
    virtual const FileSpecifier& fileSpecifier() const = 0;
    // True in every codec.
    virtual bool isValid() const = 0;
    // Sets `file` to the target and returns it.
    virtual FileSpecifier& fileSpecifier(FileSpecifier& file) const = 0;
    // Pulls every row and stores the frame, then its side-cars. 1 or more: written, and the file is whole.
    // Below 1: refused or stopped, nothing was written. Throws FormatCodecException* for arguments that do
    // not fit, PICTORException* when the file cannot be made, and FileIOException* when bytes did not reach
    // it. When only a side-car fails, the image stays.
    virtual int writeFrame(WriteImageFileFrameInterface* frame, RowIteratorInterface* rows) = 0;
};

// One codec serves all files of its format from any thread, so it keeps no state.
class ImageFormatCodec {
public:
    virtual ~ImageFormatCodec() = default;
    // The codec's own version, most significant number first: for example 1, 0, 114, 0, 1. Only `minor`
    // differs between the codecs of this library.
    virtual void getVersion(int& major, int& minor, int& build, int& patch, int& revision) const = 0;
    // The version of these interfaces that the codec was built against. The session takes major version 7.
    virtual void getApiVersion(int& major, int& minor) const = 0;
    // Bits of CodecAccess.
    virtual unsigned accessModes() const = 0;
    // Whether a new file could be made at that path; false when one exists. Tries it, and removes it again.
    virtual bool canCreateFile(const FileSpecifier& file) const = 0;
    // True when testFile may accept files of other formats; such codecs are asked last.
    virtual bool hasWeakSignature() const = 0;
    // Whether one image may consist of several files.
    virtual bool isMultiFile() const = 0;
    virtual FrameRelation frameRelation() const = 0;
    // Features 0 to 5 mean nothing to this library; see StreamingFeature.
    virtual bool supportsFeature(int feature) const = 0;
    // Whether frames can carry a property of that PropertyId. With id 0 the codec's own properties are meant,
    // which are told apart by their localized name; otherwise `name` may be null.
    virtual bool supportsProperty(int id, const StringBuffer* name) const = 0;

    // Localized texts for people. A bool tells whether the text was found: without a text provider none is.
    virtual int fileExtensionCount() const = 0;
    virtual bool fileExtension(int index, StringBuffer& text) const = 0;
    virtual bool formatName(StringBuffer& text) const = 0;
    virtual bool formatDescription(StringBuffer& text) const = 0;
    virtual void creditsText(StringBuffer& text) const = 0;

    // Sees files of every format, and hostile ones: it reads little, and believes no size. The argument may
    // be null. A PICTORException* that escapes counts as FileOfOtherFormat.
    virtual FileTest testFile(const FileSpecifier& file, ReadArgument* argument) const = 0;
    // Whether an image of this model and size can be written as it is. An RgbModel with blue first is written
    // as if red came first: the two change places unless the caller exchanges them.
    virtual bool canWrite(const DataModel& model, const Size2i& size) const = 0;
    // A file that cannot be read gives null, a read file without frames, or a PICTORException*. The argument
    // may be null; otherwise it must outlive the read file.
    virtual std::unique_ptr<ReadImageFileInterface> openRead(const FileSpecifier& file,
                                                             ReadArgument* argument) const = 0;
    // The same without an argument.
    virtual std::unique_ptr<ReadImageFileInterface> openRead(const FileSpecifier& file) const = 0;
    // A write file without a target yet; null for a format that is only read.
    virtual std::unique_ptr<WriteImageFileInterface> createWriteFile() const = 0;
    // Opens once more the file that another read file has open; null when that one reads a stream.
    virtual std::unique_ptr<ReadImageFileInterface> reopenRead(const ReadImageFileInterface& other,
                                                               ReadArgument* argument) const = 0;
    // The extension comes in lower case, with or without its dot; only its first three letters count.
    virtual bool matchesExtension(const char* extension) const = 0;
};

// A second base of the codecs that support StreamingFeature. The stream stays the caller's and must outlive
// what is made on it. Streams have no side-cars.
class ImageFormatCodecStreamingInterface {
public:
    virtual ~ImageFormatCodecStreamingInterface() = default;
    // Returns null for a null stream.
    virtual std::unique_ptr<ReadImageFileInterface> openRead(DataStreamInterface* stream) const = 0;
    // Returns null for a format that is only read.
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
