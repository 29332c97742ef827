// A small application: it links the libraries the way any application does, and shows what they do.
//
//     Host            the whole tour
//     Host NAME       one chapter of it
//     Host FILE       describes and converts a picture
#include "Host.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string_view>

namespace {

struct Chapter {
    // Printed with %s through data(), so it must view a whole string literal, which ends in a
    // null.
    std::string_view name;
    const char* heading;
    void (*show)();
};

// The whole tour runs the chapters in this order. A name must be unique, since the search in main
// stops at the first match.
constexpr Chapter chapters[] = {
    {"managers", "Managers and events", showManagers},
    {"values", "Text, containers and ids", showValues},
    {"settings", "The settings of an installed product", showSettings},
    {"libraries", "Modules loaded by name", showLibraries},
    {"tasks", "Work on other threads", showTasks},
    {"journal", "The journal, recorded and played", [] { showPlayback(showJournal()); }},
    {"timing", "Timers", showTiming},
    {"diagnostics", "Warnings", showDiagnostics},
    {"geometry", "Points in a frame", showGeometry},
    {"wrongcall", "A wrong call from an add-in", showWrongCall},
    {"cloud", "Add-ins and signing in", showCloud},
    {"crash", "A crash", showCrash},
    {"model", "A model, saved and loaded", showModel},
    {"walks", "A model, copied, compared and renumbered", showWalks},
    {"compact", "A model, moved out of memory and back", showCompaction},
    {"exchange", "A model as JSON and as YAML", showExchange},
    {"units", "Units, converted, saved and exported", showUnits},
    {"materials", "A material with a texture, edited and saved", showMaterials},
    {"addindata", "Data of an add-in, kept in a model", showAddInData},
    {"files", "Model files", showModelFiles},
    {"pictures", "Pictures", [] { showPictures(""); }},
    {"raster", "A picture drawn reduced, enlarged and turned", showRaster},
};

bool g_failed = false;

void show(const Chapter& chapter) {
    std::printf("\n== %s (%s)\n", chapter.heading, chapter.name.data());
    std::fflush(stdout); // some chapters start processes that print too
    chapter.show();
}

void printUsage() {
    std::puts("Host [CHAPTER | PICTURE]\nWithout an argument it shows all chapters:");
    for (const Chapter& chapter : chapters) std::printf("  %-12s %s\n", chapter.name.data(), chapter.heading);
}

} // namespace

std::filesystem::path hostFile(const char* name) {
    // The folder is made once, at the first call, and mkdtemp replaces the X's in place. If that
    // fails, the files go to the current folder.
    static const std::filesystem::path folder = [] {
        std::string path = std::filesystem::temp_directory_path() / "bedrock-host-XXXXXX";
        return mkdtemp(path.data()) ? path : std::string(".");
    }();
    return folder / name;
}

void printFile(const std::filesystem::path& path) {
    std::printf("%s holds\n", path.c_str());
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);) std::printf("  %s\n", line.c_str());
}

bool check(bool holds, const char* what) {
    if (holds) return true;
    // Output waiting in stdout goes first, so that the failure appears after the lines that led to
    // it.
    std::fflush(stdout);
    std::fprintf(stderr, "FAILED: %s\n", what);
    g_failed = true;
    return false;
}

int main(int argc, char** argv) {
    const std::string_view argument = argc > 1 ? argv[1] : "";
    // These switches are handled before the application starts, so such a run skips the setup
    // below. showCrash uses the first one to crash a second process and outlive it.
    if (argc == 3 && argument == "--crash") crash(argv[2]);
    if (argc == 3 && argument == "--installed") return runInstalled(std::atoi(argv[2]));
    if (argc == 3 && argument == "--addin-data") return readAddInData(argv[2]);
    if (argc > 2 || argument.starts_with('-')) {
        printUsage();
        return argument == "--help" ? 0 : 2;
    }

    // An empty argument matches no chapter and means the whole tour. A chapter's name wins over a
    // file of the same name: a picture named model has to be given as ./model.
    const Chapter* const chosen = std::ranges::find(chapters, argument, &Chapter::name);
    if (!argument.empty() && chosen == std::end(chapters) && !std::filesystem::exists(argument)) {
        std::fprintf(stderr, "There is neither a chapter nor a file named %s.\n\n", argument.data());
        printUsage();
        return 1;
    }

    // startApplication opens the thread pool, so the settings must be loaded before it.
    readSettings();
    installAccountService();
    startApplication();
    if (argument.empty())
        std::ranges::for_each(chapters, show);
    else if (chosen != std::end(chapters))
        show(*chosen);
    else
        showPictures(std::string(argument));
    endApplication();

    // Only an empty folder can be removed. When chapters have left files in it, the call fails
    // without throwing, and the path is printed instead.
    std::error_code notEmpty;
    if (!std::filesystem::remove(hostFile(""), notEmpty))
        std::printf("\nThe files of this run are in %s\n", hostFile("").c_str());
    return g_failed ? 1 : 0;
}
