// The path tokens and the numbered files of `AutoName`.
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Product/ManageProduct.h"
#include "Bedrock/Storage/Files/FileUtil.h"

#include <algorithm>
#include <tuple>

struct PathTokens {
    // Empty if the folder cannot be had.
    static AString allUsersFolder() {
        if (product().isInstalled() && product().vmkGetWindowsVersion() < WindowsVersion::WindowsVista)
            return AutoName::contentDirectory();
        return AutoName::allUsersAppDataDirectoryIfPossible();
    }

    struct Token {
        const TCHAR* name;
        AString (*folder)();
    };
    // In the order in which they are tried: the legacy data lie in the regression folder.
    static constexpr Token all[] = {
        {u"$Data", AutoName::getDataTopDir},
        {u"$Legacy Data", AutoName::getLegacyDataTopDir},
        {u"$Regression", AutoName::getRegressionTopDir},
        {u"$QATestData", AutoName::getQATestDataTopDir},
        {u"$AllUsersAppData", allUsersFolder},
    };
};

namespace {

// Returns the rest of the path if it is the folder or lies below it. "C:\Database" is not below "C:\Data".
std::optional<AString> partBelow(const AString& path, AString folder) {
    const int length = folder.trimRight(u"\\/").getLength();
    if (path.left(length).compareNoCase(folder) != 0) return std::nullopt;
    const TCHAR next = path[length];
    if (next != 0 && next != u'\\' && next != u'/') return std::nullopt;
    return path.mid(length + 1);
}

} // namespace

AString AutoName::journalizePath(const AString& path, const AString& base) {
    if (base.isEmpty() || partBelow(path, base)) return FileUtil::relativizePath(path, base);
    for (const PathTokens::Token& token : PathTokens::all) {
        const AString folder = token.folder();
        if (folder.isEmpty()) continue;
        if (const std::optional<AString> rest = partBelow(path, folder))
            return AString(token.name) + u"\\" + *rest;
    }
    return FileUtil::relativizePath(path, base);
}

AString AutoName::unjournalizePath(const AString& path, const AString& base) {
    const int separator = path.findOneOf(u"\\/");
    for (const PathTokens::Token& token : PathTokens::all) {
        if (path.left(separator) != token.name) continue;
        AString folder = token.folder();
        if (!folder.isEmpty()) return folder.trimRight(u"\\/") + u"\\" + path.mid(separator + 1);
    }
    return FileUtil::unrelativizePath(path, base);
}

AString AutoName::relativizePath(const AString& path) {
    // Only what moves together with the installation. The user may have ~/Ostin and ~/ostin.
    for (const AString& folder : {installedDirectory(), getDataTopDir()})
        if (!folder.isEmpty() && path.left(folder.getLength()) == folder && partBelow(path, folder))
            return FileUtil::relativizePath(path, installedDirectory());
    return path;
}

AString AutoName::unrelativizePath(const AString& path) {
    return FileUtil::unrelativizePath(path, installedDirectory());
}

AString AutoName::resolvePathByOstinVersionThreadSafe(const AString& path) {
    const FileUtil::Split parts(unjournalizePath(path, installedDirectory()));
    return parts.drive + parts.folder + parts.name + getDotx64String() + parts.extension;
}

bool AutoName::findNumberedFiles(const AString& folder, const AString& name, const AString& extension,
                                 Arr<FileVersionNumbers>* numbers) {
    const AString ending = AString(extension).trimLeft(u'.');
    const AString pattern = name + (ending.isEmpty() ? AString(u".*") : u".*." + ending);
    Arr<AString> files;
    if (!FileUtil::listFileNames(AString(folder).trimRight(u'\\'), pattern, files)) return false;

    const int sizeBefore = numbers->size();
    for (const AString& file : files) {
        FileVersionNumbers found;
        if (FileUtil::splitNumberedFileName(file, name, ending, &found.second, &found.first))
            numbers->appendOne(found);
    }
    if (numbers->size() > sizeBefore)
        std::ranges::sort(*numbers, {},
                          [](const FileVersionNumbers& file) { return std::tuple(file.first, file.second); });
    return true;
}

namespace {

// Ascending.
Arr<int> singleNumbers(const AString& folder, const AString& name, const AString& extension) {
    Arr<FileVersionNumbers> files;
    AutoName::findNumberedFiles(folder, name, extension, &files);
    Arr<int> numbers;
    for (const FileVersionNumbers& file : files)
        if (file.first < 0) numbers.appendOne(file.second);
    return numbers;
}

} // namespace

unsigned AutoName::numSinglyNumberedFiles(const AString& folder, const AString& name,
                                          const AString& extension, unsigned* lowest, unsigned* highest) {
    const Arr<int> numbers = singleNumbers(folder, name, extension);
    if (lowest) *lowest = numbers.empty() ? 0 : unsigned(numbers[0]);
    if (highest) *highest = numbers.empty() ? 0 : unsigned(numbers.last());
    return unsigned(numbers.size());
}

AString AutoName::newFile(const AString& folder, const AString& name, const AString& extension, int number,
                          int firstNumber) {
    if (number < 0) {
        number = 1;
        for (const int taken : singleNumbers(folder, name, extension))
            if (taken < INT32_MAX) number = taken + 1;
    }
    return FileUtil::unsplit(folder, name, extension, number, firstNumber);
}
