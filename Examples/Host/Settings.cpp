// An installed product gives a new user a copy of its settings file. An option that is changed in one run is
// still changed in the next.
#include "Host.h"

#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Reports/ManageUI.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Product/ManageProduct.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Options/UserData/SettingsFileLocationManager.h"
#include "Platform/Files/Paths.h"
#include "Platform/System/Application.h"

#include <cstdio>
#include <fstream>

namespace fs = std::filesystem;

namespace {

// What an installer does. The library learns from the files beside it that it is installed, and as which
// edition.
void installProduct(const fs::path& program, const fs::path& home) {
    fs::create_directories(program);
    const fs::path library = platform::toNative(AutoName::installedDirectory() + u"\\Bedrock.so");
    std::error_code otherVolume;
    fs::create_hard_link(library, program / "Bedrock.so", otherVolume);
    if (otherVolume) fs::copy_file(library, program / "Bedrock.so");
    std::ofstream(program / "Identity.ini") << "[Identity]\n";
    std::ofstream(program / "Deployment.ini") << "[Product]\nEdition=OstinLT\n";

    const fs::path masters = home / "AllUsers/Corvanta/OZL 2019/UserDataCache";
    fs::create_directories(masters);
    std::ofstream(masters / "Ostin.ini") << "[Install]\nInstallGUID=1\n[Backups]\nSaveReminderMinutes=15\n";
}

} // namespace

int runInstalled(int expectedMinutes) {
    CWinApp application;
    getManageUI().onApplicationOpen(/*isUIPresent=*/true); // a program without one has folders of its own
    getSettingsFileLocationManagerForWrite()->processSettingsFileLocation(
        SettingsFileLocationManager::Application);

    const int minutes = getOptions()->getSaveReminderMinutes();
    std::printf("  %s reads %s\n  and reminds to save every %d minutes\n",
                StringUtil::toUtf8(product().getProductReleaseName(/*releasedForm=*/false)).c_str(),
                platform::toNative(AutoName::getOstinIniFilename()).c_str(), minutes);
    const bool isWritten = getOptionsForWrite()->setSaveReminderMinutes(5);
    return isWritten && minutes == expectedMinutes ? 0 : 1;
}

void showSettings() {
    const fs::path program = hostFile("installed"), home = hostFile("home");
    installProduct(program, home);
    const auto start = [&](const char* heading, int expectedMinutes) {
        std::puts(heading);
        std::fflush(stdout);
        const std::string command = "HOME='" + home.string() + "' PLATFORM_STATE='" + home.string() +
                                    "' LD_LIBRARY_PATH='" + program.string() + "' '" +
                                    fs::read_symlink("/proc/self/exe").string() + "' --installed " +
                                    std::to_string(expectedMinutes);
        return std::system(command.c_str()) == 0;
    };
    check(start("At the first start, after which the user chooses 5 minutes,", 15),
          "a new user gets the installed settings");
    check(start("At the second start", 5), "the user's choice is kept");
    fs::remove_all(program);
}
