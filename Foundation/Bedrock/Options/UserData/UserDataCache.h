// An installed product keeps master copies of the files that each user may change: its ini file and four data
// files. This class gives each user copies of them, and acts on the marks that the installer leaves in the
// section "Install" of the master ini file. A mark that differs from the user's has this effect, once:
//
//   InstallGUID     the files in the user's data folder are deleted, so that fresh copies are taken
//   Update          the keys that it lists, "Section|Key;Section|Key", are taken over
//   ReinstallGUID   the template and library paths of the user's language are taken over
//
// For a product that is not installed nothing happens. The ini file beside a journal that is played gets only
// the sections of its language, if it lacks them. No failure is reported: a file that cannot be read changes
// nothing, and what could not be written is tried again at the next start. A user's ini file that is damaged,
// or has no InstallGUID, is not taken for one of an earlier installation: it gets the marks and all entries
// that it lacks, and keeps what the user has set. One that is no text at all is set aside, and the user gets
// a new copy.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Text/AString.h"

class UserDataCache {
public:
    enum FileId { OstinIni = 1, OmniClassTaxonomy, ZqfFontmap, MaterialUIConfig, KeyboardShortcuts };

    UserDataCache();

    // The master's path and the user's. Both return false if there is none.
    bool getCacheFileName(FileId id, AString* path) const;
    bool getUserFileName(FileId id, AString* path) const;

    // Creates the user's data folder, and acts on those of the marks above that are new.
    void prepareUserDataFolders() const;
    // Copies the files that the user does not have.
    void copyFilesToUserData() const;

    // Whether the master ini file has a section for the language. If it has none for any, the user's file
    // counts.
    static bool hasLanguage(const AString& code);
    // Copies a section of the master ini file, unless the user's file has it.
    static void copySectionToUserFile(const AString& section);
    // Selects another language if the one that the section belongs to is no longer installed: the master has
    // sections for others only. It is the one that the user has selected or, if the master does not have
    // that, the first one of the user's file that it has, or else its own first one. Then it returns true,
    // `language` receives the code, and the user's file has that language's section. The former one stays,
    // with what the user has set.
    static bool removeSectionFromUserFile(const AString& section, AString& language);

private:
    struct Paths {
        AString master, user;
    };
    const Paths* find(FileId id) const;

    vmk::Map<FileId, Paths> m_files;
};
