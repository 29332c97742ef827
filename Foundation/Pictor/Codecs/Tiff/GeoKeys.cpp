/*
 * Wraps the GeoKeys of one TIFF directory and looks coordinate systems up in the EPSG database.
 * Library calls go through a LockedLibrary, which holds a mutex that is not recursive, so a method
 * must not hold one while it calls lookUp or another method that locks. One PROJ context, made
 * when the library loads, serves the lookups and is attached to each set of keys. Without it,
 * m_keys stays null and lookups return nothing.
 */
#include "Pictor/Codecs/Tiff/GeoKeys.h"

#include "Platform/Base/LazyLibrary.h"

#include <algorithm>
#include <geotiff/geo_normalize.h>
#include <geotiff/geotiff.h>
#include <memory>
#include <mutex>
#include <proj.h>

namespace Pictor {

namespace {

// The constructor body can already call the functions below, because member initializers run
// before it. A null context is the sign for the rest of the code that the libraries cannot be
// used.
struct Library : platform::LazyLibrary {
    Library() : LazyLibrary("libgeotiff.so.5") {
        if (isLoaded()) context = proj_context_create();
        if (context) proj_log_level(context, PJ_LOG_NONE);
    }

    LAZY_FUNCTION(GTIFAttachPROJContext);
    LAZY_FUNCTION(GTIFFree);
    LAZY_FUNCTION(GTIFFreeMemory);
    LAZY_FUNCTION(GTIFGetDefn);
    LAZY_FUNCTION(GTIFGetGCSInfoEx);
    LAZY_FUNCTION(GTIFGetPCSInfoEx);
    LAZY_FUNCTION(GTIFKeyGetASCII);
    LAZY_FUNCTION(GTIFKeyGetSHORT);
    LAZY_FUNCTION(GTIFKeySet);
    LAZY_FUNCTION(GTIFNewEx);
    LAZY_FUNCTION(GTIFValueName);
    LAZY_FUNCTION(GTIFWriteKeys);
    LAZY_FUNCTION(proj_context_create);
    LAZY_FUNCTION(proj_create_from_database);
    LAZY_FUNCTION(proj_crs_get_coordinate_system);
    LAZY_FUNCTION(proj_cs_get_axis_info);
    LAZY_FUNCTION(proj_destroy);
    LAZY_FUNCTION(proj_log_level);

    PJ_CONTEXT* context = nullptr; // keeps the database open for the life of the process
};

// Initialized at compile time, so even a constructor of another static object can lock it.
constinit std::mutex g_mutex;

// Holds the mutex while it lives.
class LockedLibrary {
public:
    const Library* operator->() const {
        // Built at the first call, when m_lock is already held, so loading happens under the mutex
        // too.
        static const Library library;
        return &library;
    }

private:
    const std::lock_guard<std::mutex> m_lock{g_mutex};
};

struct RegistryEntry {
    std::string name;
    std::uint16_t unit;
};

// Asks the projected or the geographic table for the name and unit of a code. The two calls return
// their unit in different places: the length unit is the last argument but one, the angle unit the
// last. Takes the lock itself.
std::optional<RegistryEntry> lookUp(GeoKey kind, std::uint16_t system) {
    const LockedLibrary library;
    if (!library->context) return {};
    char* name = nullptr;
    short unit = 0;
    const bool isFound =
        kind == GeoKey::ProjectedSystem
            ? library->GTIFGetPCSInfoEx(library->context, system, &name, nullptr, &unit, nullptr)
            : library->GTIFGetGCSInfoEx(library->context, system, &name, nullptr, nullptr, &unit);
    // Copies the name before the library frees it; a null name becomes an empty string.
    const RegistryEntry entry{name ? name : "", std::uint16_t(unit)};
    library->GTIFFreeMemory(name);
    return isFound ? std::optional(entry) : std::nullopt;
}

// Given to libgeotiff as its message handler, so that complaints about damaged keys are not
// printed.
void ignoreMessage(GTIF*, int, const char*, ...) {}

} // namespace

GeoKeys::GeoKeys(tiff* handle) {
    const LockedLibrary library;
    if (library->context) m_keys = library->GTIFNewEx(handle, ignoreMessage, nullptr);
    if (m_keys) library->GTIFAttachPROJContext(m_keys, library->context);
}

GeoKeys::~GeoKeys() {
    if (m_keys) LockedLibrary()->GTIFFree(m_keys);
}

std::optional<std::uint16_t> GeoKeys::code(GeoKey key) const {
    std::uint16_t value = 0;
    if (LockedLibrary()->GTIFKeyGetSHORT(m_keys, geokey_t(key), &value, /*index=*/0, /*count=*/1) != 1)
        return {};
    return value;
}

std::string GeoKeys::text(GeoKey key) const {
    // Starts as zeros, so an absent key gives an empty string. The search below stops one short of
    // the end, which limits the result to 1023 characters.
    char text[1024] = {};
    LockedLibrary()->GTIFKeyGetASCII(m_keys, geokey_t(key), text, sizeof text);
    return std::string(text, std::find(text, text + sizeof text - 1, '\0'));
}

GeoKeys::Definition GeoKeys::definition() const {
    GTIFDefn full = {};
    const LockedLibrary library;
    // It makes contexts of its own, which print what the default one would.
    const PJ_LOG_LEVEL level = library->proj_log_level(nullptr, PJ_LOG_NONE);
    const bool isDefined = library->GTIFGetDefn(m_keys, &full);
    // The null context is the default one of the process, so its level is put back for other users
    // of PROJ.
    library->proj_log_level(nullptr, level);
    if (!isDefined) return {};
    return {.projectedSystem = std::uint16_t(full.PCS),
            .geographicSystem = std::uint16_t(full.GCS),
            .lengthUnit = std::uint16_t(full.UOMLength),
            .angleUnit = std::uint16_t(full.UOMAngle)};
}

void GeoKeys::set(GeoKey key, std::uint16_t code) {
    // The value is a variadic argument: a single short is passed as an int, not through a pointer.
    LockedLibrary()->GTIFKeySet(m_keys, geokey_t(key), TYPE_SHORT, /*count=*/1, int(code));
}

void GeoKeys::set(GeoKey key, const std::string& text) {
    // For text, libgeotiff measures the terminated string itself, so the count is 0.
    LockedLibrary()->GTIFKeySet(m_keys, geokey_t(key), TYPE_ASCII, /*count=*/0, text.c_str());
}

bool GeoKeys::write() { return LockedLibrary()->GTIFWriteKeys(m_keys); }

// Only codes from 4000 to 19999 need the registry. 32615 is projected by its range alone; 4326 is
// geographic unless the projected table has it, even when the libraries are missing. From 5000 on,
// a code in neither table gives nothing. Takes no lock, because lookUp does.
std::optional<GeoKey> GeoKeys::kindOf(std::uint32_t system) {
    if (system < 2000 || system >= Epsg::UserDefined) return {};
    if (system < 4000 || system >= 20000) return GeoKey::ProjectedSystem;
    if (lookUp(GeoKey::ProjectedSystem, std::uint16_t(system))) return GeoKey::ProjectedSystem;
    if (system < 5000 || lookUp(GeoKey::GeographicSystem, std::uint16_t(system)))
        return GeoKey::GeographicSystem;
    return {};
}

std::optional<GeoKeys::Axes> GeoKeys::axesOf(std::uint32_t system) {
    const LockedLibrary library;
    PJ_CONTEXT* const context = library->context;
    if (!context) return {};
    // The objects are declared after the lock and so are destroyed before it is released.
    const auto destroy = [&library](PJ* object) { library->proj_destroy(object); };
    using Object = std::unique_ptr<PJ, decltype(destroy)>;
    const Object crs(library->proj_create_from_database(context, "EPSG", std::to_string(system).c_str(),
                                                        PJ_CATEGORY_CRS, /*usePROJAlternativeGridNames=*/0,
                                                        /*options=*/nullptr),
                     destroy);
    const Object axes(crs ? library->proj_crs_get_coordinate_system(context, crs.get()) : nullptr, destroy);
    // These strings belong to the axis object, so they are used up before it goes.
    const char *name = nullptr, *direction = nullptr, *unit = nullptr;
    if (!axes || !library->proj_cs_get_axis_info(context, axes.get(), /*index=*/0, &name, nullptr, &direction,
                                                 nullptr, nullptr, nullptr, &unit))
        return {};
    // Around a pole both axes point the same way, and only their names tell them apart.
    const std::string_view axis = name;
    // The name is tested before the direction: an axis called "Easting" that points north gives
    // false, one called "Northing" gives true whatever its direction.
    const bool startsWithNorth = axis.starts_with("Northing") ||
                                 (std::string_view(direction) == "north" && !axis.starts_with("Easting"));
    // The unit arrives as the text of its code, such as "9001"; without one it is 0.
    return Axes{std::uint16_t(unit ? std::atoi(unit) : 0), startsWithNorth};
}

std::string GeoKeys::registeredName(GeoKey kind, std::uint16_t system) const {
    const std::optional<RegistryEntry> entry = lookUp(kind, system);
    return entry ? entry->name : "";
}

std::string GeoKeys::shortName(GeoKey kind, std::uint16_t system) const {
    // The name is copied within this statement, while the temporary still holds the lock, since
    // the library may reuse its buffer for the next unknown code.
    std::string name = LockedLibrary()->GTIFValueName(geokey_t(kind), system); // "PCS_WGS84_UTM_zone_15N"
    // Drops "PCS_" from the example above. "Unknown-" and a number has no underscore and stays
    // whole, which coordinateSystemName relies on.
    if (const std::size_t prefixEnd = name.find('_'); prefixEnd != name.npos) name.erase(0, prefixEnd + 1);
    std::ranges::replace(name, '_', ' ');
    return name;
}

// A projected system without an entry counts as metres. A geographic one up to 4904 gives grads if
// registered so, degrees if registered in metres or not at all, and otherwise degrees, minutes and
// seconds; later ones give degrees.
std::uint16_t GeoKeys::usualUnit(GeoKey kind, std::uint16_t system) const {
    const std::optional<RegistryEntry> entry = lookUp(kind, system);
    if (kind == GeoKey::ProjectedSystem) return entry ? entry->unit : std::uint16_t(Epsg::Metre);
    // The registry of the time of the first GeoTIFF files gave these systems in degrees, minutes and seconds.
    constexpr std::uint16_t lastEarlySystem = 4904;
    if (!entry || system > lastEarlySystem || entry->unit == Epsg::Metre) return Epsg::Degree;
    return entry->unit == Epsg::Grad ? Epsg::Grad : Epsg::DegreesMinutesSeconds;
}

} // namespace Pictor
