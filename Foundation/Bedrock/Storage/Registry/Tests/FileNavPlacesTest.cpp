/*
 * Checks a list of places that is kept in the registry as numbered values, ended by an entry with
 * an empty name. store() writes single values directly, the functions under test change the list,
 * and storedPlaces() reads it back as one string.
 */
#include "Bedrock/Storage/Registry/FileNavPlaces.h"

#include "Bedrock/Storage/Registry/RegistryAccess.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

namespace {

using namespace FileNavPlaceUtils;

void store(const TCHAR* name, const TCHAR* value) {
    RegistryWriteAccess(HKEY_CURRENT_USER, u"Software\\Corvanta\\Ostin\\Corvanta Ostin 2019\\Profiles",
                        u"AllKwelDialogs")
        .writeString(name, value);
}

// The display names, and "." for the end marker.
AString storedPlaces() {
    FileNavPlacesList places;
    places.readFromRegistry();
    // The second read must replace the entries of the first; if it appended, the names would come
    // out twice.
    places.readFromRegistry();
    AString names;
    for (int i = 0; i < places.getPlacesCount(); ++i) names += places[i].displayName.value_or(u".");
    return names;
}

TEST(FileNavPlaces, AListIsReadOnlyWhenItIsComplete) {
    insertServerInPlacesList(u"a", u"A", u"", 0);
    store(u"PlacesOrder0", u"a");
    store(u"PlacesOrder0Display", u"A");
    store(u"PlacesOrder0Ext", u"");
    EXPECT_FALSE(FileNavPlacesList::hasRegKeyValues());
    store(u"PlacesOrder1", u"");
    EXPECT_EQ(storedPlaces(), u"A.");
    // A display name without its Ext value makes entry 1 incomplete, and the whole list is then
    // refused, "A" included.
    store(u"PlacesOrder1Display", u"half");
    EXPECT_EQ(storedPlaces(), u"");
}

TEST(FileNavPlaces, ServersAreInsertedMovedAndRemovedWithoutATrace) {
    store(u"PlacesOrder0", u"");
    makeServerFirstInPlacesList(u"a", u"A", u"");
    insertServerInPlacesList(u"c", u"C", u"", 1);
    insertServerInPlacesList(u"b", u"B", u"", 1);
    // "b" is already listed, so it keeps its place and takes the new display name.
    insertServerInPlacesList(u"b", u"b", u"", 0);
    EXPECT_EQ(storedPlaces(), u"AbC.");
    makeServerFirstInPlacesList(u"b", u"B", u"");
    // Two plain moves to the front would give "CBA."; the expected order fits an exchange with the
    // first place: "AbC.", "BAC.", "CAB.".
    makeServerFirstInPlacesList(u"c", u"C", u"");
    EXPECT_EQ(storedPlaces(), u"CAB.");
    removeServerFromPlacesList(u"c", u"", u"");
    // The server is named "a", so "A" matches nothing and the entry stays.
    removeServerFromPlacesList(u"A", u"", u"");
    const ReportRecorder reports;
    insertServerInPlacesList(u"d", u"D", u"", 9);
    EXPECT_EQ(reports.warnings.size(), 1u);
    EXPECT_EQ(storedPlaces(), u"AB.");
}

} // namespace
