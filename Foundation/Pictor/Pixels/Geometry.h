// Positions, directions, sizes, rectangles and transforms in the plane: the terms in which a view of an image
// is described.
#pragma once

#include <cstdint>
#include <span>

namespace Pictor {

class Vector2d;

// A width and height; also an integer position or offset, then `width` is x and `height` is y.
struct Size2i {
    std::int32_t width = 0;
    std::int32_t height = 0;

    bool operator==(const Size2i&) const = default;
};

constexpr bool isEmpty(const Size2i& size) { return size.width < 1 || size.height < 1; }
constexpr Size2i transposed(const Size2i& size) { return {size.height, size.width}; }

// The last pixel inside a rectangle of this size.
Size2i farCorner(const Size2i& origin, const Size2i& size);
Size2i sizeBetween(const Size2i& farCorner, const Size2i& nearCorner);

// A rectangle of pixels; all four sides are inside it.
struct Rectangle2i {
    std::int32_t minX = 0;
    std::int32_t minY = 0;
    std::int32_t maxX = 0;
    std::int32_t maxY = 0;

    Rectangle2i() = default;
    Rectangle2i(std::int32_t x0, std::int32_t y0, std::int32_t x1, std::int32_t y1)
        : minX(x0), minY(y0), maxX(x1), maxY(y1) {}
    Rectangle2i(const Size2i& origin, const Size2i& size);

    Size2i origin() const { return {minX, minY}; }
    Size2i size() const { return sizeBetween({maxX, maxY}, {minX, minY}); }

    // The start of a bounding computation: any point extends it.
    void makeEmpty();
    bool intersects(const Rectangle2i& other) const;
    // Writes `common` only when the rectangles meet.
    bool intersect(const Rectangle2i& other, Rectangle2i& common) const;

    bool operator==(const Rectangle2i&) const = default;
};

// A 3x3 transform, row by row; the last row of an affine one is 0 0 1.
struct Matrix3x3 {
    double m[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};

    static Matrix3x3 identity() { return {}; }
    // The matrix must not be singular.
    static Matrix3x3 inverse(const Matrix3x3& matrix);
    static Matrix3x3 multiply(const Matrix3x3& a, const Matrix3x3& b);

    struct Frame;
    // Maps the first frame onto the second.
    static Matrix3x3 fromFrames(const Frame& from, const Frame& to);
    static Matrix3x3 rotationAbout(double angle, const struct Point2d& centre);
};

struct Point2d {
    double x = 0;
    double y = 0;

    Point2d() = default;
    Point2d(int px, int py) : x(px), y(py) {}
    Point2d(double px, double py) : x(px), y(py) {}

    // Equal within 1e-10.
    bool operator==(const Point2d& other) const;
    Vector2d operator-(const Point2d& other) const;
    Point2d operator+(const Vector2d& vector) const;
    Point2d& operator+=(const Vector2d& vector);

    double distance(const Point2d& other) const;
    void transform(const Matrix3x3& matrix);
};

using Coord2d = Point2d;

// A direction with a length. Whatever comes within 1e-10 of an axis is put onto it, so that a view rotated
// four times by a quarter is the view again.
class Vector2d {
public:
    double x = 0;
    double y = 0;

    Vector2d() = default;
    Vector2d(double vx, double vy) : x(vx), y(vy) {}

    void set(double vx, double vy) { *this = {vx, vy}; }
    void assign(const Vector2d& other) { *this = other; }

    // By the linear part of the matrix only.
    void transform(const Matrix3x3& matrix);
    void rotate(double angle);
    void normalize();
    void negate() { *this = -*this; }

    double length() const;
    // The direction in [0, 2 pi).
    double angle() const;
    // The angle between both vectors, in [0, pi].
    double angleTo(const Vector2d& other) const;
    // The direction of `other`, measured from this one, in [0, 2 pi).
    double angleFrom(const Vector2d& other) const;
    Vector2d normalized() const;
    Vector2d perpendicular() const { return {-y, x}; }
    double dot(const Vector2d& other) const { return x * other.x + y * other.y; }

    bool isCodirectional(const Vector2d& other) const;
    bool isParallel(const Vector2d& other) const;
    // As ==, but a difference of exactly 1e-10 is still equal.
    bool isEqual(const Vector2d& other) const;
    // The axis nearest to the vector, with the vector's length; x when both are as near.
    Vector2d nearestAxis() const;

    Vector2d operator-() const { return {-x, -y}; }
    Vector2d operator-(const Vector2d& other) const { return {x - other.x, y - other.y}; }
    Vector2d operator+(const Vector2d& other) const { return {x + other.x, y + other.y}; }
    Point2d operator-(const Point2d& point) const { return {x - point.x, y - point.y}; }
    Point2d operator+(const Point2d& point) const { return {x + point.x, y + point.y}; }
    Vector2d operator*(double factor) const { return {x * factor, y * factor}; }
    Vector2d operator/(double divisor) const { return {x / divisor, y / divisor}; }
    Vector2d& operator-=(const Vector2d& other) { return *this = *this - other; }
    Vector2d& operator+=(const Vector2d& other) { return *this = *this + other; }
    Vector2d& operator*=(double factor) { return *this = *this * factor; }
    Vector2d& operator/=(double divisor) { return *this = *this / divisor; }
    // Equal within 1e-10.
    bool operator==(const Vector2d& other) const;
};

// An origin and two axes.
struct Matrix3x3::Frame {
    Point2d origin;
    Vector2d xAxis;
    Vector2d yAxis;
};

// The pixel bounds of the part of a polygon that lies in `clip`; false, and no bounds, when none does.
bool clipPolygonBounds(const Rectangle2i& clip, std::span<const Point2d> polygon, Rectangle2i& bounds);

} // namespace Pictor
