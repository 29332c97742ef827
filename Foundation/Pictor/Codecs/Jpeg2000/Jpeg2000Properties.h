// The properties of a JPEG 2000 file: its placement, the names of its datum and projection, and how hard it
// is compressed.
#pragma once

#include "Pictor/Codecs/Properties/NamedProperties.h"
#include "Pictor/Codecs/Wavelet/WaveletPlacement.h"

namespace Pictor {

class Jpeg2000Correlation : public ClonedProperty<Jpeg2000Correlation, FormatCodecGeoCorrelation> {
public:
    // For writing: valid, with pixels of size 1 at the origin.
    Jpeg2000Correlation();
    // The coordinate system is named "datum / projection"; without a datum it has no name.
    Jpeg2000Correlation(const WaveletPlacement& placement, const Size2i& size);
};

class Jpeg2000StringProperty : public ClonedProperty<Jpeg2000StringProperty, FormatCodecStringProperty> {
public:
    enum class Subject { Datum, Projection };

    // A write frame takes it with either PropertyId::CodecSpecific or PropertyId::Text.
    Jpeg2000StringProperty(Subject subject, const StringBuffer& text, int id = PropertyId::CodecSpecific);

    Subject subject() const { return m_subject; }

private:
    Subject m_subject;
};

enum class Jpeg2000CompressionCode { Lossless, OneTo4, OneTo10, OneTo25 };

using Jpeg2000CompressionType = CodedProperty<ValuelessProperty, PropertyCode<Jpeg2000CompressionCode>>;

// A choice of one Jpeg2000CompressionType for each code.
class Jpeg2000Compression
    : public ClonedProperty<Jpeg2000Compression, FormatCodecExclusivePropertySetInterface> {
public:
    explicit Jpeg2000Compression(Jpeg2000CompressionCode code = Jpeg2000CompressionCode::Lossless);

    // Of raw to compressed bytes, for the selected member; 1 is lossless.
    int ratio() const;
};

} // namespace Pictor
