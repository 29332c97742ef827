// The types of options. Most enumerations belong to the code that uses the option; a settings file may hold
// any number for them.
#pragma once

#include "Bedrock/Interface/ApplicationEnums.h"

enum class HardwareMode : int { Software = 0, Hardware = 1 };

enum MSAAOptions : int;
enum NavBarActiveSMCommand : int;
enum NavBarActiveWheel : int;
enum NavBarActiveZoom : int;
enum NavBarLocation : int;
enum NavBarOpacity : int;
enum NavrondelOpacity : int;
enum NavrondelSize : int;
enum PickBoxMode : int;
enum QuadrelOpacity : int;
enum QuadrelPosition : int;
enum QuadrelSize : int;
enum SpaceMouseMode : int;
enum TempDimTextBackground : int;
enum WebHelpBrowser : int;

struct ManageLinksDialogColumn {
    enum Enum : int {};
};

// Seconds between two updates of the worksharing display.
struct WorksharingFrequencyThresholds {
    static constexpr int MostFrequent = 5;
    static constexpr int HighFrequency = 23;
    static constexpr int MediumFrequency = 41;
    static constexpr int LowFrequency = 60;
    static constexpr int LeastFrequent = 60;
    static constexpr int Never = 61;
};
