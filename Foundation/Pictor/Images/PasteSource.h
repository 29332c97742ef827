// Rows on their way into an image: converted to its model, cut at its edges, and with a key colour in the
// place of transparent pixels.
#pragma once

#include "Pictor/Pixels/Orientation.h"
#include "Pictor/Pixels/RowProvider.h"

namespace Pictor {

struct PasteSource {
    RowProviderPtr rows; // null when nothing of them lies in the image
    Size2i position;
    bool transparent = false;
    ImagePixel key;

    // Throws ImageException* (WrongModel) with this text when the rows cannot be converted.
    PasteSource(RowProviderPtr, const Size2i& position, ImageRep& image, const char* failure,
                Orientation orientation = Orientation::TopLeft);
    void makeTransparent();
};

} // namespace Pictor
