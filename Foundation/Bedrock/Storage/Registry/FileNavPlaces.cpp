/*
 * Keeps a user's list of places in the registry, as numbered groups of texts with a marker at the
 * end. The edits in FileNavPlaceUtils go through editPlaces(), which holds a registry update,
 * reads the whole list, lets a lambda change it and writes it back only if the lambda returns
 * true. The marker is an entry like the others, so getPlacesCount() includes it and it shifts when
 * places are inserted or removed.
 */
#include "Bedrock/Storage/Registry/FileNavPlaces.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Storage/Registry/RegistryAccess.h"

namespace {

// Reading stops after this many entries, the end marker included.
constexpr int mostPlaces = 6500;

// Reading and writing both walk this table, so their value names agree: index 3 gives
// PlacesOrder3, PlacesOrder3Display and PlacesOrder3Ext.
constexpr struct {
    std::optional<AString> FileNavPlace::* member;
    const char* suffix;
} fields[] = {{&FileNavPlace::location, ""},
              {&FileNavPlace::displayName, "Display"},
              {&FileNavPlace::extension, "Ext"}};

AString valueName(int index, const char* suffix) {
    return AString().format("PlacesOrder%d%s", index, suffix);
}

// Lets `change` edit the stored list while no other process does; it returns whether to write the list back.
template <class Change> void editPlaces(Change change) {
    const platform::RegistryUpdate update;
    FileNavPlacesList places;
    places.readFromRegistry();
    // A list that is missing or broken has no entries, not even the marker, and is neither changed
    // nor written.
    if (places.getPlacesCount() > 0 && change(places)) places.writeToRegistry();
}

bool overwrite(FileNavPlace& listed, const FileNavPlace& place) {
    // exchange() returns the old place, so an update that changes nothing returns false and causes
    // no write.
    return std::exchange(listed, place) != place;
}

} // namespace

bool FileNavPlace::readRegKeyValues(RegistryAccess* key, int index) {
    if (!key || !key->isOpen()) return false;
    *this = {};
    // A missing value stays nullopt, while an empty text is kept as a text; the end marker is
    // recognized by this difference.
    for (const auto& [member, suffix] : fields)
        if (AString text; key->readString(valueName(index, suffix), &text)) this->*member = text;
    if ((location && displayName && extension) || isSentinel()) return true;
    *this = {};
    return false;
}

bool FileNavPlace::writeRegKeyValues(RegistryWriteAccess* key, int index) const {
    if (!key || !key->isOpen()) return false;
    bool isWritten = true;
    for (const auto& [member, suffix] : fields) {
        const AString name = valueName(index, suffix);
        // When the marker moves to a lower index, the Display and Ext of the place that was there
        // have to go, or it would no longer read as the marker.
        if (!(this->*member))
            RegDeleteValueW(*key, name);
        else if (!key->writeString(name, *(this->*member)))
            isWritten = false;
    }
    return isWritten;
}

AString FileNavPlacesList::getKeyPath() {
    return u"Software\\Corvanta\\Ostin\\" + AutoName::getProductReleaseName(/*releasedForm=*/true) +
           u"\\Profiles";
}

void FileNavPlacesList::readFromRegistry() {
    RegistryAccess key(HKEY_CURRENT_USER, getKeyPath(), getSubKeyName());
    if (!key.isOpen()) return;
    m_places.clear();
    // The marker is appended before the test sees it, so it becomes the last entry.
    for (FileNavPlace place; !place.isSentinel() && m_places.size() < mostPlaces;) {
        if (!place.readRegKeyValues(&key, m_places.size())) return m_places.clear();
        m_places.appendOne(place);
    }
}

void FileNavPlacesList::writeToRegistry() const {
    const platform::RegistryUpdate update; // all places or none
    RegistryWriteAccess key(HKEY_CURRENT_USER, getKeyPath(), getSubKeyName());
    // After a removal, old values behind the marker stay in the registry, but reading ends at the
    // marker.
    for (int i = 0; i < m_places.size(); ++i) m_places[i].writeRegKeyValues(&key, i);
}

bool FileNavPlacesList::hasRegKeyValues() {
    FileNavPlacesList places;
    places.readFromRegistry();
    return places.getPlacesCount() > 0;
}

int FileNavPlacesList::findItem(const AString& location) const {
    return m_places.find(
        [&](const FileNavPlace& place) { return place.location && *place.location == location; });
}

void FileNavPlacesList::insertItem(const FileNavPlace& place, int index) {
    if (index < 0 || index > m_places.size()) return dbgWarn("index is out of range");
    m_places.insertOne(index, place);
}

void FileNavPlacesList::removeItem(int index) {
    if (index < 0 || index >= m_places.size()) return dbgWarn("index is out of range");
    m_places.remove(index);
}

void FileNavPlaceUtils::insertServerInPlacesList(const AString& location, const AString& displayName,
                                                 const AString& extension, int index) {
    const FileNavPlace place(location, displayName, extension);
    editPlaces([&](FileNavPlacesList& places) {
        if (const int found = places.findItem(location); found >= 0) return overwrite(places[found], place);
        places.insertItem(place, index);
        return true;
    });
}

void FileNavPlaceUtils::makeServerFirstInPlacesList(const AString& location, const AString& displayName,
                                                    const AString& extension) {
    const FileNavPlace place(location, displayName, extension);
    editPlaces([&](FileNavPlacesList& places) {
        const int found = places.findItem(location);
        // The marker is at count - 1, so the last place is at count - 2: with three places the
        // count is 4 and this is 2.
        const int lastPlace = places.getPlacesCount() - 2;
        if (found >= 0 && found < lastPlace) return overwrite(places[found], place);
        // With the marker alone, lastPlace is -1 and so is `found` for an unlisted server, hence
        // the test for found >= 0.
        if (found >= 0 && found == lastPlace) places.removeItem(found);
        places.insertItem(place, 0);
        return true;
    });
}

void FileNavPlaceUtils::removeServerFromPlacesList(const AString& location, const AString&, const AString&) {
    editPlaces([&](FileNavPlacesList& places) {
        const int found = places.findItem(location);
        if (found >= 0) places.removeItem(found);
        return found >= 0;
    });
}
