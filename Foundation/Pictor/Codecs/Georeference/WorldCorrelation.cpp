/*
 * Converts between the six numbers of a world file and a placement made of an origin, a pixel size
 * and a rotation. The reading constructor looks for the side-car under extensions derived from the
 * image's; readSideCar parses it into a WorldTransform and takes the placement from that, and
 * writeSideCar computes the six numbers back. Both directions need m_rows, because the file refers
 * to the upper-left pixel and the placement to the lower-left corner.
 */
#include "Pictor/Codecs/Georeference/WorldCorrelation.h"

#include "Pictor/Codecs/Georeference/TextLines.h"
#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Codecs/Streams/CodecPaths.h"
#include "Pictor/Codecs/Streams/FieldText.h"
#include "Pictor/Session/Exceptions.h"

#include <cmath>
#include <numbers>
#include <utility>

namespace Pictor {

namespace {

constexpr int nameText = 15121;
constexpr std::uint64_t maxFileBytes = 32767;

} // namespace

std::optional<WorldTransform> WorldTransform::parse(const std::string& text) {
    WorldTransform world;
    const char* line = text.c_str();
    for (double* const number : {&world.a, &world.d, &world.b, &world.e, &world.c, &world.f}) {
        std::string_view rest = line ? line : "";
        const std::optional<double> value = takeReal(rest);
        // takeReal has moved rest past the number, so a comma here means text such as "1,5", which
        // would otherwise pass as 1.
        if (!value || startsWithDecimalComma(rest)) return {};
        *number = *value;
        line = skipToNextLine(rest.data());
    }
    return world;
}

Point3d WorldTransform::origin(double rows) const {
    // Rows count from 0 at their centres, so the lower edge of 100 rows is at 99.5. With A 2, E
    // -2, C 1, F 199 and no rotation the origin is (0, 0).
    const double bottom = rows - 0.5;
    return {c - a / 2 + bottom * b, f - d / 2 + bottom * e, 0};
}

Vector2d WorldTransform::pixelSize() const { return {std::hypot(a, d), std::hypot(b, e)}; }

double WorldTransform::rotation() const {
    // With the absolute value the angle stays in 0 to pi, and a negative D reflects it: A 1 and D
    // -1 give pi/4, then 7 pi/4.
    const double angle = std::atan2(std::abs(d), a);
    return d < 0 ? 2 * std::numbers::pi - angle : angle;
}

FormatCodecWorldCorrelation::FormatCodecWorldCorrelation(const FileSpecifier& image)
    : ClonedProperty(nameText) {
    placeBeside(image);
}

FormatCodecWorldCorrelation::FormatCodecWorldCorrelation(const ImageFormatCodec* codec,
                                                         const FileSpecifier& image, ReadArgument* resolver)
    : ClonedProperty(nameText) {
    const bool isPath = image.kind() == FileSpecifier::file;
    if (isPath && image.path().isEmpty()) return;
    const std::u16string own = isPath ? splitFilePathW(image.path().wide()).extension : u"";
    if (own.empty()) {
        if (!find(codec, image, resolver, extensionFor(own))) find(codec, image, resolver, u".WLD");
        return;
    }
    const std::u16string start = u"." + own.substr(0, own.size() - 1);
    const std::u16string former = start.substr(0, start.size() - 1) + own.back(); // .jpg of jpeg
    // The comparison keeps an image from being taken for its own world file: for .bww the first
    // candidate is .bww again.
    for (const std::u16string& extension :
         {extensionFor(own), u"." + own + u"w", former + u"w", start + u"w"})
        if (!equalsNoCase(StringBuffer(extension).utf8(), StringBuffer(u"." + own).utf8()) &&
            find(codec, image, resolver, extension))
            return;
}

std::u16string FormatCodecWorldCorrelation::extensionFor(std::u16string_view imageExtension) const {
    if (imageExtension.size() < 2) return u".w";
    return {u'.', imageExtension.front(), imageExtension.back(), u'w'};
}

void FormatCodecWorldCorrelation::readSideCar() {
    // Clears the flag first, so that each early return below leaves the object invalid.
    if (!std::exchange(m_isValid, false)) return;
    const BoundedReader file(m_path.file);
    if (file.size() > maxFileBytes) return;
    std::optional<WorldTransform> world = WorldTransform::parse(file.readText(0, file.size()));
    if (!world || world->isMirrored()) return;
    if (world->isSheared()) {
        world->b = -world->b;
        world->d = -world->d;
    }
    m_origin = world->origin(m_rows);
    m_firstVector = {1, 1};
    m_secondVector = world->pixelSize();
    m_rotation = world->rotation();
    m_units = GroundUnits::Unknown;
    m_isValid = isPlausible();
}

void FormatCodecWorldCorrelation::writeSideCar() {
    const Vector2d size = pixelSize();
    const double a = size.x * std::cos(m_rotation);
    const double d = size.x * std::sin(m_rotation);
    const double b = size.y * std::sin(m_rotation);
    const double e = -size.y * std::cos(m_rotation);
    const double bottom = m_rows - 0.5;
    std::string text;
    // Inverts WorldTransform::origin: origin (0, 0), pixels of 2 by 2 and 100 rows give C 1 and F
    // 199.
    for (const double number :
         {a, d, b, e, m_origin.x + a / 2 - bottom * b, m_origin.y + d / 2 - bottom * e}) {
        // Thrown before replaceFile is reached, so a number that is not finite leaves an existing
        // file as it was.
        if (!std::isfinite(number)) throw new FileIOException("Unknown Error", FileIOFailure::WriteFailed);
        text += fixedText(number, 37, 14) + "\n";
    }
    replaceFile(text.size(), text.data());
}

} // namespace Pictor
