// Writes one image: choose the codec, the target, the size and data model, then the properties, and hand over
// the rows.
#pragma once

#include "Pictor/Pixels/RowProvider.h"
#include "Pictor/Session/StringBuffer.h"

#include <memory>

namespace Pictor {

class DataStreamInterface;
class FileReadDescriptor;
class FormatCodecPropertyInterface;
class FormatCodecPropertySetIterator;
class ImageFormatCodec;
class WriteImageFileFrameInterface;
class WriteImageFileInterface;

class FileWriteDescriptor {
public:
    explicit FileWriteDescriptor(const ImageFormatCodec* codec);
    FileWriteDescriptor(const FileWriteDescriptor&) = delete;
    FileWriteDescriptor& operator=(const FileWriteDescriptor&) = delete;
    ~FileWriteDescriptor();

    // Whether the codec can store such an image. It does not check that a palette for PCX has 256 colors. For
    // RGB with blue first see ImageFormatCodec::canWrite.
    static bool canWrite(const ImageFormatCodec* codec, const DataModel& model, const Size2i& size);

    const ImageFormatCodec* codec() const { return m_codec; }
    const FileSpecifier& fileSpecifier() const { return m_target; }
    // The file must not exist yet: write under a new name, then rename. False when the codec refuses the
    // target.
    bool setFileSpecifier(const FileSpecifier& file);
    // The name that the file will be renamed to. Side-cars are written under that name at once. Call it
    // before `createImageFrame`.
    void setFinalFileSpecifier(const FileSpecifier& file);
    // The stream stays the caller's. Throws FileDescriptorException* (NoCodec) when the codec does not write
    // streams.
    void setOutputStream(DataStreamInterface* stream);

    // Leaves no frame when the codec cannot store the image.
    void createImageFrame(const DataModel& model, const Size2i& size);
    bool isFrameValid() const;
    // Copies of the properties that the frame can write, null without a frame. Some formats always return the
    // defaults, whatever was set.
    std::unique_ptr<FormatCodecPropertySetIterator> properties() const;
    std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const;
    std::unique_ptr<FormatCodecPropertyInterface> property(int id) const;
    // Returns false when the format cannot store it, but may accept a property of another format and ignore
    // it: change one that `property` returned. A placement that the file cannot hold goes to a side-car.
    bool setProperty(const FormatCodecPropertyInterface& property);
    // All or none: false when the frame refuses one of them.
    bool copyProperties(const FileReadDescriptor& source);

    // Above 0 when the image was written. Failures of the codec and of the disk are thrown.
    int writeRows(RowProviderPtr rows);

    void close();

private:
    const ImageFormatCodec* m_codec;
    FileSpecifier m_target;
    FileSpecifier m_finalTarget;
    std::unique_ptr<WriteImageFileInterface> m_file;
    std::unique_ptr<WriteImageFileFrameInterface> m_frame;
    bool m_isInverted = false; // bits have to be complemented
};

} // namespace Pictor
