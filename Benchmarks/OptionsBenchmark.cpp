// Loading all options, some 250 keys, beside parsing their file once.
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/IniFile.h"
#include "Platform/Files/Paths.h"
#include "Platform/System/Application.h"

#include <benchmark/benchmark.h>

#include <fstream>

namespace {

// Twenty sections of fifty keys.
struct SettingsFile {
    // The path is already set here, since member initializers run before the constructor's body.
    // The stream is local, so the file is closed before anyone reads it.
    SettingsFile() {
        std::ofstream file(platform::toNative(path));
        file << "[Directories]\nProjectPath=C:\\tmp\n";
        for (int key = 0; key < 1000; ++key) {
            // Sections are named after their first key: Section0, Section50, up to Section950.
            if (key % 50 == 0) file << "[Section" << key << "]\n";
            file << "SomeKey" << key << "=some value\n";
        }
    }
    ~SettingsFile() { DeleteFileW(path); }
    const AString path = FileUtil::tempFileName();
};

// A new IniFile in each round, so nothing parsed earlier is reused.
void parseSettingsFile(benchmark::State& state) {
    const SettingsFile file;
    for (auto _ : state) benchmark::DoNotOptimize(IniFile().read(file.path));
}
BENCHMARK(parseSettingsFile);

void loadAllOptions(benchmark::State& state) {
    const SettingsFile file;
    CWinApp application;
    // Set before the first load, so that the application's profile is the file just written.
    application.m_profileName = file.path.astr();
    for (auto _ : state) Options().loadOptions();
}
BENCHMARK(loadAllOptions);

} // namespace
