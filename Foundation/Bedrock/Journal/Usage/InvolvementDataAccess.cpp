/*
 * Turns enumerators into names by using their value as an index into the catalogue's tables, so an
 * enumeration and its table must keep the same order. No lookup checks the range: a value cast
 * from elsewhere must already be a valid enumerator.
 */
#include "Bedrock/Journal/Usage/InvolvementDataAccess.h"

#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Journal/Usage/ProcessPredefinedStrings.h"

namespace catalogue = ProcessPredefinedStrings;

AString InvolvementDataAccess::getJournalString(InvolvementWaypoints waypoint) {
    // Takes the key, not the name: COMMON_STARTUP gives "Jrn.Product Startup" here, but
    // "COMMON.STARTUP" from getWaypointName.
    return getGenericJournalString(catalogue::waypoints[int(waypoint)].key);
}

AString InvolvementDataAccess::getGenericJournalString(const AString& name) { return u"Jrn." + name; }

const TCHAR* InvolvementDataAccess::getWaypointName(InvolvementWaypoints waypoint) {
    return catalogue::waypoints[int(waypoint)].name;
}
const TCHAR* InvolvementDataAccess::getStateName(InvolvementStates state) {
    return catalogue::states[int(state)].name;
}
const TCHAR* InvolvementDataAccess::getStringAttributeName(InvolvementStringAttributes attribute) {
    return catalogue::stringAttributes[int(attribute)].name;
}
const TCHAR* InvolvementDataAccess::getIntAttributeName(InvolvementIntAttributes attribute) {
    return catalogue::intAttributes[int(attribute)].name;
}
const TCHAR* InvolvementDataAccess::getDoubleAttributeName(InvolvementDoubleAttributes attribute) {
    return catalogue::doubleAttributes[int(attribute)].name;
}
const TCHAR* InvolvementDataAccess::getBoolAttributeName(InvolvementBoolAttributes attribute) {
    return catalogue::boolAttributes[int(attribute)].name;
}

// Joined anew on each call from the installation directory; whether the file exists is not
// checked.
AString InvolvementDataAccess::getKPDPath() {
    return bootstrapInfo().installedDirectory + u"\\KPD\\kpdconfig.xml";
}
