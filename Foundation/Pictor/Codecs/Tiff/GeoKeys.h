// The GeoKey directory of a TIFF, through libgeotiff and the EPSG database of PROJ. Both libraries are loaded
// when they are first needed: together they take longer to start than all the rest of this library.
//
// All calls into them are made under one mutex of the process.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

struct gtiff;
struct tiff;

namespace Pictor {

enum class GeoKey {
    ModelType = 1024,  // a GeoModelType
    RasterType = 1025, // a RasterType
    Citation = 1026,   // text
    GeographicSystem = 2048,
    AngularUnits = 2054,
    ProjectedSystem = 3072,
    LinearUnits = 3076,
    VerticalSystem = 4096,
    VerticalUnits = 4099,
};

enum class GeoModelType : std::uint16_t { Unknown, Projected, Geographic, Geocentric };

// Codes of the EPSG registry.
namespace Epsg {
enum : std::uint16_t {
    Metre = 9001,
    Foot = 9002,
    UsSurveyFoot = 9003,
    ModifiedAmericanFoot = 9004,
    ClarkesFoot = 9005,
    IndianFoot = 9006,
    Radian = 9101,
    Degree = 9102,
    ArcSecond = 9104,
    Grad = 9105,
    DegreesMinutesSeconds = 9108,
    DegreeAsSupplied = 9122, // in whatever notation
    UserDefined = 32767,
};
}

class GeoKeys {
public:
    // What the keys amount to, with what they leave out filled in from the registry.
    struct Definition {
        std::uint16_t projectedSystem = Epsg::UserDefined;
        std::uint16_t geographicSystem = Epsg::UserDefined;
        std::uint16_t lengthUnit = Epsg::UserDefined;
        std::uint16_t angleUnit = Epsg::UserDefined;
    };

    // Takes the keys of the handle's current directory. The handle must outlive this object.
    explicit GeoKeys(tiff* handle);
    GeoKeys(const GeoKeys&) = delete;
    GeoKeys& operator=(const GeoKeys&) = delete;
    ~GeoKeys();

    // False when the keys are damaged or the libraries are missing. Call nothing else then.
    bool isOpen() const { return m_keys != nullptr; }

    // A key that is stored with another type counts as absent.
    std::optional<std::uint16_t> code(GeoKey key) const;
    std::string text(GeoKey key) const;
    Definition definition() const;

    void set(GeoKey key, std::uint16_t code);
    void set(GeoKey key, const std::string& text);
    // Sets the tags of the handle from the keys.
    bool write();

    // GeoKey::ProjectedSystem or GeoKey::GeographicSystem. The registry decides, because newer codes do not
    // keep to the ranges of the GeoTIFF standard. Returns nothing for a code that neither knows.
    static std::optional<GeoKey> kindOf(std::uint32_t system);

    struct Axes {
        std::uint16_t unit;
        bool startsWithNorth; // the registry gives a position as (north, east)
    };
    // Of a vertical system, only the unit counts. Returns nothing for a compound one, and for one that the
    // registry does not have.
    static std::optional<Axes> axesOf(std::uint32_t system);

    // --- About a coordinate system; `kind` is GeoKey::ProjectedSystem or GeoKey::GeographicSystem.

    // "WGS 84 / UTM zone 15N"; empty when the registry has no such system.
    std::string registeredName(GeoKey kind, std::uint16_t system) const;
    // "WGS84 UTM zone 15N", or "Unknown-" and the code.
    std::string shortName(GeoKey kind, std::uint16_t system) const;
    // The unit to assume when no key names one.
    std::uint16_t usualUnit(GeoKey kind, std::uint16_t system) const;

private:
    gtiff* m_keys = nullptr;
};

} // namespace Pictor
