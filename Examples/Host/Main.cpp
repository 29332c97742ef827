// A small application that plays the part of the real one: it links the libraries the way an application does
// and shows what they do. Host [picture]
#include "Host.h"

#include <cstdio>
#include <cstring>
#include <fstream>

void printFile(const std::filesystem::path& path) {
    std::printf("%s holds\n", path.c_str());
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);) std::printf("  %s\n", line.c_str());
}

int main(int argc, char** argv) {
    if (argc > 1 && !std::strcmp(argv[1], "--crash")) crash();
    showValues();
    showLibraries();
    const std::filesystem::path journal = showJournal();
    showTiming();
    showDiagnostics();
    showCrash();
    showPictures(argc > 1 ? argv[1] : "");
    showTasks();
    showPlayback(journal);
    showLifeCycle();
}
