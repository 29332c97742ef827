// The world file: text of at most 32,767 bytes with six numbers, one a line, in the order A, D, B, E, C, F.
// The centre of the pixel in column c and row r, counted from 0 at the top left, lies at
//
//     x = A c + B r + C        y = D c + E r + F
//
// Its extension is made from the image's: .tif gives .tfw, .jpeg gives .jgw. For .jpeg a reader also tries
// .jpegw, .jpgw and .jpew, and .WLD for an image without an extension. The file says nothing of units or
// coordinate system.
#pragma once

#include "Pictor/Codecs/Georeference/ExternalCorrelation.h"

#include <algorithm>
#include <optional>

namespace Pictor {

// The six numbers of a world file.
struct WorldTransform {
    // Returns nothing unless each of the first six lines begins with a number.
    static std::optional<WorldTransform> parse(const std::string& text);

    // Whether B and D have opposite signs, which no rotation gives.
    bool isSheared() const { return (b > 0 && d < 0) || (b < 0 && d > 0); }
    // Whether rows run up or columns run left, which a placement cannot express.
    bool isMirrored() const { return a * e > std::max(b * d, 0.0); }
    // The outer lower-left corner of an image of that height.
    Point3d origin(double rows) const;
    Vector2d pixelSize() const;
    // In [0, 2 pi).
    double rotation() const;

    double a = 0, d = 0, b = 0, e = 0, c = 0, f = 0;
};

class FormatCodecWorldCorrelation
    : public ClonedProperty<FormatCodecWorldCorrelation, WritableExternalCorrelation> {
public:
    // For writing beside the image. Not valid until a value is set.
    explicit FormatCodecWorldCorrelation(const FileSpecifier& image);
    // For reading; valid when the file was found. The resolver may be null.
    FormatCodecWorldCorrelation(const ImageFormatCodec* codec, const FileSpecifier& image,
                                ReadArgument* resolver);

    void readSideCar() override;
    void writeSideCar() override;

private:
    std::u16string extensionFor(std::u16string_view imageExtension) const override;
};

} // namespace Pictor
