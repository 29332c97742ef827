// The entry of every test program. Each process gets a folder of its own for all that the libraries keep
// between runs. They read their settings while they load, so the program starts itself again with the folder
// in its environment: what is set any later reaches them too late, and what is set before they load is lost
// when the C library starts.
#include <gmock/gmock.h>

#include <climits>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <string_view>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

namespace {

void chooseStateFolder(int, char** arguments, char** environment) {
    std::vector<char*> variables;
    for (; *environment; ++environment) {
        const std::string_view variable = *environment;
        if (variable.starts_with("PLATFORM_STATE="))
            return; // a program started by a test shares the folder of that test
        if (!variable.starts_with("TMPDIR=") && !variable.starts_with("HOME="))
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
    std::string settings[] = {"PLATFORM_STATE=", "TMPDIR=", "HOME="};
    for (std::string& setting : settings) variables.push_back((setting += real).data());
    variables.push_back(nullptr);
    execve("/proc/self/exe", arguments, variables.data());
}

__attribute__((section(".preinit_array"),
               used)) void (*const g_chooseStateFolder)(int, char**, char**) = chooseStateFolder;

} // namespace

int main(int argc, char** argv) {
    testing::InitGoogleMock(&argc, argv);
    return RUN_ALL_TESTS();
}
