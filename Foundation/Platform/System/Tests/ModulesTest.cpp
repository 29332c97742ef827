#include "Platform/System/Modules.h"

#include "Platform/Files/Paths.h"
#include "Testing/PrintText.h"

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

TEST(Modules, LoadsAModuleBesideTheProgramInAnyLetterCase) {
    const HMODULE module = LoadLibraryW(u"LOADABLE.DLL");
    ASSERT_TRUE(module);
    EXPECT_EQ(LoadLibraryW(GetModuleFileNameW(module)), module);
    const auto answer = reinterpret_cast<int (*)()>(GetProcAddress(module, "loadableAnswer"));
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer(), 42);
    EXPECT_FALSE(GetProcAddress(module, "noSuchFunction"));
    EXPECT_TRUE(FreeLibrary(module) && FreeLibrary(module));

    const CString path = GetModuleFileNameW(nullptr);
    SetCurrentDirectoryW(path.Left(path.ReverseFind(u'\\')));
    const HMODULE fromHere = LoadLibraryW(u".\\Loadable.dll");
    SetCurrentDirectoryW(u"C:\\");
    EXPECT_EQ(GetModuleFileNameW(fromHere).Right(13), u"\\Loadable.dll");
    FreeLibrary(fromHere);
    EXPECT_FALSE(GetModuleHandleW(u"Loadable"));
    EXPECT_FALSE(LoadLibraryW(u"NoSuchModule.dll"));
    EXPECT_EQ(GetLastError(), ERROR_MOD_NOT_FOUND);
}
