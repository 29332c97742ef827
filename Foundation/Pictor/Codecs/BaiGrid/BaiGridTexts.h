// The text files that may come with a binary grid: its projection and its colors.
#pragma once

#include "Pictor/Codecs/Georeference/Correlation.h"
#include "Pictor/Codecs/Georeference/GeoReferenceNaming.h"

#include <map>
#include <optional>
#include <string_view>

namespace Pictor {

struct BAIGridProjection {
    GeoProjectionKind kind =
        GeoProjectionKind::None; // also for the projections that have no kind, such as ALBERS
    GeoDatum datum = GeoDatum::None;
    GroundUnits units = GroundUnits::Unknown;
    std::optional<std::int32_t> zone;
};

// Reads prj.adf: the keywords Projection, Datum, Zone and Units, each followed by its value. Keywords and
// values match in any letter case, and may be cut short.
BAIGridProjection readProjection(std::string_view text);

struct BAIGridColors {
    // Red, green and blue of 256 entries, black where the file sets none; empty if it sets none at all.
    std::vector<std::uint8_t> colorMap;
    // The definition of each cell value; empty without a color map.
    std::map<std::string, std::string> domains;
};

// Reads a .clr file: lines of "index red green blue", and comments that start with '#'.
BAIGridColors readColorFile(std::string_view text);

// Reads the section <eainfo> of Metadata.xml. The third <attr> of <detailed> holds the domains. <eaover>
// holds "index red green blue" for each entry, with channels from 0 to 1; a blue has 11 characters and the
// next index follows it without a blank.
BAIGridColors readMetadata(std::string_view text);

} // namespace Pictor
