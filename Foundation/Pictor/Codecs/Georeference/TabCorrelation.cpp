/*
 * Turns the control points of a TAB file into an origin and a pixel size. Each accepted line adds
 * one mark to the columns and one to the rows; `Axis` then fits each direction on its own, which
 * is enough because no rotation is assumed. The results are moved from pixel centres to the outer
 * edge of the image, using the row count that must have been set before.
 */
#include "Pictor/Codecs/Georeference/TabCorrelation.h"

#include "Pictor/Codecs/Georeference/TextLines.h"
#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Codecs/Streams/FieldText.h"

#include <cmath>
#include <utility>

namespace Pictor {

namespace {

constexpr int nameText = 15119;
constexpr std::uint64_t maxFileBytes = 1048575;
constexpr std::size_t maxPoints = 100;

// One coordinate of a control point.
struct Mark {
    double ground;
    double pixel;
};

// Takes "( first , second".
std::optional<Point2d> takePair(std::string_view& text) {
    // The closing parenthesis is left to the caller, which asks for it after the ground pair only.
    if (!takeCharacter(text, '(')) return {};
    const std::optional<double> first = takeReal(text);
    if (!first || !takeCharacter(text, ',')) return {};
    const std::optional<double> second = takeReal(text);
    if (!second) return {};
    return Point2d(*first, *second);
}

struct Axis {
    // Measured from the first point to the last one that differs from it both on the ground and in pixels.
    Axis(const std::vector<Mark>& marks, double defaultScale) : scale(defaultScale) {
        const Mark& first = marks.front();
        for (const Mark& mark : marks)
            if (mark.pixel != first.pixel && mark.ground != first.ground)
                scale = (mark.pixel - first.pixel) / (mark.ground - first.ground);
        // The scale is a divisor here and in `readSideCar`, so it must not be zero.
        if (scale == 0) scale = 1;
        // A point at pixel 0 gives the value directly. Otherwise it is extrapolated: ground 1005
        // at pixel 10 with 2 pixels per unit gives 1005 - 10 / 2 = 1000.
        const auto atZero = std::ranges::find(marks, 0.0, &Mark::pixel);
        groundAtZero = atZero != marks.end() ? atZero->ground : first.ground - first.pixel / scale;
    }

    double scale;        // pixels per ground unit
    double groundAtZero; // of the centre of the first column or row
};

} // namespace

FormatCodecTabCorrelation::FormatCodecTabCorrelation(const ImageFormatCodec* codec,
                                                     const FileSpecifier& image, ReadArgument* resolver)
    : ClonedProperty(nameText) {
    find(codec, image, resolver, u".tab");
}

void FormatCodecTabCorrelation::readSideCar() {
    // The flag is cleared first, so that each early return below leaves the property invalid.
    if (!std::exchange(m_isValid, false)) return;
    const BoundedReader file(m_path.file);
    if (file.size() > maxFileBytes) return;
    const std::string text = file.readText(0, file.size());

    std::vector<Mark> columns, rows;
    const char* cursor = text.c_str();
    for (std::string line; columns.size() < maxPoints && readTextLine(cursor, line);) {
        std::string_view rest = line;
        const std::optional<Point2d> ground = takePair(rest);
        if (!ground || !takeCharacter(rest, ')')) continue;
        const std::optional<Point2d> pixel = takePair(rest);
        if (!pixel) continue;
        columns.push_back({ground->x, std::trunc(pixel->x)});
        rows.push_back({ground->y, std::trunc(pixel->y)});
    }
    if (columns.empty()) return;

    const Axis x(columns, m_secondVector.x), y(rows, m_secondVector.y);
    // The y scale is negative where rows run downwards. With 10 rows, scales 2 and -2 and the
    // first pixel's centre at (1000, 5000), the lower left corner is (1000 - 0.25, 5000 - 5 +
    // 0.25) = (999.75, 4995.25).
    m_origin = {x.groundAtZero - 0.5 / x.scale, y.groundAtZero + m_rows / y.scale - 0.5 / y.scale, 0};
    m_firstVector = {1, 1};
    m_secondVector = {1 / std::abs(x.scale), 1 / std::abs(y.scale)};
    m_rotation = 0;
    m_units = GroundUnits::Unknown;
    m_isValid = isPlausible();
}

} // namespace Pictor
