// Notes in the journal when a function is entered and left, while `g_FyiFilter` has one of the given kinds:
//
//     const FyiMethodScope scope(FYI::VerboseNotes, "ManageHooks::startup", this);
#pragma once

#include "Bedrock/Diagnostics/Reports/FYI.h"

class FyiFunctionScope {
public:
    FyiFunctionScope(unsigned kinds, const char* name) {
        if (FYI::g_FyiFilter & kinds) enter(name);
    }
    FyiFunctionScope(const FyiFunctionScope&) = delete;
    FyiFunctionScope& operator=(const FyiFunctionScope&) = delete;
    ~FyiFunctionScope() {
        if (!m_name.isEmpty()) FYI::fyiFunctionTransition(m_name, false);
    }

protected:
    FyiFunctionScope() = default;
    void enter(const AString& name) {
        m_name = name;
        FYI::fyiFunctionTransition(m_name, true);
    }

private:
    AString m_name; // empty when nothing was noted
};

class FyiMethodScope : public FyiFunctionScope {
public:
    FyiMethodScope(unsigned kinds, const char* className, const void* object) {
        if (FYI::g_FyiFilter & kinds) enter(FYI::formMethodString(className, object));
    }
};
