#include "Bedrock/Storage/Files/FileUtil.h"

#include "Bedrock/Diagnostics/Measures/Samples.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Tasks/Timing/ModelIOTimer.h"
#include "Platform/Files/CFile.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/Paths.h"

#include <algorithm>
#include <string_view>

namespace {

constexpr int longestCheckedPath = 259;

bool isSeparator(TCHAR unit) { return unit == u'\\' || unit == u'/'; }

AString toText(std::u16string_view part) { return CString(part.data(), int(part.size())); }

// Cuts ".0003" off the name; -1 when there is no number of that many digits.
int cutNumber(AString& name, int digits) {
    const int dot = name.reverseFind(u'.');
    const AString text = dot < 0 ? AString() : name.mid(dot + 1);
    const int length = text.getLength();
    if (length == 0 || (digits < 0 ? length < -digits : length != digits)) return -1;
    Int64 number = 0;
    for (const TCHAR* digit = text; *digit; ++digit) {
        if (!iswdigit(*digit)) return -1;
        number = std::min<Int64>(number * 10 + (*digit - u'0'), INT32_MAX - 1); // there is always a next one
    }
    name = name.left(dot);
    return int(number);
}

} // namespace

FileUtil::Split::Split(const AString& path, bool asFolder, bool parseNumbers, int digits) {
    std::u16string_view rest(path, std::size_t(path.getLength()));
    if (rest.size() >= 2 && rest[1] == u':') {
        drive = toText(rest.substr(0, 2));
        rest.remove_prefix(2);
    }
    const std::size_t nameStart = rest.find_last_of(u"\\/") + 1;
    folder = toText(rest.substr(0, nameStart));
    const std::u16string_view file = rest.substr(nameStart);
    if (asFolder) {
        if (!file.empty()) folder.append(toText(file)).append(u"\\");
    } else {
        const std::size_t dot = std::min(file.rfind(u'.'), file.size());
        name = toText(file.substr(0, dot));
        extension = toText(file.substr(dot));
    }
    if (parseNumbers) {
        number = cutNumber(name, digits);
        if (number >= 0) previousNumber = cutNumber(name, digits);
    }
    const std::u16string_view whole(folder, std::size_t(folder.getLength()));
    for (std::size_t start = 0; start < whole.size();) {
        const std::size_t end = whole.find_first_of(u"\\/", start);
        if (end > start) folders.appendOne(toText(whole.substr(start, end - start)));
        start = end + 1;
    }
}

bool FileUtil::Split::isRelative() const { return drive.isEmpty() && !isSeparator(folder[0]); }

bool FileUtil::Split::isUNC() const {
    return drive.isEmpty() && folder.getLength() >= 3 && isSeparator(folder[0]) && isSeparator(folder[1]);
}

AString FileUtil::Split::unsplit() const {
    return FileUtil::unsplit(drive + folder, name, extension, number, previousNumber);
}

AString FileUtil::unsplit(const AString& folder, const AString& name, const AString& extension, int number,
                          int previousNumber) {
    AString path = folder;
    path.trimRight(u'\\');
    if (!path.isEmpty()) path += u"\\";
    path += name;
    if (number >= 0 && previousNumber >= 0) path += AString().format(".%04d", previousNumber);
    if (number >= 0) path += AString().format(".%04d", number);
    if (!extension.isEmpty()) path += u"." + AString(extension).trimLeft(u'.');
    return path;
}

bool FileUtil::splitNumberedFileName(const AString& fileName, const AString& prefix, const AString& extension,
                                     int* number, int* previousNumber) {
    const AString suffix = extension.isEmpty() ? AString() : u"." + extension;
    AString name = fileName.left(fileName.getLength() - suffix.getLength());
    if (fileName.mid(name.getLength()).compareNoCase(suffix) != 0) return false;
    const int last = cutNumber(name, -4);
    if (last < 0) return false;
    const int previous = name.compareNoCase(prefix) == 0 ? -1 : cutNumber(name, -4);
    if (name.compareNoCase(prefix) != 0) return false;
    if (number) *number = last;
    if (previousNumber) *previousNumber = previous;
    return true;
}

AString FileUtil::unrelativizePath(const AString& path, const AString& base) {
    const Split parts(path);
    if (!parts.isRelative()) return path;
    const Split baseParts(base, true);
    AString result = baseParts.drive + baseParts.folder;
    AString folder = parts.folder;
    while (folder.left(3) == u"..\\" && result.find(u'\\') >= 0 &&
           result.find(u'\\') < result.getLength() - 1) {
        folder = folder.mid(3);
        result = result.left(result.getLength() - 1);
        result = result.left(result.reverseFind(u'\\') + 1);
    }
    return result + folder + parts.name + parts.extension;
}

AString FileUtil::directoryFromFile(const AString& path) {
    const Split parts(unrelativizePath(path, currentDirectory()));
    return parts.drive + parts.folder;
}

bool FileUtil::fileExists(const AString& path, CFileStatus* status, bool* isFolder) {
    const ModelIOTimer timer(ModelIOTimer::TestPathExists);
    const ClockSample start;
    CFileStatus own;
    CFileStatus& found = status ? *status : own;
    bool exists = false;
    if (path.getLength() > longestCheckedPath)
        dbgWarn(AString().format("Invalid path detected in file exists task: %s", path),
                DbgWarnSeverity::Info);
    else
        exists = CFile::GetStatus(path, found);
    const bool isDirectory = exists && (found.m_attribute & CFile::directory);
    if (isFolder) *isFolder = isDirectory;
    if (const double seconds = start.measureElapsed(ClockSample()); seconds >= 2)
        FYI::fyiComment(
            AString().format("Threaded version of fileExists is not enabled. %.3f seconds elapsed "
                             "for unthreaded fileExists %s",
                             seconds, path));
    return exists && !isDirectory;
}

bool FileUtil::dirExists(const AString& path) {
    const ModelIOTimer timer(ModelIOTimer::TestPathExists);
    const DWORD attributes = GetFileAttributesW(path);
    return attributes != INVALID_FILE_ATTRIBUTES && (attributes & FILE_ATTRIBUTE_DIRECTORY);
}

void FileUtil::createDirectory(const AString& path) {
    const AString folder = AString(path).trimRight(u'\\');
    for (bool hasParent : {false, true}) {
        if (CreateDirectoryW(folder)) return;
        const DWORD error = GetLastError();
        if (dirExists(folder)) return; // asked last: another session may create it just now
        if (error != ERROR_PATH_NOT_FOUND || hasParent) CFileException::ThrowOsError(LONG(error), path);
        const int separator = folder.reverseFind(u'\\');
        if (separator < 0) CFileException::ThrowOsError(-1, path);
        createDirectory(folder.left(separator));
    }
}

bool FileUtil::createDirectoryIfPossible(const AString& path) {
    try {
        createDirectory(path);
        return true;
    } catch (CFileException* exception) {
        const OwnedException owned(exception);
        const bool isTooLong = exception->m_lOsError == ERROR_FILENAME_EXCED_RANGE;
        if (isTooLong) dbgWarn(AString().format("The path name - %s - is too long.", path));
        return false;
    }
}

bool FileUtil::listFileNames(const AString& folder, const AString& pattern, Arr<AString>& names) {
    WIN32_FIND_DATAW found;
    const HANDLE search = FindFirstFileW(folder + u"\\" + pattern, &found);
    if (search == INVALID_HANDLE_VALUE) return GetLastError() != ERROR_ACCESS_DENIED;
    do names.appendOne(found.cFileName);
    while (FindNextFileW(search, &found));
    FindClose(search);
    return true;
}

bool FileUtil::listFiles(const AString& folder, const AString& pattern, Arr<AString>& paths) {
    Arr<AString> names;
    if (!listFileNames(folder, pattern, names)) return false;
    for (const AString& name : names) paths.appendOne(folder + u"\\" + name);
    return true;
}

AString FileUtil::currentDirectory() { return GetCurrentDirectoryW(); }
void FileUtil::currentDirectory(const AString& folder) { SetCurrentDirectoryW(folder); }
void FileUtil::currentDirectoryFromFile(const AString& path) { currentDirectory(directoryFromFile(path)); }

int FileUtil::getDeviceNumber(const AString& path) {
    return Split(path).drive.isEmpty() ? -1 : platform::diskNumber(path);
}
