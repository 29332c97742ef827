// The files of a FAST-L7A scene: a header (FastHeader.h) and, for each band, a file of 8-bit samples, top row
// first and without gaps. Their names end in "_" and three characters, by which each of them finds the
// header.
#pragma once

#include "Pictor/Codecs/Fast/FastHeader.h"
#include "Pictor/Codecs/Georeference/GeoReferenceNaming.h"
#include "Pictor/Codecs/Streams/ReadSource.h"
#include "Pictor/Session/FileTest.h"

namespace Pictor {

// Returns the header that belongs to a band file or a metadata file; for a header, that file itself.
std::optional<FileSpecifier> findHeaderFile(const ReadSource& source);

class FASTDataSet {
public:
    struct LocatedBand {
        std::size_t position; // in AdmHeader::bands
        FileSpecifier file;
    };

    // Finds and reads the header of any file of the set, and checks the sizes of the band files.
    explicit FASTDataSet(const ReadSource& source);

    // FileReadable               every band file that was found has the right size; missing ones are left out
    // FileEncodingUnsupported    no band file of the right size was found
    // FileOfOtherFormat          there is no usable header
    // FileTruncated              some band files have the right size, others not
    FileTest getStatus() const { return m_status; }

    const FileSpecifier& headerFile() const { return m_headerFile; }
    const AdmHeader& administration() const { return m_administration; }
    const GeoHeader& geometry() const { return m_geometry; }
    // Those whose file has the right size, in the order of the header.
    const std::vector<LocatedBand>& locatedBands() const { return m_located; }

    // Returns nothing for a ninth band.
    std::optional<RadioHeader::Calibration> getBandBiasGain(const LocatedBand& band) const;
    GeoDatum getDatumCode() const;
    GeoProjectionKind getProjectionKind() const;

private:
    bool load(const BoundedReader& file);
    FileTest locateFiles(const ReadSource& header);

    FileSpecifier m_headerFile;
    AdmHeader m_administration;
    RadioHeader m_radiometry;
    GeoHeader m_geometry;
    std::vector<LocatedBand> m_located;
    FileTest m_status = FileOfOtherFormat;
};

} // namespace Pictor
