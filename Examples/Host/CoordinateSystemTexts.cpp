/*
 * Answers Pictor's requests for texts from a table of ids that is filled once, when the object is
 * constructed. The constructor makes the object the provider and remembers the one before it,
 * which the destructor puts back. Objects that overlap must therefore end in the reverse order of
 * their construction.
 */
#include "CoordinateSystemTexts.h"

#include "Pictor/Codecs/Georeference/GeoReferenceNaming.h"

using namespace Pictor;

namespace {

constexpr std::pair<int, const char*> fixedTexts[] = {
    {15110, "unknown datum,"},
    {15111, "NAD27,"},
    {15112, "NAD83,"},
    {15113, "WGS 72,"},
    {15114, "WGS 84,"},
    {15115, "Old Hawaiian,"},
    {15116, "Puerto Rico,"},
    {15300, "geographic"},
    {15301, "unknown projection"},
    {15302, "zone %1!d!"},
    {15303, "UTM zone %1!d!"},
    {15304, "UTM zone %1!d! north"},
    {15305, "UTM zone %1!d! south"},
    {15306, "State Plane zone %1!d!"},
};

// A State Plane zone is named by its number.
std::map<int, std::string> allTexts() {
    using namespace GeoReferenceNaming;
    std::map<int, std::string> texts(std::begin(fixedTexts), std::end(fixedTexts));
    constexpr std::uint32_t highestZone = 5400;
    for (std::uint32_t zone = 0, index; zone <= highestZone; ++zone)
        if (statePlaneZoneIndex(zone, index))
            texts[statePlaneZoneTextId(index)] = "State Plane zone " + std::to_string(zone);
    return texts;
}

} // namespace

// m_texts is declared first, so the table is complete before Pictor can ask for a text.
CoordinateSystemTexts::CoordinateSystemTexts() : m_texts(allTexts()), m_previous(setTextProvider(this)) {}

CoordinateSystemTexts::~CoordinateSystemTexts() { setTextProvider(m_previous); }

bool CoordinateSystemTexts::text(int id, StringBuffer& text) {
    const auto found = m_texts.find(id);
    if (found == m_texts.end()) return false;
    // Each char becomes one UTF-16 unit, which is right for ASCII texts only.
    text = StringBuffer(std::u16string(found->second.begin(), found->second.end()));
    return true;
}
