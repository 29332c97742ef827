// The properties of a DDS frame. They have no names: find them by their class. Those that hold the data set
// keep its file open.
#pragma once

#include "Pictor/Codecs/Dds/DdsDataSet.h"
#include "Pictor/Codecs/Properties/CodecProperties.h"

namespace Pictor {

enum class DdsPropertyKind : int { ImageType = 0, CubeMap = 1, EncodedData = 3 };

class DDSCustomProperties {
public:
    virtual ~DDSCustomProperties() = default;
    virtual DdsPropertyKind ddsPropertyKind() const = 0;
};

template <class Property, DdsPropertyKind Kind>
class DdsProperty : public ClonedProperty<Property>, public DDSCustomProperties {
public:
    DdsProperty() : ClonedProperty<Property>(PropertyId::CodecSpecific, PropertyValue::None) {}
    DdsPropertyKind ddsPropertyKind() const override { return Kind; }
};

// The rows of a cube map that is written hold its faces +X, -X, +Y, -Y, +Z and -Z, from the top.
class DDSImageTypeProperty : public DdsProperty<DDSImageTypeProperty, DdsPropertyKind::ImageType> {
public:
    explicit DDSImageTypeProperty(Dds::ImageType type) : m_type(type) {}
    Dds::ImageType imageType() const { return m_type; }

private:
    Dds::ImageType m_type;
};

class DDSCubeMap : public DdsProperty<DDSCubeMap, DdsPropertyKind::CubeMap> {
public:
    explicit DDSCubeMap(std::shared_ptr<const DDSDataSet> data) : m_data(std::move(data)) {}
    const DDSDataSet& dataSet() const { return *m_data; }

private:
    std::shared_ptr<const DDSDataSet> m_data;
};

// The compressed blocks of a file. Set on a write frame of ModelKind::Plain, those of level 0 are copied in
// place of the rows.
class DDSEncodedDataProperty : public DdsProperty<DDSEncodedDataProperty, DdsPropertyKind::EncodedData> {
public:
    explicit DDSEncodedDataProperty(std::shared_ptr<const DDSDataSet> data) : m_data(std::move(data)) {}
    const DDSDataSet& dataSet() const { return *m_data; }
    std::uint64_t levelSize(int level) const { return m_data->levelSize(level); }
    // Throws FormatCodecException* when the file does not hold the level.
    std::vector<std::uint8_t> levelData(int level) const { return m_data->readLevel(level); }

private:
    std::shared_ptr<const DDSDataSet> m_data;
};

} // namespace Pictor
