/*
 * Finds the program's folders and libraries and reads its command line. The library search builds
 * its list of folders once, at the first relative name, and keeps it for the life of the process.
 * The command line functions fetch the arguments anew on each call and take the first one for the
 * program itself. The journal and test configuration queries share one route: a helper picks the
 * argument after the program, and a callback checks the ending and content of that file and hands
 * back its folder.
 */
#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Files/CFile.h"
#include "Platform/Files/Environment.h"
#include "Platform/Files/Paths.h"
#include "Platform/System/Modules.h"

namespace {

// Also sizes the folder buffer below, which has one more place for the terminating null.
constexpr int longestArgument = 1039;

// The order here is the order of the search, so an entry of PATH comes after the installed,
// program, system and current folders.
Arr<AString> makeLibraryFolders() {
    Arr<AString> folders{bootstrapInfo().installedDirectory,
                         FileUtil::determineInstallationFolder(/*program*/ nullptr, /*wholePath=*/false),
                         GetSystemDirectoryW(), GetWindowsDirectoryW(), FileUtil::currentDirectory()};
    CString path;
    GetEnvironmentVariableW(u"PATH", path);
    Arr<AString> entries;
    StringUtil::split(ExpandEnvironmentStringsW(path), u';', entries);
    for (const AString& entry : entries) folders.appendOne(entry);
    for (AString& folder : folders) folder = FileUtil::Split(folder).unsplit();
    return folders;
}

bool isJournal(const AString& path) {
    CFile file;
    char first = 0;
    // An empty file fails at the read of one byte and so is no journal.
    return file.Open(path, CFile::modeRead | CFile::shareDenyNone) && file.Read(&first, 1) == 1 &&
           first == '\'';
}

bool isAnyFile(const AString&) { return true; }

// Copies the folder of a file that has this ending and an accepted content.
bool copyFolderOf(const TCHAR* file, const TCHAR* ending, bool (*accepts)(const AString&), TCHAR* folder,
                  DWORD size) {
    const AString path = GetFullPathNameW(file);
    const FileUtil::Split parts(path);
    // The folder is a part of the full path, so a path shorter than the buffer leaves room for the
    // folder and its null. The content test comes last because it may have to open the file.
    if (DWORD(path.getLength()) >= size || parts.extension != ending || !accepts(path)) return false;
    return wcscpy_s(folder, size, parts.drive + parts.folder) == 0;
}

AString folderOfFirstArgument(bool (*getFolder)(const TCHAR*, TCHAR*, DWORD)) {
    const std::vector<CString> arguments = platform::commandLine();
    if (arguments.size() < 2 || arguments[1].GetLength() > longestArgument) return {};
    TCHAR folder[longestArgument + 1];
    if (!getFolder(arguments[1], folder, std::size(folder))) return {};
    return AString(folder).trimRight(u"\\/");
}

} // namespace

AString FileUtil::determineInstallationFolder(HMODULE module, bool wholePath) {
    const AString path = GetModuleFileNameW(module);
    // In C:\App\Ostin.exe the last backslash has index 6, which leaves C:\App. A null module
    // stands for the program.
    return wholePath ? path : path.left(path.reverseFind(u'\\'));
}

HMODULE FileUtil::getBootstrapHandle() { return GetModuleHandleW(u"Bedrock"); }

AString FileUtil::getPathKindPathPure(PathKind kind) {
    if (kind == PathKind::Temporary) return tempDirectory();
    if (kind == PathKind::Installation) return bootstrapInfo().installedDirectory;
    dbgCrash("invalid PathKind for pure version");
    return {};
}

// When nothing is found, the path keeps its former value.
bool FileUtil::findLibrary(const AString& name, AString& path) {
    CFileStatus status;
    const Split parts(name);
    if (!parts.isRelative()) {
        if (!fileExists(name, &status)) return false;
        path = status.m_szFullName;
        return true;
    }
    // A later change of PATH or of the current folder has no effect on this list.
    static const NeverDestroyed<Arr<AString>> folders(makeLibraryFolders());
    const int found =
        folders->find([&](const AString& folder) { return fileExists(folder + u"\\" + name, &status); });
    if (found >= 0) path = status.m_szFullName;
    return found >= 0;
}

void FileUtil::evaluateCommandLineOptions(bool& hosted) {
    const std::vector<CString> arguments = platform::commandLine();
    hosted = false;
    for (std::size_t i = 1; i < arguments.size(); ++i) hosted |= arguments[i].CompareNoCase(u"/hosted") == 0;
}

void FileUtil::evaluateCommandLinePaths(bool& hasLocalBasePath, bool& isProduct, AString& localBasePath) {
    const std::vector<CString> arguments = platform::commandLine();
    hasLocalBasePath = false;
    localBasePath = AString();
    const CString program = arguments.empty() ? CString() : arguments[0];
    isProduct = program.Right(9) == u"Ostin.exe" || program.Right(5) == u"Ostin";
    // Stops one short of the end, so that a switch without a value after it is ignored. The first
    // switch with a value wins.
    for (std::size_t i = 1; i + 1 < arguments.size() && !hasLocalBasePath; ++i) {
        if (arguments[i] != u"/localbasepath") continue;
        hasLocalBasePath = true;
        localBasePath = GetFullPathNameW(arguments[i + 1]); // the current folder will change
    }
}

bool FileUtil::getFolderContainingJournalFileIfAnyW(const TCHAR* argument, TCHAR* folder, DWORD size) {
    return copyFolderOf(argument, u".txt", isJournal, folder, size);
}

bool FileUtil::getFolderContainingTestConfigFileIfAnyW(const TCHAR* argument, TCHAR* folder, DWORD size) {
    return copyFolderOf(argument, u".testconfig", isAnyFile, folder, size);
}

AString FileUtil::getJournalFolderFromCommandLine() {
    return folderOfFirstArgument(getFolderContainingJournalFileIfAnyW);
}

AString FileUtil::getTestConfigFolderFromCommandLine() {
    return folderOfFirstArgument(getFolderContainingTestConfigFileIfAnyW);
}
