// The entry of every test program. Each process gets a folder of its own for all that the libraries keep between
// runs. They read their settings while they load, so the folder is chosen before any of their initialisers runs.
#include <gmock/gmock.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <sys/stat.h>
#include <unistd.h>

namespace {

void chooseStateFolder(int, char**, char**) {
    if (std::getenv("PLATFORM_STATE")) return; // a program started by a test shares the folder of that test
    char folder[4096];
    const ssize_t length = readlink("/proc/self/exe", folder, sizeof folder - 64);
    if (length <= 0) return;
    folder[length] = 0;
    char* const program = std::strrchr(folder, '/');
    char name[64];
    std::snprintf(name, sizeof name, "%.40s.%d", program + 1, int(getpid()));
    std::strcpy(program, "/../TestState");
    mkdir(folder, 0700);
    std::strcat(std::strcat(folder, "/"), name);
    mkdir(folder, 0700);
    char real[4096];
    if (!realpath(folder, real)) return;
    for (const char* variable : {"PLATFORM_STATE", "TMPDIR", "HOME"}) setenv(variable, real, 1);
}

__attribute__((section(".preinit_array"), used)) void (*const g_chooseStateFolder)(int, char**, char**) =
    chooseStateFolder;

} // namespace

int main(int argc, char** argv) {
    testing::InitGoogleMock(&argc, argv);
    return RUN_ALL_TESTS();
}
