/*
 * Looks up strings, data and versions in the resource tables of modules, then tests the search
 * through extension libraries and the settings of an application. The program's own table holds
 * just a version, while Loadable.dll also has a string and data with the id 100, so the handle
 * found tells which module was searched.
 */
#include "Platform/System/Resources.h"

#include "Platform/System/Application.h"
#include "Platform/System/Modules.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"

// This declaration gives the table external linkage; a constant defined without it would be
// visible in this file alone.
extern "C" const Resource platformResources[];
// In a section of its own, as those of the libraries: see LibraryResources.cpp.
[[gnu::section(".data.rel.ro.resources")]] constinit const Resource platformResources[] = {
    {RT_VERSION, 1, u"9.1"}, {}};

TEST(Resources, AreFoundInTheirModuleByTypeAndId) {
    const HMODULE module = LoadLibraryW(u"Loadable.dll");
    TCHAR text[8];
    EXPECT_EQ(LoadStringW(module, 100, text, 8), 5);
    EXPECT_EQ(CString(text), u"Ready");
    // A capacity of 4 leaves room for 3 characters and the terminating zero.
    EXPECT_EQ(LoadStringW(module, 100, text, 4), 3);
    EXPECT_EQ(CString(text), u"Rea");
    EXPECT_EQ(LoadStringW(module, 101, text, 8), 0);
    const Resource* const data = FindResourceW(module, 100, RT_RCDATA);
    ASSERT_TRUE(data);
    EXPECT_EQ(std::string(static_cast<const char*>(data->data), data->size), "\1\2\3");
    EXPECT_FALSE(FindResourceW(GetModuleHandleW(u"Platform"), 100, RT_RCDATA));

    EXPECT_EQ(platform::productVersionOf(GetModuleFileNameW(module)), u"7.5.0");
    EXPECT_EQ(platform::productVersionOf(GetModuleFileNameW(nullptr)), u"9.1");
    // The whole path counts, not just the file name of a loaded module.
    EXPECT_EQ(platform::productVersionOf(u"C:\\elsewhere\\Loadable.dll"), u"");
    FreeLibrary(module);
}

TEST(Resources, OfExtensionLibrariesAreSearchedUntilTheyEnd) {
    const HMODULE program = GetModuleHandleW(nullptr), module = LoadLibraryW(u"Loadable.dll");
    // The program has no such string: its handle is what the search returns when nothing is found.
    EXPECT_EQ(AfxFindResourceHandle(100, RT_STRING), program);
    AFX_EXTENSION_MODULE state;
    EXPECT_EQ(AfxInitExtensionModule(state, module), 1);
    // Creating the object adds the library to the search, until AfxTermExtensionModule takes it
    // out.
    new CDynLinkLibrary(state);
    EXPECT_EQ(AfxFindResourceHandle(100, RT_STRING), module);
    EXPECT_EQ(AfxFindResourceHandle(999, RT_STRING), program);
    AfxTermExtensionModule(state);
    EXPECT_EQ(AfxFindResourceHandle(100, RT_STRING), program);
    FreeLibrary(module);
}

TEST(Resources, OfAnUnloadedExtensionLibraryAreForgotten) {
    AFX_EXTENSION_MODULE state;
    AfxInitExtensionModule(state, LoadLibraryW(u"Loadable.dll"));
    new CDynLinkLibrary(state);
    // AfxTermExtensionModule is left out on purpose: unloading alone has to end the search in this
    // library.
    FreeLibrary(state.hModule);
    EXPECT_EQ(AfxFindResourceHandle(100, RT_STRING), GetModuleHandleW(nullptr));
}

TEST(CWinApp, KeepsSettingsInTheRegistryOrInAFile) {
    CWinApp application;
    EXPECT_EQ(AfxGetApp(), &application);
    // With a key the settings go to the registry; with an empty one m_profileName names the file.
    for (const TCHAR* registryKey : {u"Maker\\Product", u""}) {
        application.m_registryKey = registryKey;
        application.m_profileName = *registryKey ? CString(u"Release") : inTestFolder(u"Product.ini");
        // Numbers come back unsigned, so -3 is read as 4294967293.
        EXPECT_EQ(application.GetProfileInt(u"View", u"Scale", -3), UINT(-3));
        EXPECT_TRUE(application.WriteProfileInt(u"View", u"Scale", -100));
        EXPECT_EQ(application.GetProfileInt(u"View", u"Scale", 0), UINT(-100));
        EXPECT_TRUE(application.WriteProfileString(u"View", u"Title", u"Höhe"));
        EXPECT_EQ(application.GetProfileString(u"View", u"Title"), u"Höhe");
        // A null text removes the entry, so the next call returns its default.
        EXPECT_TRUE(application.WriteProfileString(u"View", u"Title", nullptr));
        EXPECT_EQ(application.GetProfileString(u"View", u"Title", u"none"), u"none");
    }
}
