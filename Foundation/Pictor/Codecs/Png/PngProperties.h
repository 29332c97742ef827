// What a PNG file tells besides its pixels, and what can be told to one.
#pragma once

#include "Pictor/Codecs/Properties/CommonProperties.h"

#include <limits>

struct png_info_def;
struct png_struct_def;

namespace Pictor {

class PngReader;

namespace PngPropertyIndex {
enum : unsigned {
    Gamma,
    Scale,
    PageOffset,
    SRgb,
    Histogram,
    GraySignificantBits,
    FirstText, // then the ten texts, "Author" first and "Title" last
    LastText = 15,
    Interlacing,
    Count
};
}

inline constexpr int pngPropertyNameTexts[PngPropertyIndex::Count] = {
    11105, 11111, 11123, 11137, 11167, 11169, 11139, 11141, 11143,
    11145, 11147, 11149, 11151, 11153, 11155, 11157, 11185,
};

// The second base of the properties that only this format has. They put themselves into the file.
class PngCustomProperty {
public:
    PngCustomProperty(unsigned index, std::uint8_t flag) : m_index(index), m_flag(flag) {}
    virtual ~PngCustomProperty() = default;
    unsigned index() const { return m_index; }
    std::uint8_t flag() const { return m_flag; }
    virtual void writeToPng(png_struct_def* png, png_info_def* info) const = 0;

protected:
    PngCustomProperty(const PngCustomProperty&) = default;

private:
    unsigned m_index;
    std::uint8_t m_flag;
};

class PngGamma : public ClonedProperty<PngGamma, FormatCodecDoubleProperty>, public PngCustomProperty {
public:
    explicit PngGamma(double gamma = 0.45455);
    void writeToPng(png_struct_def* png, png_info_def* info) const override;
};

// The physical size of a pixel: members width, height, and the unit 0 (not told), 1 (metre) or 2 (radian).
class PngScale : public ClonedProperty<PngScale, FormatCodecInclusivePropertySetInterface>,
                 public PngCustomProperty {
public:
    explicit PngScale(double width = 1, double height = 1, int unit = 0);
    void writeToPng(png_struct_def* png, png_info_def* info) const override;
};

// Where the image lies on a printed page: members x, y, and the unit 0 (pixel) or 1 (micrometre).
class PngPageOffset : public ClonedProperty<PngPageOffset, FormatCodecInclusivePropertySetInterface>,
                      public PngCustomProperty {
public:
    explicit PngPageOffset(int x = 0, int y = 0, int unit = 0);
    void writeToPng(png_struct_def* png, png_info_def* info) const override;
};

// The selection is the rendering intent.
class PngSRGB : public ClonedProperty<PngSRGB, FormatCodecExclusivePropertySetInterface>,
                public PngCustomProperty {
public:
    explicit PngSRGB(int intent = 0);
    void writeToPng(png_struct_def* png, png_info_def* info) const override;
};

// Says that a file has a histogram. It holds no frequencies, so there is nothing to write.
class PngHistogram : public ClonedProperty<PngHistogram>, public PngCustomProperty {
public:
    PngHistogram();
    void writeToPng(png_struct_def*, png_info_def*) const override {}
};

class PngGraySignificantBits : public ClonedProperty<PngGraySignificantBits, FormatCodecIntProperty>,
                               public PngCustomProperty {
public:
    explicit PngGraySignificantBits(int bits = 8);
    void writeToPng(png_struct_def* png, png_info_def* info) const override;
};

class PngText : public ClonedProperty<PngText, FormatCodecStringProperty>, public PngCustomProperty {
public:
    // The index is that of the property, from FirstText to LastText.
    PngText(unsigned index, const StringBuffer& text);
    void writeToPng(png_struct_def* png, png_info_def* info) const override;
};

class PngInterlacing : public ClonedProperty<PngInterlacing, FormatCodecBooleanProperty>,
                       public PngCustomProperty {
public:
    explicit PngInterlacing(bool isOn = false);
    void writeToPng(png_struct_def* png, png_info_def* info) const override;
};

class PngDensity : public ClonedProperty<PngDensity, FormatCodecDensity> {
public:
    explicit PngDensity(double x = 1, double y = 1, DensityUnits units = DensityUnits::PerCentimetre);
};

class PngTransparency : public ClonedProperty<PngTransparency, FormatCodecTransparency> {
public:
    explicit PngTransparency(TransparencyKind kind);
    // The kind that goes with a colour type of the format.
    static TransparencyKind kindOf(int colorType);
};

class PngBackground : public ClonedProperty<PngBackground, FormatCodecColorProperty> {
public:
    PngBackground();
};

class PngCompressionType : public ClonedProperty<PngCompressionType> {
public:
    PngCompressionType(int level, int nameText);
    int level() const { return m_level; }

private:
    int m_level;
};

// A choice among the levels 0, 1, 3, 6 and 9.
class PngCompression : public ClonedProperty<PngCompression, FormatCodecExclusivePropertySetInterface> {
public:
    explicit PngCompression(int level = 6);
    void selectLevel(int level);
    int level() const;
};

enum class PngTexts {
    Listed,    // the plain texts; those of unknown keywords count as titles
    ByKeyword, // the texts of known keywords, international ones too
};
// Appends the properties that a file holds.
void pngFileProperties(FormatCodecPropertySetIterator& list, const PngReader& reader, PngTexts texts);

// Appends what can be set on a new file of that colour type, with the defaults.
void pngWritableProperties(FormatCodecPropertySetIterator& list, int colorType);

// Puts any property that the format can hold into a file whose header is set.
void pngWriteProperty(const FormatCodecPropertyInterface& property, png_struct_def* png, png_info_def* info);

} // namespace Pictor
