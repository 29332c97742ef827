// A module is loaded by name, used and unloaded; the settings for it come from a private profile.
#include "Host.h"

#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Managers/Libraries/ADynamicLinkLibrary.h"
#include "Bedrock/Managers/Settings/ManagePrivateProfiles.h"
#include "Bedrock/Managers/Settings/PrivateConfiguration.h"

#include <cstdio>
#include <filesystem>
#include <fstream>

namespace {

// What a profile may set, with the values that hold where it does not.
struct StairSettings : PrivateConfiguration {
    StairSettings() : PrivateConfiguration(u"Stairs") { preloadFromProfile(); }
    IniLong height{u"Height", 2500, iniparameters()};
    IniString material{u"Material", u"oak", iniparameters()};
};

} // namespace

// A file "debug.ini" beside the program, or in the folder it is started from, is read in any case.
void readSettings() {
    const std::filesystem::path path = hostFile("settings.ini");
    std::ofstream(path) << "[Stairs]\nheight = 2700\n";
    const TemporaryValueSetter startingUp(managePrivateProfiles().isStartingUp(), true);
    managePrivateProfiles().loadProfile(path.u16string().c_str());
    std::filesystem::remove(path); // most chapters leave no files
}

void showLibraries() {
    const StairSettings settings;
    const int height = settings.getIniLongValue(settings.height);
    std::printf("The profile sets %d of 2 values: stairs of %s, %d mm high\n",
                settings.numberOfSettingsSpecified(),
                StringUtil::toUtf8(settings.getIniStringValue(settings.material)).c_str(), height);

    ADynamicLinkLibrary stairs;
    if (!stairs.loadLibrary("Stairs.dll", true)) {
        std::puts("Stairs.dll is not beside the program");
        return;
    }
    const auto stepsFor = reinterpret_cast<int (*)(int)>(stairs.getProcAddress("stepsFor", false));
    const void* rule;
    int size;
    stairs.lockResource(1, &rule, &size);
    std::printf("Stairs.dll counts %d steps: %.*s\n", stepsFor(height), size, static_cast<const char*>(rule));
    stairs.freeLibrary();
    std::printf("  and is %s\n", GetModuleHandleW(u"Stairs") ? "still loaded" : "unloaded again");
}
