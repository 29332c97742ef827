/*
 * Looks up loaded modules by their Windows names and checks the paths reported for them.
 */
#include "Platform/Modules.h"
#include "Testing/PrintText.h"

TEST(Modules, FindsLoadedLibrariesByTheirName) {
    const HMODULE library = GetModuleHandleW(u"PLATFORM");
    ASSERT_TRUE(library);
    // Letter case and the .dll ending do not matter: the file is called Platform.so.
    EXPECT_EQ(GetModuleHandleW(u"Platform.dll"), library);
    EXPECT_EQ(GetModuleFileNameW(library).Right(12), u"\\Platform.so");
    EXPECT_EQ(GetModuleFileNameW(nullptr).Right(15), u"\\Platform_tests");
    EXPECT_EQ(GetModuleFileNameW(GetModuleHandleW(nullptr)), GetModuleFileNameW(nullptr));
    EXPECT_FALSE(GetModuleHandleW(u"NoSuchModule"));
    EXPECT_EQ(platform::commandLine()[0].Right(14), u"Platform_tests");
}
