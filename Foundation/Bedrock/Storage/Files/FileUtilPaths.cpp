/*
 * Takes paths apart and puts them together as plain text, without asking the disk. Split does the
 * cutting, and the conversions between relative and absolute paths work on its parts; unsplit
 * joins such parts again. cutNumber takes one number at a time off the end of a name, for Split as
 * well as for splitNumberedFileName. Names are compared without regard to letter case.
 */
#include "Bedrock/Storage/Files/FileUtil.h"

#include <algorithm>
#include <string_view>

namespace {

bool isSeparator(TCHAR unit) { return unit == u'\\' || unit == u'/'; }

AString toText(std::u16string_view part) { return CString(part.data(), int(part.size())); }

// Cuts ".0003" off the name; -1 when there is no number of that many digits.
int cutNumber(AString& name, int digits) {
    const int dot = name.reverseFind(u'.');
    const AString text = dot < 0 ? AString() : name.mid(dot + 1);
    const int length = text.getLength();
    // With -4, "0003" and "00012" are numbers and "003" is not; with 4, only "0003" is.
    if (length == 0 || (digits < 0 ? length < -digits : length != digits)) return -1;
    Int64 number = 0;
    for (const TCHAR* digit = text; *digit; ++digit) {
        if (!iswdigit(*digit)) return -1;
        number = number * 10 + (*digit - u'0');
        // Checked after each digit, so that a long row of digits is refused before it can overflow
        // the Int64. 2147483647 is the largest number accepted.
        if (number > INT32_MAX) return -1;
    }
    // The name is shortened only on success; after -1 the caller still has it whole.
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
    // Without a separator find_last_of returns npos, and adding 1 wraps it to 0: the folder is
    // empty and everything is the file name.
    const std::size_t nameStart = rest.find_last_of(u"\\/") + 1;
    folder = toText(rest.substr(0, nameStart));
    const std::u16string_view file = rest.substr(nameStart);
    if (asFolder) {
        if (!file.empty()) folder.append(toText(file)).append(u"\\");
    } else {
        // Without a dot, rfind gives npos and min turns it into the length, which leaves the
        // extension empty. "a.b.txt" splits into "a.b" and ".txt".
        const std::size_t dot = std::min(file.rfind(u'.'), file.size());
        name = toText(file.substr(0, dot));
        extension = toText(file.substr(dot));
    }
    if (parseNumbers) {
        // Numbers come off from the right: "name.0012.0003" gives number 3, then previousNumber
        // 12, and leaves "name".
        number = cutNumber(name, digits);
        if (number >= 0) previousNumber = cutNumber(name, digits);
    }
    const std::u16string_view whole(folder, std::size_t(folder.getLength()));
    for (std::size_t start = 0; start < whole.size();) {
        // The loop relies on `folder` being empty or ending in a separator, as both branches above
        // leave it. Otherwise the search would return npos, `start` would wrap to 0 and the loop
        // would never end.
        const std::size_t end = whole.find_first_of(u"\\/", start);
        // Skips the empty parts between adjoining separators, such as the two that start a UNC
        // path.
        if (end > start) folders.appendOne(toText(whole.substr(start, end - start)));
        start = end + 1;
    }
}

// A drive or a leading separator is enough to make a path not relative, so C:a.txt and \a.txt are
// not.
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
    if (!path.isEmpty() && path.right(1) != u"/") path += u"\\";
    path += name;
    if (number >= 0 && previousNumber >= 0) path += AString().format(".%04d", previousNumber);
    if (number >= 0) path += AString().format(".%04d", number);
    if (!extension.isEmpty()) path += u"." + AString(extension).trimLeft(u'.');
    return path;
}

void FileUtil::appendVersionNumber(CString* name, unsigned number) {
    *name += formatText(".%04d", int(number));
}

bool FileUtil::splitNumberedFileName(const AString& fileName, const AString& prefix, const AString& extension,
                                     int* number, int* previousNumber) {
    const AString suffix = extension.isEmpty() ? AString() : u"." + extension;
    AString name = fileName.left(fileName.getLength() - suffix.getLength());
    if (fileName.mid(name.getLength()).compareNoCase(suffix) != 0) return false;
    const int last = cutNumber(name, -4);
    if (last < 0) return false;
    // A prefix may itself end in a number. For take.0002.0005.txt, the prefix "take.0002" matches
    // at once and gives 5 and -1, while "take" needs the second cut and gives 5 and 2.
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
    // The climb below looks for '\' only, so the base must not contain '/'.
    if (parts.folder.left(3) == u"..\\") result.replace(u'/', u'\\');
    AString folder = parts.folder;
    while (folder.left(3) == u"..\\" && result.find(u'\\') >= 0 &&
           result.find(u'\\') < result.getLength() - 1) {
        folder = folder.mid(3);
        result = result.left(result.getLength() - 1);
        result = result.left(result.reverseFind(u'\\') + 1);
    }
    return result + folder + parts.name + parts.extension;
}

AString FileUtil::relativizePath(const AString& path, const AString& base) {
    const Split parts(path), baseParts(base, /*asFolder=*/true);
    if (parts.drive.compareNoCase(baseParts.drive) != 0 || parts.isUNC() != baseParts.isUNC()) return path;
    const int shorter = std::min(parts.folders.size(), baseParts.folders.size());
    int common = 0;
    while (common < shorter && parts.folders[common].compareNoCase(baseParts.folders[common]) == 0) ++common;
    // On a network the path and the base must share the server, the share and a first folder.
    // \\srv\share\a\x.txt against \\srv\share\b has only two parts in common and comes back
    // unchanged.
    constexpr int serverShareAndFolder = 3;
    if (parts.isUNC() && common < serverShareAndFolder) return path;
    AString relative;
    // One step up for each folder that only the base has, then down the path's own: C:\a\b\x.txt
    // against C:\a\c shares "a" and gives ..\b\x.txt.
    for (int i = common; i < baseParts.folders.size(); ++i) relative += u"..\\";
    for (int i = common; i < parts.folders.size(); ++i) relative += parts.folders[i] + u"\\";
    return relative + parts.name + parts.extension;
}

AString FileUtil::reinterpretRelativePath(const AString& path, const AString& oldBase,
                                          const AString& newBase) {
    // Goes through the full path: x.txt, relative to C:\a\b, is C:\a\b\x.txt, which seen from
    // C:\a\d is ..\b\x.txt.
    return relativizePath(unrelativizePath(path, oldBase), newBase);
}

bool FileUtil::isValidFileName(const AString& name) { return name.findOneOf(u"\\/:*?\"<>|") < 0; }

bool FileUtil::isValidLTFileName(const AString& path) {
    // Split has taken the extension off, so plan_lt.txt qualifies as well.
    return Split(path).name.right(3).compareNoCase(u"_LT") == 0;
}
