// The placement of a GeoTIFF file, as a property. Set one on a TIFF write frame to store it inside the file;
// any other correlation goes into a side-car.
#pragma once

#include "Pictor/Codecs/Tiff/GeoTIFFUtils.h"
#include "Pictor/Codecs/Tiff/TiffDialect.h"

namespace Pictor {

class GeoTiffCorrelation : public ClonedProperty<GeoTiffCorrelation, FormatCodecGeoCorrelation> {
public:
    // For writing: valid, with pixels of one metre at the origin.
    explicit GeoTiffCorrelation(TiffDialect dialect = TiffDialect::Plain);
    // Not valid unless the tags give a placement with finite numbers and a pixel size.
    explicit GeoTiffCorrelation(const GeoTIFFUtils& tags, TiffDialect dialect = TiffDialect::Plain);

    // As they were read; see GeoTIFFUtils::corners.
    Point2d upperLeftCorner() const { return m_corners.upperLeft; }
    Point2d upperRightCorner() const { return m_corners.upperRight; }
    Point2d lowerLeftCorner() const { return m_corners.lowerLeft; }
    Point2d lowerRightCorner() const { return m_corners.lowerRight; }

    // The directory must have its image length already.
    bool writeToTiff(tiff* handle) const;

private:
    GeoTiffCorners m_corners;
};

} // namespace Pictor
