// The headers of a NITF file, the extensions of an image, the file's texts and the image's placement, as
// properties.
#pragma once

#include "Pictor/Codecs/Georeference/Correlation.h"
#include "Pictor/Codecs/Georeference/PointProperties.h"
#include "Pictor/Codecs/Nitf/NITFExtensions.h"
#include "Pictor/Codecs/Properties/CommonProperties.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"

namespace Pictor {

class NITFDataSet;

enum class NITFCode : int {
    None = 0, // the two colors of a 1-bit image
    // Of the file.
    Version = 1,
    ComplexityLevel,
    OriginatingStation,
    FileDateTime,
    FileTitle, // has a name, but is never listed
    BackgroundColor,
    OriginatorName,
    OriginatorPhone,
    ImageCount,
    // Of the image.
    BandRepresentation = 10,
    SegmentIndex,
    ImageDateTime,
    ImageId,
    SecondImageId,
    TargetId,
    Representation,
    Category,
    CommentCount,
    Comments,
    Interleave = 20,
    Compression,
    CompressionRate,
    BlocksPerRow,
    BlocksPerColumn,
    BlockWidth,
    BlockHeight,
    ActualBits,
    BitsPerSample,
    DisplayLevel,
    AttachmentLevel = 30,
    Location,
    Magnification,
    Rpc00b,
    Use00a,
    Stdidc,
    Ichipb,
    Member, // of the choice of categories
    PadValue = 39,
    Correlation,
    RpcCorrelation,
    SampleFormat,
    Text = 44,
};

// The first 14 characters of the field, two for each number; all 0 when it is shorter.
struct NITFDateTime {
    int century = 0, year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
};

// STDIDC: how the image was acquired.
struct NITFStdidc {
    std::string acquisitionDate, mission, pass;
    int operationNumber;
    std::string startSegment;
    int reprocessNumber;
    std::string replayRegen;
    int startColumn, startRow;
    std::string endSegment;
    int endColumn, endRow;
    std::string country;
    int worldAeronauticalChart;
    std::string location;
};

// USE00A: what the image can be used for.
struct NITFUse00a {
    int angleToNorth;
    double meanGroundSampleDistance;
    int dynamicRange;
    double obliquityAngle, rollAngle;
    int referenceLines, revolutionNumber, segmentCount, mostLinesPerSegment;
    double sunElevation, sunAzimuth;
};

template <class Record> class RecordProperty : public ClonedProperty<RecordProperty<Record>> {
public:
    explicit RecordProperty(Record record)
        : ClonedProperty<RecordProperty>(PropertyId::CodecSpecific, PropertyValue::None),
          m_record(std::move(record)) {}

    const Record& record() const { return m_record; }

private:
    Record m_record;
};

// The second base of every property of this codec but the set of correlations.
class NITFProperty : public PropertyCode<NITFCode> {
public:
    using PropertyCode::PropertyCode;
    NITFCode getNitfCode() const { return code(); }
};

class NITFStringProperty
    : public ClonedProperty<NITFStringProperty, CodedProperty<FormatCodecStringProperty, NITFProperty>> {
public:
    using ClonedProperty::ClonedProperty;
    // 1 for a text segment: its id, its title and its text, with CR LF between them.
    int lastCode() const override { return getNitfCode() == NITFCode::Text; }
};

using NITFIntProperty = CodedProperty<FormatCodecIntProperty, NITFProperty>;
using NITFDoubleProperty = CodedProperty<FormatCodecDoubleProperty, NITFProperty>;
using NITFPointProperty = CodedProperty<FormatCodecPointProperty, NITFProperty>;
using NITFColorProperty = CodedProperty<FormatCodecColorProperty, NITFProperty>;
using NITFFileColorProperty = NITFColorProperty; // has the id 0
using NITFVoidProperty = CodedProperty<ValuelessProperty, NITFProperty>;
using NITFExclusivePropertySet = CodedProperty<FormatCodecExclusivePropertySetInterface, NITFProperty>;
using NITFAttachmentLevel = CodedProperty<FormatCodecAssociation, NITFProperty>; // its second code is a frame
using NITFSampleFormat = CodedProperty<FormatCodecSampleFormatProperty, NITFProperty>;
using NITFVoidData = CodedProperty<FormatCodecVoidDataProperty, NITFProperty>;
using NITFDateTimeProperty = CodedProperty<RecordProperty<NITFDateTime>, NITFProperty>;
using NITFICHIPBProperty = CodedProperty<RecordProperty<NITFChip>, NITFProperty>;
using NITFRPC00BProperty = CodedProperty<RecordProperty<NITFRpc>, NITFProperty>;
using NITFSTDIDCProperty = CodedProperty<RecordProperty<NITFStdidc>, NITFProperty>;
using NITFUSE00AProperty = CodedProperty<RecordProperty<NITFUse00a>, NITFProperty>;
using NITFCorrelation = CodedProperty<FormatCodecGeoCorrelation, NITFProperty>;
using NITFCorrelationSet = FormatCodecCorrelationSet;

// Both return false for a code whose property is not meant to be looked up by name.
bool nitfPropertyNameText(NITFCode code, StringBuffer& text);
bool nitfIsPropertyName(NITFCode code, const StringBuffer& text);

// Appends the properties of the file, then those of the frame, the placements last; nothing when there is no
// such frame.
void buildNitfPropertySet(const NITFDataSet& dataSet, int frame, FormatCodecPropertySetIterator& list);

} // namespace Pictor
