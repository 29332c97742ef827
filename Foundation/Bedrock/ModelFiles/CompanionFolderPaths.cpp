#include "Bedrock/ModelFiles/CompanionFolderPaths.h"

#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Base/NeverDestroyed.h"

#include <algorithm>

namespace {

struct ExtensionPair {
    AString model, central;
};

bool areCentralModelsApart() { return DebugModes::EnableCentralModelExtension.isSet(); }

} // namespace

CompanionFolderPaths::CompanionFolderPaths(const AString& path, bool migrate) {
    const FileUtil::Split numbered(path, /*asFolder=*/false, /*parseNumbers=*/true);
    const AString folder = numbered.drive + numbered.folder;
    // Elsewhere a number is part of a model's name, as in House.2019.ozn.
    if (numbered.number >= 0 && isDataDirectoryPath(folder)) {
        m_dataDirectory = folder;
        m_currentFilePath = filenameFromDataDirectoryPath(folder);
        m_fname = FileUtil::Split(m_currentFilePath).name;
        return;
    }
    const FileUtil::Split parts(path);
    m_currentFilePath = path;
    m_fname = parts.name;
    const AString oldFolder = folder + parts.name + getBackupDirPostfix();
    m_dataDirectory =
        folder + parts.name + getDataDirPostfix(parts.extension.compareNoCase(centralExtension()) == 0);
    if (!areCentralModelsApart() || !FileUtil::dirExists(oldFolder)) return;
    if (migrate)
        FileUtil::rename(oldFolder, m_dataDirectory);
    else
        m_dataDirectory = oldFolder;
}

const AString& CompanionFolderPaths::getBackupDirPostfix() {
    static const NeverDestroyed<AString> postfix(u"_backup");
    return *postfix;
}

const AString& CompanionFolderPaths::getDataDirPostfix(bool central) {
    static const NeverDestroyed<AString> ofCentral(u"_data"), ofLocal(u"_localdata");
    if (!areCentralModelsApart()) return getBackupDirPostfix();
    return central ? *ofCentral : *ofLocal;
}

void CompanionFolderPaths::setExtensionPair(const AString& model, const AString& central) {
    sharedInstance<ExtensionPair>() = {model, central};
}

AString CompanionFolderPaths::getExtension(bool central) {
    const ExtensionPair& extensions = sharedInstance<ExtensionPair>();
    return central && areCentralModelsApart() ? extensions.central : extensions.model;
}

bool CompanionFolderPaths::isDataDirectoryPath(const TCHAR* path) {
    return !filenameFromDataDirectoryPath(path).isEmpty();
}

AString CompanionFolderPaths::filenameFromDataDirectoryPath(const TCHAR* path) {
    const auto lastSeparator = [](const AString& text) {
        return std::max(text.reverseFind(u'\\'), text.reverseFind(u'/'));
    };
    AString folder = path;
    if (lastSeparator(folder) == folder.getLength() - 1) folder = folder.left(folder.getLength() - 1);
    const struct {
        const AString& postfix;
        bool isCentral;
    } forms[] = {{getDataDirPostfix(/*central=*/true), true},
                 {getDataDirPostfix(/*central=*/false), false},
                 {getBackupDirPostfix(), false}};
    for (const auto& [postfix, isCentral] : forms) {
        if (folder.right(postfix.getLength()).compareNoCase(postfix) != 0) continue;
        const AString model = folder.left(folder.getLength() - postfix.getLength());
        const int separator = lastSeparator(model);
        if (separator >= 0 && separator < model.getLength() - 1) return model + getExtension(isCentral);
    }
    return {};
}
