// Presents an array of points to the functions that take a ConstVecAccessor. The array must outlive the view.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Containers/VecAccessor.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"

class PointView final : public ConstVecAccessor<double[3]> {
public:
    explicit PointView(const Arr<XYZ>& points) : m_points(points) {}

    int size() const override { return m_points.size(); }
    const XYZ::Array& operator[](int index) const override { return m_points[index]; }

private:
    const Arr<XYZ>& m_points;
};
