/*
 * Does the plane geometry for pixels: inclusive integer rectangles, points and vectors in double,
 * 3x3 matrices stored row by row, and the bounds of a polygon clipped to a rectangle. Points and
 * vectors compare with a small tolerance, and unit vectors are snapped to the axes so that
 * rounding noise does not spread. The clip walks the polygon edge by edge, each edge adding its
 * vertices to a running box, which is turned into integers at the end.
 */
#include "Pictor/Pixels/Geometry.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace Pictor {

namespace {

constexpr double tolerance = 1e-10;
constexpr double farAway = std::numeric_limits<double>::max();

// Makes a nearly axis-parallel unit vector exact: (1e-12, 0.9999) becomes (0, 1). If both parts
// are tiny, both become 0.
void snapToAxes(Vector2d& unit) {
    if (std::abs(unit.x) <= tolerance) {
        unit.x = 0;
        if (std::abs(unit.y) > tolerance) unit.y = std::copysign(1.0, unit.y);
    }
    if (std::abs(unit.y) <= tolerance) {
        unit.y = 0;
        if (std::abs(unit.x) > tolerance) unit.x = std::copysign(1.0, unit.x);
    }
}

bool isAffine(const Matrix3x3& matrix) { return matrix.m[6] == 0 && matrix.m[7] == 0 && matrix.m[8] == 1; }

// Clamps first, because casting a double outside the int range is undefined.
std::int32_t toCoordinate(double value) {
    return static_cast<std::int32_t>(std::clamp<double>(value, std::numeric_limits<std::int32_t>::min(),
                                                        std::numeric_limits<std::int32_t>::max()));
}

// Where an edge enters and leaves the strip between two parallel sides.
struct Crossing {
    double enterSide;
    double leaveSide;
    double enter;
    double leave;

    Crossing(double start, double delta, double low, double high) {
        // For an edge parallel to the sides, this makes leaveSide the side beyond which the edge
        // lies, as clipEdge needs it to choose the right corner.
        const bool ascending = delta > 0 || (delta == 0 && start > high);
        enterSide = ascending ? low : high;
        leaveSide = ascending ? high : low;
        if (delta != 0) {
            enter = (enterSide - start) / delta;
            leave = (leaveSide - start) / delta;
        } else {
            // Enter and leave are fractions of the edge, 0 at its start and 1 at its end. A
            // parallel edge has no crossing: it is either within the strip throughout or has left
            // it long ago.
            enter = -farAway;
            leave = low <= start && start <= high ? farAway : -farAway;
        }
    }
};

// The box starts inside out, so the first vertex sets all four sides.
struct VertexBounds {
    double minX = farAway;
    double minY = farAway;
    double maxX = -farAway;
    double maxY = -farAway;
    int count = 0;

    void add(double x, double y) {
        minX = std::min(minX, x);
        minY = std::min(minY, y);
        maxX = std::max(maxX, x);
        maxY = std::max(maxY, y);
        ++count;
    }
};

// One edge of the Liang-Barsky polygon clip: it emits the clipped edge, and the corners of the rectangle
// round which the polygon turns outside of it.
void clipEdge(const Point2d& start, const Point2d& end, const Rectangle2i& clip, VertexBounds& vertices) {
    const double dx = end.x - start.x;
    const double dy = end.y - start.y;
    const Crossing x(start.x, dx, clip.minX, clip.maxX);
    const Crossing y(start.y, dy, clip.minY, clip.maxY);
    const double firstEnter = std::min(x.enter, y.enter);
    const double lastEnter = std::max(x.enter, y.enter);
    const double firstLeave = std::min(x.leave, y.leave);
    if (firstEnter > 1) return;
    // The edge starts outside both strips and enters one of them, so the polygon may turn round
    // this corner. With a clip of 0 to 10, the edge (-10, -20) to (30, 10) enters x at 0.25 and
    // adds (0, 0).
    if (firstEnter > 0) vertices.add(x.enterSide, y.enterSide);
    if (lastEnter > 1 || (lastEnter <= 0 && firstLeave <= 0)) return;

    // One strip is left before the other is entered, so the edge misses the rectangle and only
    // passes a corner. The same edge leaves x at 0.5 and enters y at 0.67, which adds (10, 0).
    if (lastEnter > firstLeave) {
        if (x.enter > y.enter)
            vertices.add(x.enterSide, y.leaveSide);
        else
            vertices.add(x.leaveSide, y.enterSide);
        return;
    }
    // A start inside the rectangle is not added, since the previous edge has added it as its end.
    // From (-5, 5) to (5, 5) with a clip of 0 to 10, x is entered at 0.5: this adds (0, 5), and
    // the next step the end.
    if (lastEnter > 0) {
        if (x.enter > y.enter)
            vertices.add(x.enterSide, start.y + x.enter * dy);
        else
            vertices.add(start.x + y.enter * dx, y.enterSide);
    }
    if (firstLeave >= 1)
        vertices.add(end.x, end.y);
    else if (x.leave < y.leave)
        vertices.add(x.leaveSide, start.y + x.leave * dy);
    else
        vertices.add(start.x + y.leave * dx, y.leaveSide);
}

} // namespace

// Corners are inclusive: origin 10 and size 5 give 14, and sizeBetween gets the 5 back by adding
// 1. A size of 0 puts the far corner before the origin.
Size2i farCorner(const Size2i& origin, const Size2i& size) {
    return {origin.width + size.width - 1, origin.height + size.height - 1};
}

Size2i sizeBetween(const Size2i& farCorner, const Size2i& nearCorner) {
    return {farCorner.width - nearCorner.width + 1, farCorner.height - nearCorner.height + 1};
}

Rectangle2i::Rectangle2i(const Size2i& origin, const Size2i& size) : minX(origin.width), minY(origin.height) {
    const Size2i corner = farCorner(origin, size);
    maxX = corner.width;
    maxY = corner.height;
}

void Rectangle2i::makeEmpty() {
    minX = minY = std::numeric_limits<std::int32_t>::max();
    maxX = maxY = std::numeric_limits<std::int32_t>::min();
}

bool Rectangle2i::intersects(const Rectangle2i& other) const {
    // Sharing a single column or row is enough: 0 to 9 meets 9 to 20, but not 10 to 20.
    return other.minX <= maxX && other.minY <= maxY && other.maxX >= minX && other.maxY >= minY;
}

bool Rectangle2i::intersect(const Rectangle2i& other, Rectangle2i& common) const {
    // The output keeps its old value when nothing is shared.
    if (!intersects(other)) return false;
    common = {std::max(minX, other.minX), std::max(minY, other.minY), std::min(maxX, other.maxX),
              std::min(maxY, other.maxY)};
    return true;
}

bool Point2d::operator==(const Point2d& other) const {
    return std::abs(x - other.x) < tolerance && std::abs(y - other.y) < tolerance;
}

Vector2d Point2d::operator-(const Point2d& other) const { return {x - other.x, y - other.y}; }

Point2d Point2d::operator+(const Vector2d& vector) const { return {x + vector.x, y + vector.y}; }

Point2d& Point2d::operator+=(const Vector2d& vector) { return *this = *this + vector; }

double Point2d::distance(const Point2d& other) const { return std::hypot(other.x - x, other.y - y); }

void Point2d::transform(const Matrix3x3& matrix) {
    const double* m = matrix.m;
    const Point2d moved(m[0] * x + m[1] * y + m[2], m[3] * x + m[4] * y + m[5]);
    // A projective matrix needs the division by the third coordinate; for an affine one that is
    // exactly 1 and is skipped.
    const double scale = isAffine(matrix) ? 1.0 : 1.0 / (m[6] * x + m[7] * y + m[8]);
    *this = {moved.x * scale, moved.y * scale};
}

// A vector is a direction, so the translation in m[2] and m[5] is left out.
void Vector2d::transform(const Matrix3x3& matrix) {
    const double* m = matrix.m;
    const Vector2d moved(m[0] * x + m[1] * y, m[3] * x + m[4] * y);
    *this = isAffine(matrix) ? moved : moved / (m[6] * x + m[7] * y + m[8]);
}

void Vector2d::rotate(double angle) {
    if (angle == 0) return;
    const double cosine = std::cos(angle);
    const double sine = std::sin(angle);
    *this = {x * cosine - y * sine, x * sine + y * cosine};
    // A quarter turn of (1, 0) leaves about 6e-17 in x, which is made a true 0.
    if (std::abs(x) < tolerance) x = 0;
    if (std::abs(y) < tolerance) y = 0;
}

// Unlike normalized(), leaves a vector no longer than the tolerance as it is instead of blowing it
// up to length 1.
void Vector2d::normalize() {
    if (length() > tolerance) *this = normalized();
}

double Vector2d::length() const {
    if (x == 0) return std::abs(y);
    if (y == 0) return std::abs(x);
    return std::sqrt(x * x + y * y);
}

// Gives the angle from the x axis, from 0 up to a full turn. The arctangent covers only half a
// turn, so x < 0 adds pi: (-1, -1) gives pi/4, then 5pi/4. (1, -1) gives -pi/4, then 7pi/4. The
// zero vector counts as vertical and gives pi/2.
double Vector2d::angle() const {
    using std::numbers::pi;
    if (std::abs(x) <= tolerance) return y < 0 ? 3 * pi / 2 : pi / 2;
    double angle = std::atan(y / x);
    // Otherwise a tiny negative angle would jump to almost a full turn below.
    if (std::abs(angle) <= tolerance) angle = 0;
    if (x < 0) angle += pi;
    if (angle < 0) angle += 2 * pi;
    return angle;
}

// Has no direction and lies between 0 and pi: (1, 0) gives pi/2 to both (0, 1) and (0, -1).
double Vector2d::angleTo(const Vector2d& other) const {
    if (isCodirectional(other)) return 0;
    return std::abs(std::atan2(std::abs(x * other.y - y * other.x), dot(other)));
}

// Measures from this vector to the other one, in the positive sense of rotate(). For (0, 1) and
// the other (1, 0), the other is turned to (0, -1) and the result is 3pi/2.
double Vector2d::angleFrom(const Vector2d& other) const {
    Vector2d turned = other;
    turned.rotate(-angle());
    return turned.angle();
}

Vector2d Vector2d::normalized() const {
    const double size = length();
    if (size == 0) return {0, 0};
    Vector2d unit = *this * (1 / size);
    snapToAxes(unit);
    return unit;
}

bool Vector2d::isCodirectional(const Vector2d& other) const {
    Vector2d a = *this;
    Vector2d b = other;
    a.normalize();
    b.normalize();
    return (a - b).length() <= tolerance;
}

bool Vector2d::isParallel(const Vector2d& other) const {
    const Vector2d a = normalized();
    Vector2d b = other.normalized();
    // Opposite directions count as parallel, so one of them is flipped before comparing.
    if (a.dot(b) < 0) b.negate();
    return (a - b).length() <= tolerance;
}

bool Vector2d::isEqual(const Vector2d& other) const {
    return std::abs(x - other.x) <= tolerance && std::abs(y - other.y) <= tolerance;
}

// Keeps the length and the sign: (3, -4) becomes (0, -5). A tie goes to the x axis.
Vector2d Vector2d::nearestAxis() const {
    if (std::abs(x) >= std::abs(y)) return {std::copysign(length(), x), 0};
    return {0, std::copysign(length(), y)};
}

bool Vector2d::operator==(const Vector2d& other) const {
    return std::abs(x - other.x) < tolerance && std::abs(y - other.y) < tolerance;
}

// Divides the cofactors by the determinant, which must not be 0; the division reports no error and
// would fill the result with infinities or NaN.
Matrix3x3 Matrix3x3::inverse(const Matrix3x3& matrix) {
    const double* m = matrix.m;
    const double determinant = m[0] * (m[4] * m[8] - m[5] * m[7]) - m[1] * (m[3] * m[8] - m[5] * m[6]) +
                               m[2] * (m[3] * m[7] - m[4] * m[6]);
    const double scale = 1 / determinant;
    return {{(m[4] * m[8] - m[5] * m[7]) * scale, (m[2] * m[7] - m[1] * m[8]) * scale,
             (m[1] * m[5] - m[2] * m[4]) * scale, (m[5] * m[6] - m[3] * m[8]) * scale,
             (m[0] * m[8] - m[2] * m[6]) * scale, (m[2] * m[3] - m[0] * m[5]) * scale,
             (m[3] * m[7] - m[4] * m[6]) * scale, (m[1] * m[6] - m[0] * m[7]) * scale,
             (m[0] * m[4] - m[1] * m[3]) * scale}};
}

// Applied to a point, the product does b first and then a.
Matrix3x3 Matrix3x3::multiply(const Matrix3x3& a, const Matrix3x3& b) {
    Matrix3x3 product;
    for (int row = 0; row < 9; row += 3)
        for (int column = 0; column < 3; ++column)
            product.m[row + column] =
                a.m[row] * b.m[column] + a.m[row + 1] * b.m[column + 3] + a.m[row + 2] * b.m[column + 6];
    return product;
}

// Goes back from the first frame to its local coordinates, then out through the second. With equal
// axes and origins (1, 0) and (5, 0), the point (1, 0) moves to (5, 0).
Matrix3x3 Matrix3x3::fromFrames(const Frame& from, const Frame& to) {
    const auto matrixOf = [](const Frame& frame) {
        return Matrix3x3{{frame.xAxis.x, frame.yAxis.x, frame.origin.x, frame.xAxis.y, frame.yAxis.y,
                          frame.origin.y, 0, 0, 1}};
    };
    return multiply(matrixOf(to), inverse(matrixOf(from)));
}

// The translation is the centre minus the rotated centre, which keeps the centre in place. A
// quarter turn about (1, 0) has the translation (1, -1).
Matrix3x3 Matrix3x3::rotationAbout(double angle, const Point2d& centre) {
    const double cosine = std::cos(angle);
    const double sine = std::sin(angle);
    return {{cosine, -sine, centre.x - cosine * centre.x + sine * centre.y, sine, cosine,
             centre.y - sine * centre.x - cosine * centre.y, 0, 0, 1}};
}

bool clipPolygonBounds(const Rectangle2i& clip, std::span<const Point2d> polygon, Rectangle2i& bounds) {
    // A repeated closing point would make an edge without length, whose end would be counted as
    // one more vertex.
    if (polygon.size() > 1 && polygon.front() == polygon.back()) polygon = polygon.first(polygon.size() - 1);
    VertexBounds vertices;
    for (std::size_t i = 0; i < polygon.size(); ++i)
        clipEdge(polygon[i == 0 ? polygon.size() - 1 : i - 1], polygon[i], clip, vertices);
    // Fewer than three vertices enclose nothing, and the bounds stay untouched.
    if (vertices.count < 3) return false;
    // The minima lose their fraction while the maxima are rounded: 2.7 to 7.5 becomes 2 to 8, and
    // 7.4 would become 7.
    bounds = {toCoordinate(vertices.minX), toCoordinate(vertices.minY),
              toCoordinate(std::floor(vertices.maxX + 0.5)), toCoordinate(std::floor(vertices.maxY + 0.5))};
    return true;
}

} // namespace Pictor
