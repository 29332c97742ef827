// The properties of a QB TIFF frame: those of the TIFF codec in TiffDialect::QB, and the metadata file.
#pragma once

#include "Pictor/Codecs/Tiff/GeoTiffCorrelation.h"
#include "Pictor/Codecs/Tiff/TiffPrivateTag.h"

namespace Pictor {

using QBTiffProperty = TiffProperty;
using QBTiffAssociation = TiffAssociation;
using QBTiffCompression = TiffCompression;
using QBTiffCompressionType = TiffCompressionType;
using QBTiffDataOrganization = TiffDataOrganization;
using QBTiffDensity = TiffDensity;
using QBTiffDoubleProperty = TiffDoubleProperty;
using QBTiffFillOrder = TiffFillOrder;
using QBTiffIntProperty = TiffIntProperty;
using QBTiffPageInformation = TiffPageInformation;
using QBTiffPhotometricInterpretation = TiffPhotometricInterpretation;
using QBTiffPrivateTag = TiffPrivateTag;
using QBTiffSampleFormatProperty = TiffSampleFormatProperty;
using QBTiffSampleRange = TiffSampleRange;
using QBTiffStringProperty = TiffStringProperty;
using QBTiffText = TiffText;
using QBTiffTransparency = TiffTransparency;
using QBTiffVoidDataProperty = TiffVoidDataProperty;
using QBTiffVoidProperty = TiffVoidProperty;
using QBGeoTiffCorrelation = GeoTiffCorrelation;
using QBGeoTIFFUtils = GeoTIFFUtils;

// The bytes of the file beside the image that has the extension XML, unparsed and without a terminating NUL.
class QBTIFFExternalMetaData : public FormatCodecStringProperty, public QBTiffProperty {
public:
    explicit QBTIFFExternalMetaData(const FileSpecifier& image);

    // Reads the file again.
    std::unique_ptr<FormatCodecPropertyInterface> clone() const override;
    bool isFound() const { return m_isFound; }
    int lastCode() const override { return m_isFound; }

private:
    QBTIFFExternalMetaData(const FileSpecifier& image, const std::optional<StringBuffer>& content);

    FileSpecifier m_image;
    bool m_isFound;
};

} // namespace Pictor
