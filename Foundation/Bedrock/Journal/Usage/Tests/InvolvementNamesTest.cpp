/*
 * Pins the catalogue's positions, sizes and names, and the exact text of the XML writers. The
 * first two tests read the tables and lookups alone; the last writes a file in the test folder and
 * compares all of it.
 */
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Journal/Usage/InvolvementDataAccess.h"
#include "Bedrock/Journal/Usage/ProcessPredefinedStrings.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"

using namespace InvolvementDataAccess;
namespace catalogue = ProcessPredefinedStrings;

TEST(InvolvementNames, HaveTheValuesOfTheirPlaces) {
    // An entry added, removed or moved ahead of these two shifts their values and fails the test.
    EXPECT_EQ(int(InvolvementWaypoints::BooleanControl), 58);
    // The last waypoint: 147 is the highest index of a table of 148.
    EXPECT_EQ(int(InvolvementWaypoints::ScheduleViewAnalytic), 147);
    const std::size_t sizes[] = {catalogue::waypoints.size(),        catalogue::states.size(),
                                 catalogue::stringAttributes.size(), catalogue::intAttributes.size(),
                                 catalogue::doubleAttributes.size(), catalogue::boolAttributes.size(),
                                 catalogue::dateAttributes.size()};
    // Compared as vectors, so that a failure shows all seven sizes at once.
    EXPECT_EQ(std::vector(std::begin(sizes), std::end(sizes)),
              (std::vector<std::size_t>{148, 83, 302, 201, 245, 55, 1}));
}

TEST(InvolvementNames, DifferForTheJournalAndForUsageData) {
    EXPECT_EQ(getJournalString(InvolvementWaypoints::COMMON_STARTUP), u"Jrn.Product Startup");
    EXPECT_EQ(getJournalString(InvolvementWaypoints::Command), u"Jrn.Command");
    EXPECT_EQ(AString(getWaypointName(InvolvementWaypoints::COMMON_STARTUP)), u"COMMON.STARTUP");
    EXPECT_EQ(AString(getWaypointName(InvolvementWaypoints::Command)), u"Ozn.Command");
    // No identifier of its own, so the prefix and the key make the name.
    EXPECT_EQ(AString(getStateName(InvolvementStates::FileImportState)), u"Ozn.State.FileImportState");
    // The enumerator ends in _2, but the name does not: it comes from the key.
    EXPECT_EQ(AString(getDoubleAttributeName(InvolvementDoubleAttributes::ARCloud3DScaleX_2)),
              u"Ozn.Attr.ARCloud3DScaleX");
}

TEST(InvolvementNames, AreDescribedWithGeneralTextsWhereTheyHaveNone) {
    const CString path = inTestFolder(u"description.xml");
    {
        // The inner block ends the life of the context before the file is read back.
        ADumpContext dc(new CStdioFile(path, CFile::modeCreate | CFile::modeWrite));
        // The first pass leaves every value empty and gets the general texts; the second brings
        // its own. Its groups have an empty part in the middle, which is kept, and one at the end,
        // which is dropped.
        for (const AString groups : {u"", u"OS,,Time,"}) {
            const bool isEmpty = groups.isEmpty();
            catalogue::writeDescription(dc, isEmpty ? u"" : u"Told");
            catalogue::writeCategory(dc, isEmpty ? u"" : u"Mine");
            catalogue::setDefaultAgregFunc(dc, isEmpty ? u"" : u"average");
            catalogue::addGroupsIfApplicable(dc, groups);
        }
    }
    // Both passes stand in one file: the first ends after its start tag, as it has no groups.
    EXPECT_EQ(contentOf(path),
              R"( description="Generic entity corresponding to equivalent Ostin journal entity.")"
              R"( category="OstinJournal" default_agreg_func="distinct">
 description="Told" category="Mine" default_agreg_func="average">
     <groups>
       <group name="OS" />
       <group name="" />
       <group name="Time" />
     </groups>
)");
}
