// The tags of a TIFF directory as properties. A read frame lists those that it has; a write frame offers
// those that can be set and takes them back changed:
//
//     const auto offered = file.property(PropertyId::Compression);
//     auto& compression = dynamic_cast<TiffCompression&>(*offered);
//     if (compression.selectCompressionCode(TiffCompressionCode::Deflate)) file.setProperty(compression);
//
// A dialect only chooses the names and the usage code of a property.
#pragma once

#include "Pictor/Codecs/Properties/CommonProperties.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"
#include "Pictor/Codecs/Properties/TiffCompressionChoice.h"
#include "Pictor/Codecs/Tiff/TiffDialect.h"

#include <array>
#include <optional>
#include <span>

using TIFF = struct tiff; // libtiff's

namespace Pictor {

struct TiffDirectory;

enum class TiffPropertyIndex : int {
    None,
    ByteOrder,
    PhotometricInterpretation,
    Artist,
    Copyright,
    DateTime,
    FillOrder,
    GrayResponseCurve, // has a name only: libtiff neither reads nor writes it
    HostComputer,
    ImageDescription,
    Make,
    Model,
    Software,
    Compression,
    PrivateTag,
    SampleRange,
    PageInformation,
};

// The name of each index in the plain dialect; 0 for one that the codecs do not name.
inline constexpr int tiffNameTexts[] = {0,     14171, 14133, 14147, 14149, 14161, 14139, 14145, 14151,
                                        14153, 14155, 14157, 14159, 0,     14175, 14180, 0};

// The names that `supportsProperty` knows: all but that of the byte order.
constexpr std::array<int, 13> supportedTiffNameTexts(TiffDialect dialect) {
    std::array<int, 13> texts = {};
    std::size_t count = 0;
    for (const int text : std::span(tiffNameTexts).subspan(int(TiffPropertyIndex::ByteOrder) + 1))
        if (text != 0) texts.at(count++) = textIn(dialect, text);
    return texts;
}

// Returns whether `index` is a TiffPropertyIndex; sets the text if it has a name.
bool tiffPropertyName(unsigned index, TiffDialect dialect, StringBuffer& text);

// The label of a property in the dialect, given that in the plain one.
PropertyLabel labelIn(TiffDialect dialect, PropertyLabel label);

// The second base of the properties that a TIFF write frame takes.
class TiffProperty {
public:
    virtual ~TiffProperty() = default;
    TiffPropertyIndex tiffPropertyIndex() const { return m_index; }
    // Sets the property's tags in a directory that is being written. Returns false when it has none to write,
    // or libtiff refuses them.
    virtual bool applyToTiff(TIFF* /*tiff*/) const { return false; }

protected:
    explicit TiffProperty(TiffPropertyIndex index = TiffPropertyIndex::None) : m_index(index) {}

private:
    TiffPropertyIndex m_index;
};

// The members of the sets below.
using TiffVoidProperty = ValuelessProperty;
using TiffIntProperty = FormatCodecIntProperty;
using TiffDoubleProperty = FormatCodecDoubleProperty;
using TiffStringProperty = FormatCodecStringProperty;

class TiffCompressionType : public ClonedProperty<TiffCompressionType>,
                            public TiffProperty,
                            public TiffCompressionChoice {
public:
    TiffCompressionType(TiffCompressionCode code, TiffDialect dialect);
};

// A choice of TiffCompressionType members.
class TiffCompression : public ClonedProperty<TiffCompression, FormatCodecExclusivePropertySetInterface>,
                        public TiffProperty {
public:
    // Offers what fits the directory's pixels, and selects what it has.
    TiffCompression(const TiffDirectory& directory, bool allowsLzw, TiffDialect dialect = TiffDialect::Plain);

    // Returns false when the code is not offered.
    bool selectCompressionCode(TiffCompressionCode code);
    bool applyToTiff(TIFF* tiff) const override;
};

class TiffDensity : public ClonedProperty<TiffDensity, FormatCodecDensity>, public TiffProperty {
public:
    TiffDensity(double x, double y, DensityUnits units, TiffDialect dialect = TiffDialect::Plain);
    bool applyToTiff(TIFF* tiff) const override;
};

class TiffDataOrganization : public ClonedProperty<TiffDataOrganization, FormatCodecDataOrganization>,
                             public TiffProperty {
public:
    enum Organization : int { OneStrip, Tiles, Strips };
    static constexpr int tileMultiple = 16;

    explicit TiffDataOrganization(Organization organization, TiffDialect dialect = TiffDialect::Plain);

    // From now on `setOrganization` refuses it.
    void bar(Organization organization) { m_isBarred[organization] = true; }
    bool setOrganization(int organization) override;
    // Tiles are square: the height is ignored, and the width must be a multiple of `tileMultiple`.
    bool setTileSize(int width, int height) override;
    // Once for a directory, after its length and its compression.
    bool applyToTiff(TIFF* tiff) const override;

private:
    std::array<bool, 3> m_isBarred = {};
};

// What the image is to the other images of its file.
class TiffAssociation : public ClonedProperty<TiffAssociation, FormatCodecAssociation>, public TiffProperty {
public:
    enum Code : int { Reduced, Ordinary, Mask, Unspecified };

    explicit TiffAssociation(Code code, TiffDialect dialect = TiffDialect::Plain);
    bool applyToTiff(TIFF* tiff) const override;
};

// An alpha channel in RGB pixels.
class TiffTransparency : public ClonedProperty<TiffTransparency, FormatCodecTransparency>,
                         public TiffProperty {
public:
    explicit TiffTransparency(TiffDialect dialect = TiffDialect::Plain);
    // Returns false unless the directory is RGB.
    bool applyToTiff(TIFF* tiff) const override;
};

// How gray is stored: member 0 says that the least value is white, member 1 that it is black. It does not
// change the picture: reader and writer complement samples of up to 8 bits as needed.
class TiffPhotometricInterpretation
    : public ClonedProperty<TiffPhotometricInterpretation, FormatCodecExclusivePropertySetInterface>,
      public TiffProperty {
public:
    explicit TiffPhotometricInterpretation(bool isMinimumBlack, TiffDialect dialect = TiffDialect::Plain);
    // Returns false unless the directory is gray.
    bool applyToTiff(TIFF* tiff) const override;
};

// Member 0, selected at first: the first pixel of a byte is its highest bit. Member 1: its lowest.
class TiffFillOrder : public ClonedProperty<TiffFillOrder, FormatCodecExclusivePropertySetInterface>,
                      public TiffProperty {
public:
    explicit TiffFillOrder(TiffDialect dialect = TiffDialect::Plain);
    bool applyToTiff(TIFF* tiff) const override;
};

class TiffText : public ClonedProperty<TiffText, FormatCodecStringProperty>, public TiffProperty {
public:
    struct Kind {
        TiffPropertyIndex index;
        std::uint32_t tag;
        int defaultText;
    };
    // The texts that are tags, in the order in which frames list them.
    static std::span<const Kind> kinds();

    // The index is that of one of the `kinds`, or ByteOrder. The value starts as the kind's default text.
    explicit TiffText(TiffPropertyIndex index, TiffDialect dialect = TiffDialect::Plain);
    static TiffText byteOrder(bool isSwapped, TiffDialect dialect);

    // Refuses a text that is not of 8 bits.
    bool setValue(const StringBuffer& text) override;
    bool applyToTiff(TIFF* tiff) const override;
};

// Is only read. The getters return whether the value differs from that of a page without the tag.
class TiffPageInformation
    : public ClonedProperty<TiffPageInformation, FormatCodecInclusivePropertySetInterface>,
      public TiffProperty {
public:
    // Returns nothing unless the directory has a document name, a page name or a page number.
    static std::optional<TiffPageInformation> read(TIFF* tiff, TiffDialect dialect);

    bool getDocumentName(StringBuffer& name) const { return getText(DocumentName, name); }
    bool getPageName(StringBuffer& name) const { return getText(PageName, name); }
    bool getPageNumber(std::uint32_t& number) const;
    bool getPositions(double& x, double& y) const;

private:
    enum Member { DocumentName, PageName, PageNumber, PageCount, XPosition, YPosition };

    TiffPageInformation() : TiffProperty(TiffPropertyIndex::PageInformation) {}
    bool getText(Member text, StringBuffer& value) const;
};

// Two integers: the least and the greatest sample value.
class TiffSampleRange : public ClonedProperty<TiffSampleRange, FormatCodecInclusivePropertySetInterface>,
                        public TiffProperty {
public:
    explicit TiffSampleRange(TiffDialect dialect = TiffDialect::Plain);

    void getSampleRange(std::uint16_t& minimum, std::uint16_t& maximum) const;
    void setSampleRange(std::uint16_t minimum, std::uint16_t maximum);
    bool applyToTiff(TIFF* tiff) const override;
};

class TiffSampleFormatProperty
    : public ClonedProperty<TiffSampleFormatProperty, FormatCodecSampleFormatProperty>,
      public TiffProperty {
public:
    // Takes a SampleFormatCode.
    explicit TiffSampleFormatProperty(int code, TiffDialect dialect = TiffDialect::Plain);
    bool applyToTiff(TIFF* tiff) const override;
};

// Stored as a number in a text, in the private tag that GDAL uses.
class TiffVoidDataProperty : public ClonedProperty<TiffVoidDataProperty, FormatCodecVoidDataProperty>,
                             public TiffProperty {
public:
    static constexpr std::uint16_t tag = 42113;

    explicit TiffVoidDataProperty(TiffDialect dialect = TiffDialect::Plain);
    // Returns nothing for unsigned samples, and for a value that the samples cannot have.
    static std::optional<TiffVoidDataProperty> read(TIFF* tiff, const TiffDirectory& directory);

    // Takes Int16, Int32 and Float.
    bool setDataType(int type) override;
    // Nothing while it has no data type.
    std::optional<double> value() const;
    bool applyToTiff(TIFF* tiff) const override;
};

} // namespace Pictor
