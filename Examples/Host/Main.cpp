// A small application that plays the part of the real one: it links the libraries the way an application does
// and shows what they do. Host [picture]
#include "Host.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>

std::filesystem::path hostFile(const char* name) {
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

int main(int argc, char** argv) {
    if (argc > 2 && !std::strcmp(argv[1], "--crash")) crash(argv[2]);

    readSettings();
    startApplication();
    showValues();
    showLibraries();
    showTasks();
    const std::filesystem::path journal = showJournal();
    showPlayback(journal);
    showTiming();
    showDiagnostics();
    showCrash();
    showPictures(argc > 1 ? argv[1] : "");
    endApplication();
    std::printf("What this run has written lies in %s\n", hostFile("").c_str());
}
