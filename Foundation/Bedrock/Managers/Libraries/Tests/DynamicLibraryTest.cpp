/*
 * Loads small test modules by name and by path, and checks how long they stay in the process,
 * which copy is chosen, and how failures are told. Whether a module is there is asked of the
 * system, not of the object that loaded it. Some cases leave Importer.dll loaded on purpose, which
 * matters to tests that later expect it to be gone. The last test covers the table of published
 * functions.
 */
#include "Bedrock/Diagnostics/Crashes/SystemHooks.h"
#include "Bedrock/Managers/Libraries/ADynamicLinkObjectHolder.h"
#include "Bedrock/Managers/Libraries/ExportedFunctionTable.h"
#include "Platform/Files/FileSystem.h"
#include "Testing/CommentRecorder.h"
#include "Testing/FileContent.h"
#include "Testing/InstalledProgram.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

#include <thread>

namespace {

// Asks for the module without loading it, so the question does not change the answer.
bool isInProcess(const TCHAR* module) { return GetModuleHandleW(module) != nullptr; }

} // namespace

TEST(DynamicLibrary, StaysUntilItsLastUserFreesIt) {
    ADynamicLinkLibrary first, second;
    EXPECT_TRUE(first.loadLibrary("Loadable.dll", true));
    // Loads the library for the second object too, under a name in other letters; both must reach
    // the same module.
    const FARPROC function = second.getProcAddress("LOADABLE.DLL", "loadableAnswer");
    EXPECT_EQ(function, first.getProcAddress("loadableAnswer", false));
    first.freeLibrary();
    // A repeated call must not use up the hold that the second object has.
    first.freeLibrary();
    ASSERT_TRUE(isInProcess(u"Loadable"));
    EXPECT_EQ(reinterpret_cast<int (*)()>(function)(), 42);

    const void* data = nullptr;
    int size = 0;
    second.lockResource(100, &data, &size);
    EXPECT_EQ(std::string(static_cast<const char*>(data), std::size_t(size)), "\1\2\3");
    second.freeLibrary();
    EXPECT_FALSE(isInProcess(u"Loadable"));
    // Both outputs still hold the values of the call above, so this shows that they are reset when
    // no library is loaded.
    second.lockResource(100, &data, &size);
    EXPECT_TRUE(!data && size == 0);
}

class StayingLibrary : public testing::TestWithParam<const char*> {};

// Each parameter names an exported function that leaves something of the module in the process: a
// singleton, a callback or a published function. Their code lies in the module, so freeing it must
// not unload it.
TEST_P(StayingLibrary, IsNotUnloadedBeforeWhatItHasLeftHere) {
    ADynamicLinkLibrary library;
    library.getProcAddress("Importer.dll", GetParam())();
    library.freeLibrary();
    EXPECT_TRUE(isInProcess(u"Importer"));
}
INSTANTIATE_TEST_SUITE_P(DynamicLibrary, StayingLibrary,
                         testing::Values("makeSingleton", "registerCallback", "publishFunction"));

TEST(DynamicLibrary, OfTheInstallationGoesBeforeOthersOfItsName) {
    installIn(AString(GetTempPathW()).trimRight(u'\\'));
    const CString installed = inTestFolder(u"Loadable.dll"), program = GetModuleFileNameW(nullptr);
    // The same library now lies in two places, beside the program and in the installation; the
    // path checked below tells which one was taken.
    ASSERT_TRUE(CopyFileW(program.Left(program.ReverseFind(u'\\')) + u"\\Loadable.dll", installed, true));
    ADynamicLinkLibrary library;
    ASSERT_TRUE(library.loadLibrary("loadable.DLL", true));
    EXPECT_EQ(GetModuleFileNameW(GetModuleHandleW(u"Loadable")), installed);
}

// Four threads make 200 rounds each, 800 in all. Importer loads Loadable from its own load-time
// object, so loads of the two modules nest and overlap.
TEST(DynamicLibrary, IsLoadedAndFreedByManyThreads) {
    const auto use = [] {
        for (int i = 0; i < 200; ++i) {
            ADynamicLinkObjectHolder holder("Importer.dll");
            EXPECT_TRUE(holder.getDynamicLinkObject());
            ADynamicLinkLibrary library;
            const FARPROC function = library.getProcAddress("Loadable.dll", "loadableAnswer");
            EXPECT_EQ(reinterpret_cast<int (*)()>(function)(), 42);
            library.freeLibrary();
        }
    };
    {
        // The threads are joined where this block ends, before the check that both modules are
        // gone.
        std::jthread threads[4];
        for (std::jthread& thread : threads) thread = std::jthread(use);
    }
    // Holds only if no StayingLibrary case has run before in the same process, as those leave
    // Importer loaded.
    EXPECT_FALSE(isInProcess(u"Importer") || isInProcess(u"Loadable"));
}

TEST(DynamicLibrary, ThatIsMissingIsReported) {
    const ReportRecorder reports;
    ADynamicLinkLibrary library;
    EXPECT_FALSE(library.loadLibrary("NoSuch.dll", true));
    // A load that may fail says nothing by itself; the one warning comes from the holder.
    EXPECT_TRUE(reports.warnings.empty());
    EXPECT_FALSE(ADynamicLinkObjectHolder("NoSuch.dll").getDynamicLinkObject());
    ASSERT_EQ(reports.warnings.size(), 1u);
    EXPECT_EQ(reports.warnings[0].left(40), u"Could not load import dll: [NoSuch.dll].");

    // Here no library is loaded, and that is fatal even though the second argument is true.
    EXPECT_THROW(library.getProcAddress("loadableAnswer", true), DbgCrashException);
    // Loads the library before it fails on the function, so the next line has a library to ask and
    // gets a plain null.
    EXPECT_THROW(library.getProcAddress("Loadable.dll", "noSuchFunction"), DbgCrashException);
    EXPECT_FALSE(library.getProcAddress("noSuchFunction", true));
    EXPECT_THROW(ADynamicLinkLibrary().loadLibrary("NoSuch.dll", false), DbgCrashException);
    // An exit code is already set by now, and the 0 given here must not replace it.
    EXPECT_EQ(SystemHooks::latchExitCode(0), 106);
}

// Only the damaged file leaves a comment. The absent one is refused silently, so the journal has
// exactly one entry.
TEST(DynamicLibrary, ThatIsThereAndDoesNotLoadLeavesTheReasonInTheJournal) {
    const AString absent = inTestFolder(u"Absent.dll"), damaged = inTestFolder(u"Damaged.dll");
    writeContent(damaged, std::string(1000, 'x'));
    const CommentRecorder journal;
    for (const AString& path : {absent, damaged})
        EXPECT_FALSE(ADynamicLinkLibrary().loadLibrary(path, /*mayFail=*/true));
    EXPECT_THAT(journal.comments, testing::ElementsAre(damaged + u" cannot be loaded: invalid ELF header"));
}

TEST(ExportedFunctions, AreFoundByOtherLibraries) {
    const ReportRecorder reports;
    const auto function = [] {};
    // The table has three places: 2 is the last valid number and 3 the first that is refused.
    const auto inRange = ExportedCrossDllFuncType(2), outOfRange = ExportedCrossDllFuncType(3);
    StaticExportedFunctionTable& table = ExportedFunctionTable::getStaticExportedFunctionTableForWrite();
    EXPECT_FALSE(table.getCrossDllFunc(inRange));
    table.initCrossDllFunc(inRange, function);
    // The plus turns the lambda into a function pointer, which can be compared with the stored
    // one.
    EXPECT_EQ(ExportedFunctionTable::getStaticExportedFunctionTable().getCrossDllFunc(inRange), +function);
    EXPECT_THROW(table.initCrossDllFunc(outOfRange, function), DbgCrashException);
    EXPECT_THROW(table.getCrossDllFunc(outOfRange), DbgCrashException);
}
