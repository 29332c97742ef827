// The base of private configurations that decide how the library works inside, and the settings of the
// section "Tuning", which hold before any other object exists.
#pragma once

#include "Bedrock/Managers/Settings/PrivateConfiguration.h"

// What the receiver of a broadcast returns: 1 if it acted on the broadcast, else 0.
using ResponseType = unsigned;

class TuningConfiguration : public PrivateConfiguration {
public:
    // Called when the managers start and when they end, but only on the MarshallingOptions.
    virtual ResponseType onInitManagers() { return 0; }
    virtual ResponseType onExitManagers() { return 0; }

    // A value with its name, such as "1 (ExpandOnly)". A value without a name reads as the first.
    static AString getValueString(unsigned index, const TCHAR* const names[], int count);

    enum class ElemTable { Concurrent, SerialExceptWhenMultithreaded };
    struct Record {
        ElemTable elemTable = ElemTable::SerialExceptWhenMultithreaded;
        LONG softHeapLimit = 0; // in bytes; 0: none
    };
    static Record& instance();
    static void loadFromIni(const AString& path);
    static void applySoftHeapLimit();
    static void publishElemTable(); // in the log summary

protected:
    using PrivateConfiguration::PrivateConfiguration;
};
