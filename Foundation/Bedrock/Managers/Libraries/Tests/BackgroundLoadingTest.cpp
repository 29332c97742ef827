/*
 * Checks that asking for a library in the background never gets in the way of loading it: with
 * workers running, without any, and while the managers end with a read still going on. Each test
 * asks through the shared background loader and then does a real load, which has to succeed.
 */
#include "Bedrock/Managers/Libraries/ADynamicLinkLibrary.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Platform/Files/FileSystem.h"
#include "Testing/FileContent.h"

#include <gtest/gtest.h>

#include <future>
#include <sys/stat.h>

namespace {

void request() {
    // The second name repeats the first in other letters, and the last has no file; neither may
    // disturb the rest.
    for (const char* const name : {"Loadable.dll", "LOADABLE.DLL", "Importer.dll", "NoSuch.dll"})
        ADynamicLinkLibrary::getBackgroundLoader().backgroundLoadLibrary(name);
}

void expectToLoad(const AString& name = "loadable.dll") {
    ADynamicLinkLibrary library;
    EXPECT_TRUE(library.loadLibrary(name, true));
    library.freeLibrary();
}

} // namespace

TEST(BackgroundLoading, ComesBeforeTheRealLoad) {
    manageManagers().initAll();
    ManageThreadPool::singleton().onApplicationOpen();
    request();
    expectToLoad();
    request();
    manageManagers().exitAll();
    expectToLoad();
}

// Asks once before the managers start and once after they have ended.
TEST(BackgroundLoading, IsLeftOutWhileNoWorkerIsThere) {
    request();
    expectToLoad();
    manageManagers().initAll();
    manageManagers().exitAll();
    request();
    expectToLoad();
}

TEST(BackgroundLoading, DropsWhatIsNotReadWhenTheManagersEnd) {
    // A pipe: reading it ends when its writer closes it.
    const CString slow = inTestFolder(u"Slow.dll"), next = inTestFolder(u"Next.dll");
    ASSERT_EQ(mkfifo(platform::toNative(slow).c_str(), 0600), 0);
    // Opened for reading and writing, as opening a pipe for writing alone would wait for a reader.
    std::fstream writer(platform::toNative(slow));
    const CString program = GetModuleFileNameW(nullptr);
    ASSERT_TRUE(CopyFileW(program.Left(program.ReverseFind(u'\\')) + u"\\Loadable.dll", next, true));

    manageManagers().initAll();
    ManageThreadPool::singleton().onApplicationOpen();
    OstinBackgroundLoaderInterface& loader = ADynamicLinkLibrary::getBackgroundLoader();
    loader.backgroundLoadLibrary(slow);
    loader.backgroundLoadLibrary(next);
    // A Linux pipe holds 65,536 bytes by default, so the flush returns only after a reader has
    // taken at least 134,464 of the 200,000.
    writer << std::string(200'000, 'x') << std::flush; // more than a pipe holds: now somebody reads it
    // Runs on its own thread, so that this one can still close the pipe if exitAll waits for the
    // read.
    const auto end = std::async(std::launch::async, [] { manageManagers().exitAll(); });
    // The pipe is still open here, so this load must not depend on the end of the read before it.
    expectToLoad(next);
    // Closed by hand: at the end of the scope, the future is destroyed before the writer and waits
    // for exitAll, which may itself wait for the pipe to close.
    writer.close();
    loader.awaitBackgroundLoad(slow);
}
