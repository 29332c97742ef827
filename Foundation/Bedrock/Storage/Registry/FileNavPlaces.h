// The places (folders and servers) that the file dialogs offer, kept for each user in the registry under
// HKEY_CURRENT_USER\Software\Corvanta\Ostin\<release>\Profiles\AllKwelDialogs.
//
// Place i, counted from 0 without gaps, has the texts PlacesOrder<i> (its location), PlacesOrder<i>Display
// and PlacesOrder<i>Ext. The list ends with a marker that has an empty location and neither of the other two.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Text/AString.h"

#include <optional>

class RegistryAccess;
class RegistryWriteAccess;

class FileNavPlace {
public:
    FileNavPlace() = default;
    FileNavPlace(const AString& location, const AString& displayName, const AString& extension)
        : location(location), displayName(displayName), extension(extension) {}

    void assign(const FileNavPlace& other) { *this = other; }
    friend bool operator==(const FileNavPlace&, const FileNavPlace&) = default;
    bool isSentinel() const { return location && location->isEmpty() && !displayName && !extension; }

    // Returns false, and empties the place, when the values are neither a whole place nor the end marker.
    bool readRegKeyValues(RegistryAccess* key, int index);
    // Deletes the values of the fields that the place does not have.
    bool writeRegKeyValues(RegistryWriteAccess* key, int index) const;

    std::optional<AString> location;
    std::optional<AString> displayName;
    std::optional<AString> extension;
};

// The end marker is the list's last entry.
class FileNavPlacesList {
public:
    // A list that breaks off before its end marker is read as empty. Without a key the list stays as it is.
    void readFromRegistry();
    void writeToRegistry() const;
    static bool hasRegKeyValues();

    int getPlacesCount() const { return m_places.size(); }
    FileNavPlace& operator[](int index) { return m_places[index]; }
    const FileNavPlace& operator[](int index) const { return m_places[index]; }
    int findItem(const AString& location) const; // -1 when there is none
    // An index outside the list only warns.
    void insertItem(const FileNavPlace& place, int index);
    void removeItem(int index);

    static AString getKeyPath();
    static AString getSubKeyName() { return u"AllKwelDialogs"; }

private:
    Arr<FileNavPlace> m_places;
};

// These change the list in the registry, and do nothing while there is none. A server is known by its
// location.
namespace FileNavPlaceUtils {

// A server that is listed already is updated where it is.
void insertServerInPlacesList(const AString& location, const AString& displayName, const AString& extension,
                              int index);
// A server that is listed already moves only when it is the last place; elsewhere it is updated where it is.
void makeServerFirstInPlacesList(const AString& location, const AString& displayName,
                                 const AString& extension);
void removeServerFromPlacesList(const AString& location, const AString& displayName,
                                const AString& extension);

} // namespace FileNavPlaceUtils
