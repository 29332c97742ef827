#include "Bedrock/Core/Life/Manage.h"

#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Managers/Life/ManageManagers.h"

void ManageBase::_establishIdentity() {
    if (manageManagers().isInitFinished() && FYI::isVerboseFyi())
        FYI::fyiComment(AString().format("untimely construction of Manager %s", getManagerName()), false,
                        false, JournalCommentOutput::WhenVerbose);
}

void ManageBase::_breakIdentity() {
    if (manageManagers().isInitFinished() && !manageManagers().isExitBegun())
        dbgCrash("untimely destruction of Manager");
}

Manage::Manage() = default;
Manage::~Manage() = default;
