// The system's folders for data of the user and of all users. A folder given on the command line can take
// their place for a whole run, so that a test or a second installation keeps to itself.
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Text/AString.h"

class BroadcastManagerStateChange;

struct FolderSpec {
    enum Flags { NoOverride = 1, FailureAllowed = 2, CreateIfNeeded = 4 };
    int csidl; // CSIDL_APPDATA and the others of Platform/Files/Environment.h
    int flags = 0;
};

class SpecialFolders : public Published<SpecialFolders, Manage> {
public:
    const char* getManagerName() const override { return "SpecialFolders"; }
    static void establishPrecursors();
    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast);

    void configurePathOverriding(bool enable, const AString& root);

    // `overridden` tells whether the command line's folder was used; nobody has checked that it is there. A
    // folder that the system cannot give throws InternalException, or is empty when failure is allowed.
    AString getSpecialFolderPath(FolderSpec spec, bool* overridden = nullptr) const;
    AString getSpecialFolderPath(int csidl, int flags, bool* overridden = nullptr) const {
        return getSpecialFolderPath({csidl, flags}, overridden);
    }
    // Never the command line's folder, and never creates one.
    AString getFolderPath(FolderSpec spec) const;
    AString getFolderPath(int csidl, int flags) const { return getFolderPath({csidl, flags}); }

private:
    AString getOverridingPath(FolderSpec spec) const;

    bool m_isOverriding = false;
    AString m_overrideRoot;
};

inline const SpecialFolders& specialFolders() { return SpecialFolders::singleton(); }
inline SpecialFolders& specialFoldersModify() { return SpecialFolders::singleton(); }
