// Receives a journal entry as usage data. The application's journal manager makes one for each entry that is
// to be reported; whoever writes the entry hands it every name and value.
#pragma once

#include "Bedrock/Journal/Usage/InvolvementNames.h"

class AString;
class CoreId;

class ZQHEntryWrapperInterface {
public:
    virtual ~ZQHEntryWrapperInterface() = default;

    // The library passes false for every last flag.
    virtual void addState(InvolvementStates state, bool flag) = 0;
    virtual void addStringAttribute(InvolvementStringAttributes attribute, const AString& value,
                                    bool flag) = 0;
    virtual void addIntAttribute(InvolvementIntAttributes attribute, int value, bool flag) = 0;
    virtual void addDoubleAttribute(InvolvementDoubleAttributes attribute, double value, bool flag) = 0;
    virtual void addBoolAttribute(InvolvementBoolAttributes attribute, bool value, bool flag) = 0;

    virtual void startEntry(InvolvementWaypoints waypoint, const AString& text, CoreId id) = 0;
    virtual void startGenericEntry(InvolvementWaypoints waypoint, const AString& name) = 0;
    virtual void endEntry() = 0;
    virtual void reinitialize(bool flag) = 0; // the entry begins anew
};
