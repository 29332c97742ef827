#include "Bedrock/Options/Settings/MaterialLibrary.h"

#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Folders/FolderName.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Bedrock/Storage/Registry/RegistryAccess.h"

namespace MaterialLibrary {

std::optional<AString> findInstalled() {
    const RegistryAccess key(HKEY_LOCAL_MACHINE, AutoName::getMaterialLibraryRegistryPath(), u"");
    AString path;
    if (!key.isOpen() || !key.readString(AutoName::getMaterialLibraryRegistryKey(), &path))
        return std::nullopt;
    return FileUtil::fileExists(path) ? std::optional(path) : std::nullopt;
}

Arr<AString> searchFolders() {
    constexpr const TCHAR* usualFolder = u"C:\\OstinRender";
    AString chosen;
    chosen.getEnvironmentVariable(u"MatLibRoot");
    chosen.trimRight(u'\\');

    Arr<AString> folders;
    if (!chosen.isEmpty()) folders.appendOne(chosen);
    if (chosen.compareNoCase(usualFolder) != 0) folders.appendOne(usualFolder);
    folders.appendOne(u"..\\..\\OstinRender");
    return folders;
}

std::optional<Copy> findCopy(const Arr<AString>& folders, const AString& version,
                             const AString& textureFolder) {
    for (const AString& folder : folders) {
        const AString root = AutoName::unrelativizePath(folder) + u"\\";
        const AString versionFolder = root + asSubfolderPath(version);
        const AString file = versionFolder + u"\\assetlibrary_base.crvnlib";
        if (!FileUtil::fileExists(file)) continue;
        if (textureFolder.isEmpty()) return Copy{file, versionFolder + u"\\assetlibrary_base.fbm"};
        return Copy{file, root + asSubfolderPath(textureFolder)};
    }
    return std::nullopt;
}

} // namespace MaterialLibrary
