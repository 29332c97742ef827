// Looks up the names of journal entries and their values: the one that stands in the journal and the one that
// usage data know. All of them are constants.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Journal/Usage/InvolvementNames.h"

namespace InvolvementDataAccess {

AString getJournalString(InvolvementWaypoints waypoint); // "Jrn.Command"
AString getGenericJournalString(const AString& name);    // "Jrn." and the name

const TCHAR* getWaypointName(InvolvementWaypoints waypoint);
const TCHAR* getStateName(InvolvementStates state);
const TCHAR* getStringAttributeName(InvolvementStringAttributes attribute);
const TCHAR* getIntAttributeName(InvolvementIntAttributes attribute);
const TCHAR* getDoubleAttributeName(InvolvementDoubleAttributes attribute);
const TCHAR* getBoolAttributeName(InvolvementBoolAttributes attribute);

AString getKPDPath(); // the configuration file of the usage-data programme

} // namespace InvolvementDataAccess
