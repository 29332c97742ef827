// Switches on the debug modes that the private profiles and the environment name, and reports how they differ
// from those of the previous session.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Core/Values/ResourceId.h"

class ManageDebugModeInitialization : public Published<ManageDebugModeInitialization, Manage> {
public:
    const char* getManagerName() const override { return "ManageDebugModeInitialization"; }
    static void establishPrecursors();

    // The application calls it once, after the profiles are loaded and before the options are.
    void loadDebugModes();
    // Reports the modes that do not exist.
    void onApplicationOpen();

    // `present` receives the modes that are on; `modes` the same, with "+" before those not among the
    // `former`; `removed` the former ones that are gone, with "-".
    void processLists(Arr<AString>* former, Arr<AString>* present, Arr<AString>* modes, Arr<AString>* removed,
                      Arr<AString>* unrecognized);

    // The formats of the report's three lines, in which each list is filled in.
    void setModesChangedFormats(AConstResourceId present, AConstResourceId removed,
                                AConstResourceId unrecognized);
    bool getMessageIfModesChanged(AString* message);
    bool getPresentModesIfChanged(AString* modes) const;
    // Makes the next session compare with the present modes, if the user does not want the report again.
    void setModesChangedOptions();

private:
    void processChangedModes();

    bool m_modesChanged = false;
    AString m_message;
    AString m_presentModes;
    ResourceId m_presentFormat, m_removedFormat, m_unrecognizedFormat;
};

inline ManageDebugModeInitialization& manageDebugModeInitialization() {
    return ManageDebugModeInitialization::singleton();
}
