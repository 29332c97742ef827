// What a JPEG file says besides its pixels, and what steers the writer. The writer goes by a property's
// class: it takes the density or the quality of another format, but does not use it.
#pragma once

#include "Pictor/Codecs/Properties/CommonProperties.h"

namespace Pictor {

// The second base of the properties that only this codec has.
class JfifProperty {
public:
    virtual ~JfifProperty() = default;
    virtual int jfifKind() const { return 1; }
};

// One COM marker. It holds all bytes of the text, a terminating NUL too.
class JfifComment : public ClonedProperty<JfifComment, FormatCodecStringProperty>, public JfifProperty {
public:
    static constexpr int nameText = 7106;
    static constexpr int maxReadLength = 65500;
    static constexpr int maxWrittenLength = 65530; // a longer text is cut

    JfifComment(const StringBuffer& text, int maxLength);
};

// The quality, 0 to 100. Its value starts at 100; a frame without this property is written with 75.
class JfifCompression : public ClonedProperty<JfifCompression, FormatCodecIntProperty> {
public:
    JfifCompression();
};

class JfifDensity : public ClonedProperty<JfifDensity, FormatCodecDensity> {
public:
    JfifDensity();

    // Rounds each value, and keeps its low 16 bits.
    bool setDensity(double x, double y) override;
    int unitChoice() const override { return 1; }
    bool setJfifDensity(std::uint16_t x, std::uint16_t y) { return FormatCodecDensity::setDensity(x, y); }
};

// Only sets libjpeg's flag. Without a script of scans the file is sequential all the same.
class JfifProgressiveOutput : public ClonedProperty<JfifProgressiveOutput, FormatCodecBooleanProperty>,
                              public JfifProperty {
public:
    static constexpr int nameText = 7108;

    JfifProgressiveOutput();
};

// The density unit of the JFIF header.
enum class JfifUnit : std::uint8_t { None, PerInch, PerCentimetre };

} // namespace Pictor
