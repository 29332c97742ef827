// The entry of every test program. Each process gets a folder of its own for all that the libraries keep
// between runs. They read their settings while they load, so the program starts itself again with the folder
// in its environment: what is set any later reaches them too late, and what is set before they load is lost
// when the C library starts.
#include <gmock/gmock.h>

#include <algorithm>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ftw.h>
#include <string>
#include <string_view>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

namespace {

// "TEST_STATE_OWNER=<process id> <folder>": the process that made the state folder. Without it,
// PLATFORM_STATE is not the test's.
constexpr std::string_view ownerVariable = "TEST_STATE_OWNER=";
// Set for the processes that runEachByItself starts, so that they never start others in turn.
constexpr char childVariable[] = "TEST_RUNS_BY_ITSELF";

// A failed test keeps its folder for inspection.
void removeStateFolder(int exitCode, void* owner) {
    char* folder = nullptr;
    if (exitCode != 0 || std::strtol(static_cast<char*>(owner), &folder, 10) != getpid()) return;
    const auto removeOne = [](const char* path, const struct stat*, int, FTW*) {
        std::remove(path);
        return 0;
    };
    nftw(folder + 1, removeOne, 16, FTW_DEPTH | FTW_PHYS);
}

void chooseStateFolder(int, char** arguments, char** environment) {
    std::vector<char*> variables;
    for (; *environment; ++environment) {
        const std::string_view variable = *environment;
        // There is a folder, from `in-own-folder` or from the test that started this program. Registered this
        // early, the handler runs after the libraries have written their last files.
        if (variable.starts_with(ownerVariable)) {
            on_exit(removeStateFolder, *environment + ownerVariable.size());
            return;
        }
        if (!variable.starts_with("TMPDIR=") && !variable.starts_with("HOME=") &&
            !variable.starts_with("PLATFORM_STATE="))
            variables.push_back(*environment);
    }
    char program[PATH_MAX] = "";
    if (readlink("/proc/self/exe", program, sizeof program - 1) <= 0) return;
    char* const name = std::strrchr(program, '/');
    *name = 0;
    char folder[PATH_MAX + 64];
    std::snprintf(folder, sizeof folder, "%s/../TestState", program);
    mkdir(folder, 0700);
    std::snprintf(folder, sizeof folder, "%s/../TestState/%.40s.XXXXXX", program, name + 1);
    char real[PATH_MAX];
    if (!mkdtemp(folder) || !realpath(folder, real)) return;
    std::string settings[] = {std::string(ownerVariable) + std::to_string(getpid()) + " ",
                              "PLATFORM_STATE=", "TMPDIR=", "HOME="};
    for (std::string& setting : settings) variables.push_back((setting += real).data());
    variables.push_back(nullptr);
    execve("/proc/self/exe", arguments, variables.data());
}

__attribute__((section(".preinit_array"),
               used)) void (*const g_chooseStateFolder)(int, char**, char**) = chooseStateFolder;

// Tests change what a whole process shares, so each runs in one of its own.
int runEachByItself(const std::vector<std::string>& command) {
    const auto start = [&](const std::string& option) {
        std::string line;
        for (const std::string& argument : command) line += "'" + argument + "' ";
        return line + option;
    };
    setenv(childVariable, "1", 1);
    FILE* const list = popen(start("--gtest_list_tests").c_str(), "r");
    if (!list) return 1;
    std::vector<std::string> tests;
    std::string suite;
    for (char line[1000]; std::fgets(line, sizeof line, list);) {
        std::string name(line, std::strcspn(line, " #\n"));
        if (!name.empty())
            suite = name;
        else if (name.assign(line + 2, std::strcspn(line + 2, " #\n")); !name.empty())
            tests.push_back(suite + name);
    }
    if (pclose(list) != 0) return 1;

    unsetenv("TEST_STATE_OWNER"); // each makes its own folder
    std::vector<std::string> failed;
    for (const std::string& test : tests)
        if (std::system(start("--gtest_brief=1 '--gtest_filter=" + test + "'").c_str()) != 0)
            failed.push_back(test);
    std::printf("%zu of %zu tests passed\n", tests.size() - failed.size(), tests.size());
    for (const std::string& test : failed) std::printf("FAILED: %s\n", test.c_str());
    return failed.empty() ? 0 : 1;
}

} // namespace

int main(int argc, char** argv) {
    const std::vector<std::string> command(argv, argv + argc);
    testing::InitGoogleMock(&argc, argv);
    const bool isForOne = GTEST_FLAG_GET(filter).find_first_of("*?:-") == std::string::npos;
    // GoogleTest has printed its help for these. It leaves a flag of its own in place only if it is unknown.
    const bool showedHelp = std::any_of(argv + 1, argv + argc, [](std::string_view argument) {
        return argument == "--help" || argument == "-h" || argument == "-?" ||
               argument.starts_with("--gtest");
    });
    if (isForOne || showedHelp || GTEST_FLAG_GET(list_tests) || getenv(childVariable)) return RUN_ALL_TESTS();
    return runEachByItself(command);
}
