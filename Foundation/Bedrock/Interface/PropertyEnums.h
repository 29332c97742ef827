// Public enumerations of properties and rendering assets.
#pragma once

#include "Bedrock/Interface/PublicEnum.h"

// clang-format off
#define PROPERTY_TYPE_VALUES(VALUE) \
    VALUE(Unknown, 0) \
    VALUE(Properties, 1) \
    VALUE(Boolean, 2) \
    VALUE(Enumeration, 3) \
    VALUE(Integer, 4) \
    VALUE(Float, 5) \
    VALUE(Double1, 6) \
    VALUE(Double2, 7) \
    VALUE(Double3, 8) \
    VALUE(Double4, 9) \
    VALUE(Double44, 10) \
    VALUE(String, 11) \
    VALUE(Time, 12) \
    VALUE(Distance, 14) \
    VALUE(Asset, 15) \
    VALUE(Reference, 16) \
    VALUE(Longlong, 17) \
    VALUE(ULonglong, 18) \
    VALUE(List, 19) \
    VALUE(Float3, 20)
// Defines the types of properties and of rendering assets as numbered, named values. PropertyType
// has no 13: that number has no name and is invalid, and Distance stays 14, so a loop over the
// numbers must expect the gap. RenderingAssetType::All is 16, the next number in the row and not a
// combination of bits, so test for it by comparison.
PUBLIC_ENUM(PropertyType, PROPERTY_TYPE_VALUES)
#undef PROPERTY_TYPE_VALUES

#define RENDERING_ASSET_TYPE_VALUES(VALUE) \
    VALUE(Invalid, 0) \
    VALUE(Generic, 1) \
    VALUE(Camera, 2) \
    VALUE(Lighting, 3) \
    VALUE(Appearance, 4) \
    VALUE(Content, 5) \
    VALUE(Decal, 6) \
    VALUE(Settings, 7) \
    VALUE(Environment, 8) \
    VALUE(Exposure, 9) \
    VALUE(PreviewScene, 10) \
    VALUE(DaylightPortal, 11) \
    VALUE(Colormap, 12) \
    VALUE(Bumpmap, 13) \
    VALUE(Decalmap, 14) \
    VALUE(Decalbumpmap, 15) \
    VALUE(All, 16)
PUBLIC_ENUM(RenderingAssetType, RENDERING_ASSET_TYPE_VALUES)
#undef RENDERING_ASSET_TYPE_VALUES
// clang-format on
