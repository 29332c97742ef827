// The counterpart of Outline in a plane. Where no comment says otherwise, it behaves alike.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"
#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Geometry/Vectors/Scalars.h"

class ADumpContext;
class Envelope;
class Outline;

class Outline2d {
public:
    BEDROCK_PERSISTENT_VALUE(Outline2d)

    // The default is empty, and so is the box of an unset envelope or an empty outline.
    constexpr Outline2d() = default;
    explicit Outline2d(const Envelope& envelope);
    explicit Outline2d(const Outline& box); // drops z
    void copyOf(const Outline2d& other) { *this = other; }
    void makeEmpty() { *this = {}; }
    void makeZero();
    void makeInfinite();
    // Exchanges each minimum that exceeds its maximum; the default empty box becomes infinite.
    void normalize();

    const double* operator[](int row) const { return m_minmax[row]; }
    bool isEmpty() const;

    void addPoint(const double point[2]);
    void addPoints(const Arr<double[2]>& points);
    void addPoints(const Arr<Arr<double[2]>>& lists);
    void add(const Outline2d& other);
    void addMargin(double margin);
    // A negative factor is a fatal diagnostic.
    void inflate(double factor);
    // A failure leaves the EMPTY box.
    bool setToIntersection(const Outline2d* other, double tolerance);

    bool contains(const double point[2], double tolerance) const;
    bool containsOtherOutline(const Outline2d& other, double tolerance) const;
    bool intersects(const Outline2d& other, double tolerance) const;
    // Without a tolerance. `inside` receives whether this box lies within the other.
    bool intersects(const Outline2d& other, bool* inside) const;

    void dump(ADumpContext& dc) const;
    void dbgDraw() const {}

private:
    double m_minmax[2][2] = {{HugeCoordinate, HugeCoordinate}, {-HugeCoordinate, -HugeCoordinate}};
};
