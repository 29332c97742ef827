/*
 * Checks which folders a redirected root replaces, and how failures of the system are reported.
 * The root is set once at the start and stays on, so the later calls also show that getFolderPath
 * ignores it.
 */
#include "Bedrock/Options/Folders/SpecialFolders.h"

#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Files/Environment.h"
#include "Testing/PrintText.h"

TEST(SpecialFolders, TheCommandLineMovesFoldersUnlessForbidden) {
    specialFoldersModify().configurePathOverriding(true, u"C:\\root");
    const struct {
        FolderSpec spec;
        // Null if the system's own folder is expected. Those rows ask for creation, so that the
        // check for an existing folder can hold on any machine.
        const TCHAR* moved;
    } cases[] = {
        {{CSIDL_APPDATA, FolderSpec::CreateIfNeeded}, u"C:\\root\\LocalAppData"},
        {{CSIDL_LOCAL_APPDATA}, u"C:\\root\\LocalNonRoamingAppData"},
        {{CSIDL_COMMON_APPDATA}, u"C:\\root\\LocalAllUsersAppData"},
        {{CSIDL_APPDATA, FolderSpec::CreateIfNeeded | FolderSpec::NoOverride}, nullptr},
        {{CSIDL_PERSONAL, FolderSpec::CreateIfNeeded}, nullptr},
    };
    for (const auto& [spec, moved] : cases) {
        bool isMoved = false;
        const AString path = specialFolders().getSpecialFolderPath(spec, &isMoved);
        EXPECT_EQ(isMoved, moved != nullptr);
        if (moved)
            EXPECT_EQ(path, moved);
        else
            EXPECT_TRUE(FileUtil::dirExists(path));
    }
    // The flag alone is refused, before the system is asked.
    EXPECT_THROW(specialFolders().getFolderPath({CSIDL_APPDATA, FolderSpec::CreateIfNeeded}),
                 ArgumentException);
    // An id that the system does not know makes the call fail; the next line shows the same
    // failure as an empty path.
    EXPECT_THROW(specialFolders().getFolderPath({999}), InternalException);
    EXPECT_EQ(specialFolders().getFolderPath({999, FolderSpec::FailureAllowed}), u"");
}
