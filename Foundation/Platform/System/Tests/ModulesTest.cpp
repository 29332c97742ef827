/*
 * Finds, loads and unloads modules by their Windows names and checks the paths reported for them.
 * Loadable.dll has to lie beside the test program. One test runs a copy of the program from a
 * temporary folder, so that a file in use can be replaced without touching the real one.
 */
#include "Platform/System/Modules.h"

#include "Testing/FileContent.h"
#include "Testing/PrintText.h"

#include <cstdlib>

namespace fs = std::filesystem;

TEST(Modules, FindsLoadedLibrariesByTheirName) {
    const HMODULE library = GetModuleHandleW(u"PLATFORM");
    ASSERT_TRUE(library);
    EXPECT_EQ(GetModuleHandleW(u"Platform.dll"), library);
    EXPECT_EQ(GetModuleFileNameW(library).Right(12), u"\\Platform.so");
    EXPECT_EQ(GetModuleFileNameW(nullptr).Right(21), u"\\PlatformSystem_tests");
    EXPECT_EQ(GetModuleFileNameW(GetModuleHandleW(nullptr)), GetModuleFileNameW(nullptr));
    EXPECT_FALSE(GetModuleHandleW(u"NoSuchModule"));
    EXPECT_EQ(platform::commandLine()[0].Right(20), u"PlatformSystem_tests");
}

// The test starts a copy of its program, which replaces its own file as an update does.
TEST(Modules, AreFoundThoughTheProgramsFileWasReplaced) {
    const fs::path program = fs::read_symlink("/proc/self/exe");
    const fs::path folder = platform::toNative(GetTempPathW()), copy = folder / "Program";
    // The first run makes the copy and starts it with this test alone; the copy finds the two
    // paths equal and goes on below. Its exit status carries its failures back.
    if (program != copy) {
        fs::copy_file(program, copy);
        fs::copy_file(program.parent_path() / "Loadable.dll", folder / "BesideTheCopy.dll");
        const char option[] = "' --gtest_filter=Modules.AreFoundThoughTheProgramsFileWasReplaced";
        EXPECT_EQ(std::system(("'" + copy.string() + option).c_str()), 0);
        return;
    }
    const CString path = GetModuleFileNameW(nullptr);
    fs::copy_file(program, folder / "Update");
    // The process keeps running from the old file, which no longer has a name. Linux then adds "
    // (deleted)" to the target of /proc/self/exe, which must not show in the path or mislead the
    // search for libraries.
    fs::rename(folder / "Update", program);
    EXPECT_EQ(GetModuleFileNameW(nullptr), path);
    EXPECT_TRUE(LoadLibraryW(u"BesideTheCopy.dll"));
}

TEST(Modules, RefusesALibraryThatIsCutShort) {
    const HMODULE module = LoadLibraryW(u"Loadable.dll");
    const fs::path whole = platform::toNative(GetModuleFileNameW(module));
    FreeLibrary(module);
    const fs::path cut = platform::toNative(inTestFolder(u"Cut.dll"));
    // Touching a mapped page beyond the end of its file raises SIGBUS, so a cut library has to be
    // refused before it can end the process.
    for (const std::uintmax_t size : {std::uintmax_t(0), std::uintmax_t(500), fs::file_size(whole) / 4}) {
        fs::copy_file(whole, cut, fs::copy_options::overwrite_existing);
        fs::resize_file(cut, size);
        EXPECT_FALSE(LoadLibraryW(platform::fromNative(cut.c_str()))) << size;
    }
}

TEST(Modules, LoadsAModuleBesideTheProgramInAnyLetterCase) {
    const HMODULE module = LoadLibraryW(u"LOADABLE.DLL");
    ASSERT_TRUE(module);
    // Loading the same file again gives the same handle but counts as a second load, hence the two
    // releases below.
    EXPECT_EQ(LoadLibraryW(GetModuleFileNameW(module)), module);
    const auto answer = reinterpret_cast<int (*)()>(GetProcAddress(module, "loadableAnswer"));
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer(), 42);
    EXPECT_FALSE(GetProcAddress(module, "noSuchFunction"));
    EXPECT_TRUE(FreeLibrary(module) && FreeLibrary(module));

    const CString path = GetModuleFileNameW(nullptr);
    SetCurrentDirectoryW(path.Left(path.ReverseFind(u'\\')));
    // The leading dot stands for the current folder, which was just set to the program's.
    const HMODULE fromHere = LoadLibraryW(u".\\Loadable.dll");
    SetCurrentDirectoryW(u"C:\\");
    EXPECT_EQ(GetModuleFileNameW(fromHere).Right(13), u"\\Loadable.dll");
    FreeLibrary(fromHere);
    // The loads are released by now, so the name is no longer found.
    EXPECT_FALSE(GetModuleHandleW(u"Loadable"));
    EXPECT_FALSE(LoadLibraryW(u"NoSuchModule.dll"));
    EXPECT_EQ(GetLastError(), ERROR_MOD_NOT_FOUND);
}
