// Turns an image by any angle as three shears: horizontal, vertical, horizontal. A positive angle turns the x
// axis towards the y axis, which is clockwise on the screen. The shears grow with the angle: turn by quarters
// first (`OrientedRotate`), and by at most 45 degrees here.
#pragma once

#include "Pictor/Pipeline/RowSources.h"
#include "Pictor/Pipeline/ShearInterface.h"
#include "Pictor/Pixels/DataBuffer.h"

#include <functional>

namespace Pictor {

class Rotate final : public ImageFilter {
public:
    // `angle` is in radians. `background`, a pixel of the chain's source or of the input, fills the corners.
    // The flags are those of `createShearFilter`, which also decides the output model.
    //
    // The output is the bounding box of the turned input. If the vertical shear has to go through a tiled
    // image (wide pixels, plain data, a window above 30 MB), the input is read here and the output has wider
    // margins. Throws ImageFilterException* unless `canShear` holds for the input's model.
    Rotate(RowProviderPtr input, double angle, const ImagePixel& background, bool rounded = false,
           bool keepAlpha = false, bool keepDataModel = false);

    void nextRow(DataBuffer& row) override;
    int rowsLeft() const override { return m_rowsLeft; }

    // The background as a pixel of the output.
    const ImagePixel& background() const { return m_background; }

    // Replaces a position in the input, which may lie outside of it, by the position in the output.
    void mapPoint(Size2i& point) const;

    // Whether such an input alone makes up every pixel of a box in the output that `counts`. `corner` is the
    // box's first pixel as a position in the input.
    static bool fills(const Size2i& boxSize, const Size2i& corner, const Size2i& inputSize, double angle,
                      const DataModel& model, bool rounded, bool keepAlpha,
                      const std::function<bool(int x, int y)>& counts);

    // Move a point as an X shear, or a `YShear` by -shear, moves the pixels of an image of that size.
    static void adjustEdge(const Size2i& size, double shear, Point2d& point);
    static void mapCorner(const Size2i& size, double shear, Coord2d& point);

private:
    template <class Snap> Point2d throughShears(Point2d point, Snap snap) const;
    Rectangle2i boundsIn(const Size2i& lastShearSize) const;

    const double m_alpha; // the factor of both horizontal shears
    const double m_beta;  // that of the vertical one
    const Size2i m_inputSize;
    Size2i m_firstShearSize;
    Size2i m_secondShearSize;
    Size2i m_cropOrigin;
    ImagePixel m_background;
    DataBuffer m_line;
    int m_rowsLeft = 0;
};

// An `Orient` followed by a `Rotate`. Reads the whole input while it is constructed.
class OrientedRotate final : public BufferedFilter {
public:
    OrientedRotate(RowProviderPtr input, Orientation orientation, double angle, const ImagePixel& background,
                   bool roundedShears = false, bool keepAlpha = false, bool keepDataModel = false);

    const Rotate& rotation() const { return static_cast<const Rotate&>(input()); }
};

// `point` is a position in the input as it lies after the orientation.
inline void mapPointThroughRotate(const OrientedRotate& filter, Size2i& point) {
    filter.rotation().mapPoint(point);
}

} // namespace Pictor
