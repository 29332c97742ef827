// An installation in the folder "Program" of the test's folder, and an application object that uses its ini
// file. To move only the installation folder, see InstalledProgram.h.
#pragma once

#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Diagnostics/Reports/ManageUI.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/System/Application.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"

inline AString testPath(const TCHAR* name) { return inTestFolder(name); }

// Creates the file, with its folders, and returns its path.
inline AString makeFile(const AString& path, const std::string& content = "") {
    FileUtil::createDirectory(FileUtil::directoryFromFile(path));
    writeContent(path, content);
    return path;
}

enum class Installation { DevelopmentBuild, Real };

// Returns the record, which the test may change further.
inline BootstrapInfo& install(Installation kind = Installation::DevelopmentBuild) {
    static BootstrapInfo info = bootstrapInfo();
    info.installedDirectory = testPath(u"Program");
    info.identityIniPath = testPath(u"Program\\Identity.ini");
    info.realInstall = kind == Installation::Real;
    FileUtil::createDirectory(info.installedDirectory);
    publishBootstrapInfo(&info);
    getManageUI().onApplicationOpen(/*isUIPresent=*/true); // this is the product itself, not a client
    return info;
}

// Returns options that are loaded from the ini file as it is now, as at the next start.
inline Owner<Options> restarted() {
    Owner<Options> options = makeOwner<Options>();
    options->loadOptions();
    return options;
}

// Writes the ini file and loads the process's options from it. Call `install` first.
inline Options& loadOptions(const std::string& settings = "") {
    static CWinApp application;
    makeFile(AutoName::getOstinIniFilename(), settings);
    Options::setUseIniFile(nullptr);
    getOptionsForWrite()->loadOptions();
    return *getOptionsForWrite();
}
