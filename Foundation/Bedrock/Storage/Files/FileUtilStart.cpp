#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Files/CFile.h"
#include "Platform/Files/Environment.h"
#include "Platform/Files/Paths.h"
#include "Platform/System/Modules.h"

namespace {

constexpr int longestArgument = 1039;

Arr<AString> makeLibraryFolders() {
    Arr<AString> folders{bootstrapInfo().installedDirectory, GetSystemDirectoryW(), GetWindowsDirectoryW(),
                         FileUtil::currentDirectory()};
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
    return file.Open(path, CFile::modeRead | CFile::shareDenyNone) && file.Read(&first, 1) == 1 &&
           first == '\'';
}

// The folder of the first argument, when that is a file with this ending.
AString folderOfArgument(const TCHAR* ending, bool (*accepts)(const AString&)) {
    const std::vector<CString> arguments = platform::commandLine();
    if (arguments.size() < 2 || arguments[1].GetLength() > longestArgument) return {};
    const AString path = GetFullPathNameW(arguments[1]);
    const FileUtil::Split parts(path);
    if (parts.extension != ending || !accepts(path)) return {};
    return (parts.drive + parts.folder).trimRight(u"\\/");
}

} // namespace

AString FileUtil::determineInstallationFolder(HMODULE module, bool wholePath) {
    const AString path = GetModuleFileNameW(module);
    return wholePath ? path : path.left(path.reverseFind(u'\\'));
}

HMODULE FileUtil::getBootstrapHandle() { return GetModuleHandleW(u"Bedrock"); }

bool FileUtil::findLibrary(const AString& name, AString& path) {
    CFileStatus status;
    const Split parts(name);
    if (!parts.drive.isEmpty() || parts.isUNC()) {
        if (!fileExists(name, &status)) return false;
        path = status.m_szFullName;
        return true;
    }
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
    isProduct = !arguments.empty() && arguments[0].Right(9) == u"Ostin.exe";
    for (std::size_t i = 1; i + 1 < arguments.size() && !hasLocalBasePath; ++i) {
        if (arguments[i] != u"/localbasepath") continue;
        hasLocalBasePath = true;
        localBasePath = arguments[i + 1];
    }
}

AString FileUtil::getJournalFolderFromCommandLine() { return folderOfArgument(u".txt", isJournal); }

AString FileUtil::getTestConfigFolderFromCommandLine() {
    return folderOfArgument(u".testconfig", [](const AString&) { return true; });
}
