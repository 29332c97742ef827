// The program's model. Its parts are of classes that only the modules know.
#pragma once

#include "Bedrock/Core/Containers/OwnerArr.h"
#include "Bedrock/Geometry/Bounds/Outline.h"
#include "Bedrock/Raster/ARasterImage.h"
#include "Bedrock/Units/AUnits.h"

class Facade : public AObject {
public:
    BEDROCK_PERSISTENT(Facade, AObject)

    OwnerArr<AObject> m_parts;
    Owner<AUnits> m_units;
    Owner<ARasterImage> m_photo;
    Outline m_bounds;
};

inline constexpr COLORREF brick = RGB(200, 60, 40);

// Ten feet wide, in metres, with the picture of that file and no parts.
Owner<Facade> makeFacade(const AString& photo);

// Draws the photo reduced, and returns the color in the middle of the drawing.
COLORREF drawnColorOf(Facade& facade);
