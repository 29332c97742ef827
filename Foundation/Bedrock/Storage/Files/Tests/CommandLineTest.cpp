/*
 * Checks how the program's arguments and its PATH are turned into options and paths. The
 * command-line tests first replace the arguments through `setCommandLine`, then call the FileUtil
 * readers, which take them from `platform::commandLine`. The journal and test-config cases also
 * need real files, because the content of a journal counts as well as its name. The last test sets
 * PATH for the process and looks a library up in it.
 */
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Files/Environment.h"
#include "Platform/System/Modules.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"

namespace {

// The list is static because the lambda captures nothing: it returns whatever the latest call has
// stored.
void setCommandLine(std::vector<CString> arguments) {
    static std::vector<CString> s_arguments;
    s_arguments = std::move(arguments);
    platform::commandLine = [] { return s_arguments; };
}

} // namespace

TEST(CommandLine, SwitchesAreReadByTheirRules) {
    bool hosted = false, hasPath = false, isProduct = false;
    AString path;
    setCommandLine({u"C:\\x\\Ostin.exe", u"a", u"/HOSTED", u"/localbasepath", u"D:\\data"});
    FileUtil::evaluateCommandLineOptions(hosted);
    FileUtil::evaluateCommandLinePaths(hasPath, isProduct, path);
    EXPECT_TRUE(hosted && hasPath && isProduct);
    EXPECT_EQ(path, u"D:\\data");
    setCommandLine({u"Ostin.exe", u"/localbasepath", u"data"});
    FileUtil::evaluateCommandLinePaths(hasPath, isProduct, path);
    EXPECT_EQ(path, FileUtil::currentDirectory() + u"\\data"); // which is about to change

    // Neither switch counts: the first is spelt in other letter case, the second has no value
    // after it. The variables still hold what the earlier calls set, so the readers must write
    // their results when they find nothing, too.
    setCommandLine({u"ostin.exe", u"/LocalBasePath", u"x", u"/localbasepath"});
    FileUtil::evaluateCommandLineOptions(hosted);
    FileUtil::evaluateCommandLinePaths(hasPath, isProduct, path);
    EXPECT_FALSE(hosted || hasPath || isProduct);
    EXPECT_EQ(path, u"");
}

TEST(CommandLine, AJournalNamesTheFolderOfItsSettings) {
    const CString folder = inTestFolder(u"journals");
    FileUtil::createDirectory(folder);
    const struct {
        const TCHAR* name;
        const char* content;
        bool isJournal, isTestConfig;
    } cases[] = {
        {u"\\journal.0001.txt", "' 0:< started", true, false},
        {u"\\notes.txt", "started", false, false},
        {u"\\journal.0001.TXT", "' 0:< started", false, false},
        {u"\\a.testconfig", "", false, true},
    };
    // The extension is compared with its letter case: the same content is a journal in `.txt` but
    // not in `.TXT`.
    for (const auto& [name, content, isJournal, isTestConfig] : cases) {
        writeContent(folder + name, content);
        setCommandLine({u"program", folder + name});
        EXPECT_EQ(FileUtil::getJournalFolderFromCommandLine(), AString(isJournal ? folder : CString()));
        EXPECT_EQ(FileUtil::getTestConfigFolderFromCommandLine(), AString(isTestConfig ? folder : CString()));
    }
    setCommandLine({u"program"});
    EXPECT_EQ(FileUtil::getJournalFolderFromCommandLine(), u"");
}

TEST(FileUtil, FindsLibrariesInThePath) {
    const CString folder = inTestFolder(u"modules");
    FileUtil::createDirectory(folder);
    writeContent(folder + u"\\Tool.dll", "");
    SetEnvironmentVariableW(u"PATH", u"C:\\none;" + folder + u"\\");
    AString path;
    EXPECT_TRUE(FileUtil::findLibrary(u"TOOL.DLL", path));
    EXPECT_EQ(platform::toNative(path), platform::toNative(folder + u"\\Tool.dll"));
    // A full path is not searched for by its name, although PATH leads to a `Tool.dll`.
    EXPECT_FALSE(FileUtil::findLibrary(u"C:\\none\\Tool.dll", path));
    EXPECT_EQ(FileUtil::determineInstallationFolder(FileUtil::getBootstrapHandle(), true).right(11),
              u"\\Bedrock.so");
}
