/*
 * Lists the header fields of a frame's image and of its file as properties. buildNitfPropertySet
 * calls the add functions in a fixed order, and each appends to the same list, leaving out what
 * the image does not have. Most properties are built by make, which derives the label from the
 * code through nameTexts; the two lookup functions use the same table to get from a code to its
 * localized name. Several decisions compare codes by their order in NITFCode, so moving or
 * inserting a code there can change labels, value counts and lookups.
 */
#include "Pictor/Codecs/Nitf/NITFProperties.h"

#include "Pictor/Codecs/Georeference/NoData.h"
#include "Pictor/Codecs/Nitf/NITFDataSet.h"
#include "Pictor/Codecs/Nitf/NITFGeoreference.h"
#include "Pictor/Codecs/Properties/LocalizedText.h"
#include "Pictor/Codecs/Streams/FieldText.h"

namespace Pictor {

namespace {

using enum NITFCode;

constexpr int choice = PropertyUsage::Choice;
constexpr int backgroundText = 24162, foregroundText = 24164, placementChoiceText = 24262;
// Category names lie at this id plus the index in nitfCategories, so the 30 entries take 24185 to
// 24214. Reordering that array would attach the wrong names.
constexpr int categoryText = 24184, firstCategoryText = 24185;

// The id of each code's name; its description has the next id.
constexpr std::pair<NITFCode, int> nameTexts[] = {
    {Version, 24104},
    {ComplexityLevel, 24106},
    {OriginatingStation, 24108},
    {FileDateTime, 24110},
    {FileTitle, 24114},
    {BackgroundColor, 24116},
    {OriginatorName, 24118},
    {OriginatorPhone, 24120},
    {ImageCount, 24256},
    {BandRepresentation, 24258},
    {SegmentIndex, 24260},
    {ImageDateTime, 24122},
    {ImageId, 24124},
    {SecondImageId, 24126},
    {TargetId, 24128},
    {Representation, 24130},
    {Category, 24132},
    {CommentCount, 24134},
    {Comments, 24136},
    {Interleave, 24158},
    {Compression, 24160},
    {CompressionRate, 24242},
    {BlocksPerRow, 24138},
    {BlocksPerColumn, 24140},
    {BlockWidth, 24142},
    {BlockHeight, 24144},
    {ActualBits, 24146},
    {BitsPerSample, 24148},
    {DisplayLevel, 24150},
    {AttachmentLevel, 24152},
    {Location, 24154},
    {Magnification, 24156},
    {Rpc00b, 24246},
    {Use00a, 24248},
    {Stdidc, 24250},
    {Ichipb, 24252},
    {PadValue, 24168},
    {NITFCode::SampleFormat, 24170},
    {Text, 24244},
};

// 0 for a code without a name of its own.
int nameTextOf(NITFCode code) {
    const auto found = std::ranges::find(nameTexts, code, &std::pair<NITFCode, int>::first);
    return found == std::end(nameTexts) ? 0 : found->second;
}

// Three codes are refused although nameTexts has names for them. Text is admitted separately from
// the range.
bool isLookedUpByName(NITFCode code) {
    if (code == ImageCount || code == SegmentIndex || code == CompressionRate) return false;
    return (code >= Version && code <= Magnification) || code == Text;
}

PropertyLabel labelOf(NITFCode code) {
    // Comments and CompressionRate are excluded because addIdentification and addLayout add them
    // only when the image has them. The rest of the range must therefore be added for each frame
    // without a condition.
    const bool isInEveryFrame = code == NITFCode::SampleFormat ||
                                (code <= Magnification && code != Comments && code != CompressionRate);
    return {.name = nameTextOf(code),
            .usage = code == PadValue ? PropertyUsage::Ordinary : choice,
            .flagA = isInEveryFrame};
}

// Builds a property from its code, the label for that code, and whatever else its constructor
// takes. Codes up to ImageCount, and Text, describe the file and not one image, and get the value
// count for that. Properties whose name does not follow from their code are built without this
// function.
template <class Property, class... Arguments> Property make(NITFCode code, const Arguments&... arguments) {
    constexpr int ofTheFile = 3;
    Property property(code, labelOf(code), arguments...);
    if (code <= ImageCount || code == Text) property.setValueCount(ofTheFile);
    return property;
}

NITFStringProperty stringProperty(NITFCode code, std::string_view text) {
    // The view need not end in a null, which c_str guarantees, hence the detour through a
    // std::string. The length handed on is that of the converted buffer.
    const AsciiStringBuffer value(std::string(text).c_str());
    return make<NITFStringProperty>(code, value, int(value.byteLength()));
}

NITFIntProperty intProperty(NITFCode code, int value) {
    return make<NITFIntProperty>(code, value, value, value);
}

NITFDateTimeProperty dateTimeProperty(NITFCode code, std::string_view text) {
    // A date shorter than 14 characters is not read in part: the reader then gets an empty text
    // for all seven numbers.
    NITFFieldReader fields(text.size() >= 14 ? text : "", 0);
    NITFDateTime time;
    // The order of the list is the order in the text, as each read takes the next two digits. A
    // year of 1998 becomes century 19 and year 98.
    for (int* const number :
         {&time.century, &time.year, &time.month, &time.day, &time.hour, &time.minute, &time.second})
        *number = fields.integer(2);
    return make<NITFDateTimeProperty>(code, time);
}

// Expects three readable bytes: red, green and blue.
ImagePixel opaquePixel(const std::uint8_t* rgb) {
    ImagePixel pixel;
    pixel.set(PixelType::Plain32, std::array<std::uint8_t, 4>{rgb[0], rgb[1], rgb[2], 255});
    return pixel;
}

// Black when the header names none.
NITFFileColorProperty backgroundProperty(std::string_view numbers) {
    std::uint8_t rgb[3];
    for (std::uint8_t& channel : rgb) {
        // Both take functions consume what they read from the front of the view, so "0,128,255"
        // gives one number per turn. A channel without a number becomes 0.
        channel = std::uint8_t(takeInteger(numbers).value_or(0));
        takeCharacter(numbers, ',');
    }
    auto property =
        make<NITFFileColorProperty>(BackgroundColor, ColorCode::Background, PropertyId::CodecSpecific);
    property.setColor(opaquePixel(rgb), ColorCode::Background);
    return property;
}

NITFExclusivePropertySet categoryProperty(int category) {
    auto set = make<NITFExclusivePropertySet>(Category);
    // Each category becomes a member, in array order, because setSelection below takes the image's
    // category as an index into these members.
    for (int i = 0; i < int(std::size(nitfCategories)); ++i)
        set.add(NITFVoidProperty(
            Member,
            {.name = firstCategoryText + i, .description = categoryText, .usage = choice, .flagA = 1}));
    set.setSelection(category);
    return set;
}

void addFileHeader(const NITFFileHeader& header, FormatCodecPropertySetIterator& list) {
    const NITFMetadata& fields = header.metadata;
    list.add(stringProperty(Version, header.versionText));
    // The field is text with leading zeros, so "03" becomes 3.
    list.add(intProperty(ComplexityLevel, leadingInteger(fields.fetchNameValue("NITF_CLEVEL"))));
    list.add(stringProperty(OriginatingStation, fields.fetchNameValue("NITF_OSTAID")));
    list.add(dateTimeProperty(FileDateTime, fields.fetchNameValue("NITF_FDT")));
    list.add(backgroundProperty(fields.fetchNameValue("NITF_FBKGC")));
    list.add(stringProperty(OriginatorName, fields.fetchNameValue("NITF_ONAME")));
    list.add(stringProperty(OriginatorPhone, fields.fetchNameValue("NITF_OPHONE")));
    list.add(intProperty(ImageCount, header.countSegments(NITFSegmentType::Image)));
}

void addIdentification(const NITFImageHeader& image, const NITFBandInfo* band,
                       FormatCodecPropertySetIterator& list) {
    const NITFMetadata& fields = image.metadata;
    // A composite frame has no single band and shows the representation of the whole image
    // instead.
    list.add(stringProperty(BandRepresentation, band ? band->representation : image.representationText));
    list.add(intProperty(SegmentIndex, image.segmentIndex));
    list.add(dateTimeProperty(ImageDateTime, fields.fetchNameValue("NITF_IDATIM")));
    list.add(stringProperty(ImageId, fields.fetchNameValue("NITF_IID1")));
    list.add(stringProperty(SecondImageId, fields.fetchNameValue("NITF_IID2")));
    list.add(stringProperty(TargetId, fields.fetchNameValue("NITF_TGTID")));
    list.add(stringProperty(Representation, image.representationText));
    list.add(categoryProperty(image.category));
    list.add(intProperty(CommentCount, image.commentCount));
    if (image.commentCount > 0) list.add(stringProperty(Comments, image.comments));
}

void addLayout(const NITFDataSet& dataSet, const NITFImageHeader& image,
               FormatCodecPropertySetIterator& list) {
    list.add(stringProperty(Compression, image.compression));
    if (!image.compressionRate.empty()) list.add(stringProperty(CompressionRate, image.compressionRate));
    list.add(intProperty(BlocksPerRow, image.blocksPerRow));
    list.add(intProperty(BlocksPerColumn, image.blocksPerColumn));
    list.add(intProperty(BlockWidth, image.blockWidth));
    list.add(intProperty(BlockHeight, image.blockHeight));
    list.add(intProperty(ActualBits, image.actualBits));
    list.add(intProperty(BitsPerSample, image.bitsPerSample));
    list.add(intProperty(DisplayLevel, image.displayLevel));
    constexpr int attachment = 3; // the kind of association
    // Attachment level 0 skips the lookup and gives parent 0.
    const int parent = image.attachmentLevel > 0 ? dataSet.findFrameOfSegment(image.attachmentLevel) : 0;
    list.add(make<NITFAttachmentLevel>(AttachmentLevel, attachment, parent, PropertyId::CodecSpecific));
    // Column first, as x, then row, as y; the header stores them the other way round.
    list.add(make<NITFPointProperty>(Location, image.locationColumn, image.locationRow));
    list.add(make<NITFDoubleProperty>(Magnification, image.magnification, image.magnification,
                                      image.magnification));
    // A view of a single char without a null behind it, which is fine because stringProperty
    // copies it.
    list.add(stringProperty(Interleave, {&image.interleaveLetter, 1}));
}

void addBitColors(const NITFImageHeader& image, const NITFBandInfo& band,
                  FormatCodecPropertySetIterator& list) {
    // Only one-bit palette images with exactly two entries qualify: 2 entries of 3 bytes make the
    // 6. Anything else adds nothing.
    if (image.bitsPerSample != 1 || image.representation != NITFRepresentation::Palette ||
        band.palette.size() != 6)
        return;
    for (const int bit : {0, 1}) {
        const int role = bit ? ColorCode::Foreground : ColorCode::Background;
        NITFColorProperty color(None, {.name = bit ? foregroundText : backgroundText, .usage = choice}, role);
        // Bit 0 takes bytes 0 to 2 as the background, bit 1 takes bytes 3 to 5 as the foreground.
        color.setColor(opaquePixel(band.palette.data() + 3 * bit), role);
        list.add(color);
    }
}

// Whatever is neither signed nor real, bits and complex values included, is reported as unsigned.
int sampleFormatCodeOf(NITFValueType type) {
    if (type == NITFValueType::Signed) return SampleFormatCode::Signed;
    return type == NITFValueType::Real ? SampleFormatCode::Float : SampleFormatCode::Unsigned;
}

void addPadValue(const NITFImageHeader& image, FormatCodecPropertySetIterator& list) {
    const std::uint64_t pad = image.padSample();
    // Rounded up to whole bytes: 12 bits give 2. Without a pad value 0 bits give 0, and no
    // property is added.
    const int bytes = (image.blocks.padBits() + 7) / 8;
    const bool isReal = image.valueType == NITFValueType::Real;
    const bool isInteger =
        image.valueType == NITFValueType::Unsigned || image.valueType == NITFValueType::Signed;
    auto property = make<NITFVoidData>(PadValue, PropertyValue::None);
    if (bytes == 8) {
        property.setDataType(NITFVoidData::Double);
        // A 64-bit integer travels as a double, which holds whole numbers exactly only up to 2 to
        // the power of 53. The signed case needs its cast first, or -1 would become about 1.8e19.
        const double integer =
            image.valueType == NITFValueType::Signed ? double(std::int64_t(pad)) : double(pad);
        property.setDouble(isReal ? std::bit_cast<double>(pad) : integer);
    } else if (bytes == 4 && isReal) {
        // The pad holds the bits of the number, so a real must be reinterpreted and not converted:
        // 1.0f is stored as 0x3F800000, which by value would be 1065353216.
        setNoData(property, std::bit_cast<float>(std::uint32_t(pad)));
    } else if (bytes == 4 && isInteger) {
        setNoData(property, std::int32_t(pad));
    } else if (bytes > 0 && isInteger) {
        // Reached for integers of one to three bytes.
        setNoData(property, std::int16_t(pad));
    } else {
        // No pad value, or a type and width that the branches above do not take, such as a complex
        // value that is not 8 bytes wide.
        return;
    }
    list.add(property);
}

// The fields of an extension by the ends of their keys.
struct ExtensionFields {
    std::string text(const char* name) const { return std::string(metadata.fetchNameValue(prefix + name)); }
    int integer(const char* name) const { return leadingInteger(text(name)); }
    double real(const char* name) const { return leadingReal(text(name)); }

    NITFMetadata metadata;
    std::string prefix;
};

NITFUse00a use00aOf(const ExtensionFields& fields) {
    // Designated initializers have to follow the order in which the struct declares its members; a
    // new field goes in at its place there.
    return {.angleToNorth = fields.integer("ANGLE_TO_NORTH"),
            .meanGroundSampleDistance = fields.real("MEAN_GSD"),
            .dynamicRange = fields.integer("DYNAMIC_RANGE"),
            .obliquityAngle = fields.real("OBL_ANG"),
            .rollAngle = fields.real("ROLL_ANG"),
            .referenceLines = fields.integer("N_REF"),
            .revolutionNumber = fields.integer("REV_NUM"),
            .segmentCount = fields.integer("N_SEG"),
            .mostLinesPerSegment = fields.integer("MAX_LP_SEG"),
            .sunElevation = fields.real("SUN_EL"),
            .sunAzimuth = fields.real("SUN_AZ")};
}

NITFStdidc stdidcOf(const ExtensionFields& fields) {
    return {.acquisitionDate = fields.text("ACQUISITION_DATE"),
            .mission = fields.text("MISSION"),
            .pass = fields.text("PASS"),
            .operationNumber = fields.integer("OP_NUM"),
            .startSegment = fields.text("START_SEGMENT"),
            .reprocessNumber = fields.integer("REPRO_NUM"),
            .replayRegen = fields.text("REPLAY_REGEN"),
            .startColumn = fields.integer("START_COLUMN"),
            .startRow = fields.integer("START_ROW"),
            .endSegment = fields.text("END_SEGMENT"),
            .endColumn = fields.integer("END_COLUMN"),
            .endRow = fields.integer("END_ROW"),
            .country = fields.text("COUNTRY"),
            .worldAeronauticalChart = fields.integer("WAC"),
            .location = fields.text("LOCATION")};
}

void addExtensions(const NITFImageHeader& image, FormatCodecPropertySetIterator& list) {
    // Empty metadata stands for an image without the extension, which then gets no property at
    // all.
    if (const NITFMetadata fields = readUse00a(image); !fields.isEmpty())
        list.add(make<NITFUSE00AProperty>(Use00a, use00aOf({fields, "NITF_USE00A_"})));
    if (const NITFMetadata fields = readStdidc(image); !fields.isEmpty())
        list.add(make<NITFSTDIDCProperty>(Stdidc, stdidcOf({fields, "NITF_STDIDC_"})));
    if (const auto chip = readIchipb(image)) list.add(make<NITFICHIPBProperty>(Ichipb, *chip));
}

// The placement by RPC is listed whenever there is one. If the corners give one too, a set
// offering both follows, RPC first, and the corner placement appears only inside it. Corners alone
// are listed directly, and with neither nothing is added.
void addPlacements(const NITFImageHeader& image, FormatCodecPropertySetIterator& list) {
    const auto byRpc = buildNitfRpcCorrelation(image);
    const auto byCorner = buildNitfCorrelation(image);
    if (byRpc) list.add(*byRpc);
    if (byRpc && byCorner) {
        auto set = named(NITFCorrelationSet(), {.name = placementChoiceText, .usage = choice});
        set.add(*byRpc);
        set.add(*byCorner);
        list.add(set);
    } else if (byCorner) {
        list.add(*byCorner);
    }
}

} // namespace

// When this returns false, the text is left as it was.
bool nitfPropertyNameText(NITFCode code, StringBuffer& text) {
    if (!isLookedUpByName(code)) return false;
    text = localizedText(nameTextOf(code));
    return true;
}

// A code that is not looked up by name matches no text, not even its own name in nameTexts.
bool nitfIsPropertyName(NITFCode code, const StringBuffer& text) {
    StringBuffer name;
    return nitfPropertyNameText(code, name) && equalsText(name, text);
}

void buildNitfPropertySet(const NITFDataSet& dataSet, int frame, FormatCodecPropertySetIterator& list) {
    const NITFImageHeader* const image = dataSet.getFrameImageHeader(frame);
    // A frame without an image header leaves the list untouched.
    if (!image) return;
    const int bandIndex = dataSet.getFrameBand(frame);
    // A negative index means that the frame is not a single band. The null pointer then leaves out
    // the bit colors and changes the band representation. Otherwise it points into the data set's
    // own header.
    const NITFBandInfo* const band = bandIndex >= 0 ? &image->bands[std::size_t(bandIndex)] : nullptr;

    addFileHeader(*dataSet.fileHeader(), list);
    addIdentification(*image, band, list);
    addLayout(dataSet, *image, list);
    if (band) addBitColors(*image, *band, list);
    list.add(make<NITFSampleFormat>(NITFCode::SampleFormat, sampleFormatCodeOf(image->valueType)));
    addPadValue(*image, list);
    addExtensions(*image, list);
    // Each text segment of the file becomes a property with the same code, repeated for each
    // frame. Id, title and data are joined by line breaks; if the data cannot be read, the first
    // two still appear.
    for (const NITFText& text : dataSet.listTextSegments())
        list.add(stringProperty(Text, text.id + "\r\n" + text.title + "\r\n" +
                                          dataSet.readTextData(text).value_or("")));
    if (const auto rpc = readRpc00b(*image)) list.add(make<NITFRPC00BProperty>(Rpc00b, *rpc));
    addPlacements(*image, list);
}

} // namespace Pictor
