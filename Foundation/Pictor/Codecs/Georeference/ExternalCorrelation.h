// A placement that lives in a small file beside its image, a side-car: what the world, resource and TAB files
// share. Codecs do not use these classes one by one, but through SideCars.h.
#pragma once

#include "Pictor/Codecs/Georeference/Correlation.h"
#include "Pictor/Codecs/Streams/ReadArgument.h"

#include <string_view>

namespace Pictor {

class FormatCodecExternalCorrelationInterface {
public:
    virtual ~FormatCodecExternalCorrelationInterface() = default;
    virtual std::unique_ptr<FormatCodecPropertyInterface> clone() const = 0;

    // The side-car's path, its folder, its name without folder and extension, and its extension with the dot.
    virtual void sideCarFile(FileSpecifier& file) const = 0;
    virtual void directory(FileSpecifier& directory) const = 0;
    virtual void sideCarName(StringBuffer& name) const = 0;
    virtual void sideCarExtension(StringBuffer& extension) const = 0;
    // These two choose where the side-car will be written. A folder or an extension in `name` is dropped; the
    // path of `directory` ends with its separator.
    virtual void setSideCarName(const StringBuffer& name) = 0;
    virtual void setDirectory(const FileSpecifier& directory) = 0;

    // Needs the extent. Never throws: whatever fails leaves the correlation invalid.
    virtual void readSideCar() = 0;
    // Needs the extent and the bits per pixel. Replaces an older side-car; when that fails it throws
    // FileIOException* and leaves the older one as it was.
    virtual void writeSideCar() = 0;

    // What the side-car has to know of its image.
    virtual void setMode(ModelKind kind) = 0;
    virtual void setImageExtent(std::uint32_t rows, std::uint32_t columns) = 0;
    virtual void setBitsPerPixel(std::uint32_t bits) = 0;
};

// The path of a side-car, whole and in its parts.
struct SideCarPath {
    // Sets the parts from `file`.
    void splitSideCarPath();
    // Sets `file` from the parts, unless the name or the extension is empty.
    void rebuildSideCarPath();
    void rename(const StringBuffer& path);

    FileSpecifier file;
    FileSpecifier directory;
    StringBuffer name;
    StringBuffer extension;
    bool wasFound = false; // beside an image that was read; nobody chose this path for writing
};

// Implements the interface for a correlation class that has it as a base; reads and writes nothing.
template <class Base> class WithSideCarFile : public Base {
public:
    void sideCarFile(FileSpecifier& file) const override { file = m_path.file; }
    void directory(FileSpecifier& directory) const override { directory = m_path.directory; }
    void sideCarName(StringBuffer& name) const override { name = m_path.name; }
    void sideCarExtension(StringBuffer& extension) const override { extension = m_path.extension; }
    void setSideCarName(const StringBuffer& name) override { m_path.rename(name); }
    void setDirectory(const FileSpecifier& directory) override {
        m_path.directory = directory;
        m_path.wasFound = false;
        m_path.rebuildSideCarPath();
    }
    void readSideCar() override {}
    void writeSideCar() override {}
    void setMode(ModelKind kind) override { m_mode = kind; }
    void setImageExtent(std::uint32_t rows, std::uint32_t columns) override {
        m_rows = rows;
        m_columns = columns;
    }
    void setBitsPerPixel(std::uint32_t bits) override { m_bitsPerPixel = bits; }

protected:
    SideCarPath m_path;
    ModelKind m_mode = ModelKind::Plain;
    std::uint32_t m_rows = 0;
    std::uint32_t m_columns = 0;
    std::uint32_t m_bitsPerPixel = 0;
};

class FormatCodecExternalCorrelation : public FormatCodecCorrelation,
                                       public FormatCodecExternalCorrelationInterface {
public:
    std::unique_ptr<FormatCodecPropertyInterface> clone() const override = 0;
};

class FormatCodecExternalCorrelationBase : public WithSideCarFile<FormatCodecExternalCorrelation> {
public:
    // Whether the side-car is still that of the image it was read with.
    bool wasFound() const { return m_path.wasFound; }

protected:
    // Not valid. The description is the text after the name.
    explicit FormatCodecExternalCorrelationBase(int nameText);

    // Looks for the side-car with this extension: through the resolver if there is one, else beside the
    // image. Returns whether it can be read, and sets the valid flag to that.
    bool find(const ImageFormatCodec* codec, const FileSpecifier& image, ReadArgument* resolver,
              std::u16string_view extension);
};

// A side-car that can be written. Setting any value makes it valid.
class WritableExternalCorrelation : public FormatCodecExternalCorrelationBase {
public:
    void setOrigin(const Point3d& origin) override;
    void setFirstVector(const Vector2d& vector) override;
    void setRotation(double rotation) override;
    void setSecondVector(const Vector2d& vector) override;
    void setUnits(GroundUnits units) override;

    // Makes it the side-car of that image.
    void placeBeside(const FileSpecifier& image);

protected:
    using FormatCodecExternalCorrelationBase::FormatCodecExternalCorrelationBase;

    // The side-car's extension, with its dot, for an image's, without.
    virtual std::u16string extensionFor(std::u16string_view imageExtension) const = 0;
    void replaceFile(std::size_t count, const void* bytes) const;
};

} // namespace Pictor
