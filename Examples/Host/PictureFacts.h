// What the pictures chapter says about a picture of any format, and how it makes measured data visible.
#pragma once

#include "Pictor/Files/FileReadDescriptor.h"

#include <limits>
#include <optional>

struct ValueRange {
    bool isEmpty() const { return lowest > highest; }

    double lowest = std::numeric_limits<double>::infinity();
    double highest = -lowest;
    std::optional<double> noData = {};
};

const char* formatName(const Pictor::ImageFormatCodec* codec);

// Prints format, size, frames, model, placement, coordinate system and a few other properties.
void describePicture(const Pictor::FileReadDescriptor& file, const char* name);

// Of all color channels or samples; opacities, no-data values and what is not finite are left out.
ValueRange rangeOf(const Pictor::FileReadDescriptor& file, Pictor::RowProviderPtr rows);

// Converts to pixels that a screen shows. Elevations and other wide samples are stretched over their range,
// with black for no data; HDR colors are tone-mapped. Models of 8 bits and less stay as they are.
Pictor::RowProviderPtr visible(Pictor::RowProviderPtr rows, const ValueRange& range);
