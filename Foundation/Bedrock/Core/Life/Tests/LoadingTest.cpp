// The library as a program sees it that loads it at run time. This program is not linked with it.
#include <gtest/gtest.h>

#include <bit>
#include <dlfcn.h>
#include <string>
#include <thread>
#include <unistd.h>

// What the library keeps until the process ends looks lost to the address sanitizer once it is unloaded.
extern "C" const char* __asan_default_options();
const char* __asan_default_options() { return "detect_leaks=0"; }

namespace {

void* load(int flags = RTLD_NOW) {
    char program[4096] = "";
    const ssize_t length = readlink("/proc/self/exe", program, sizeof program - 1);
    const std::string path(program, length > 0 ? std::size_t(length) : 0);
    return dlopen((path.substr(0, path.rfind('/')) + "/Bedrock.so").c_str(), flags);
}

TEST(Loading, LeavesNothingBehindWhenUnloadedAndMayBeRepeated) {
    for (int round = 0; round < 3; ++round) {
        void* const library = load();
        ASSERT_TRUE(library) << dlerror();
        const auto initBedrockDLL = std::bit_cast<void (*)()>(dlsym(library, "InitBedrockDLL"));
        ASSERT_TRUE(initBedrockDLL);
        initBedrockDLL();
        std::thread([] {}).join();
        dlclose(library);
        ASSERT_FALSE(load(RTLD_NOW | RTLD_NOLOAD)) << "it is still loaded";
    }
}

} // namespace
