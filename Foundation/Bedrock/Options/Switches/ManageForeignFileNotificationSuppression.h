// The files for which the user no longer wants to be told that another program wrote them. The list is kept
// in the user's settings; letter case counts.
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Text/AString.h"

class BroadcastManagerStateChange;

class ManageForeignFileNotificationSuppression
    : public Published<ManageForeignFileNotificationSuppression, Manage> {
public:
    const char* getManagerName() const override { return "ManageForeignFileNotificationSuppression"; }
    static void establishPrecursors();
    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange&) { return 0; }

    bool isSuppressed(const AString& fileName) const;
    // Ignores a name that the list cannot hold: one with a comma, or with blanks at its ends.
    void suppress(const AString& fileName);
};

inline ManageForeignFileNotificationSuppression& foreignFileNotificationSuppression() {
    return ManageForeignFileNotificationSuppression::singleton();
}
