// Marks code in which application exceptions are expected and handled: within the scope, constructing one on
// this thread neither writes a dump nor warns.
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Life/ThreadDepth.h"

#include <memory>

class IncrementSafeAppExceptionScope {
public:
    IncrementSafeAppExceptionScope();

    struct Kind {
        static constexpr char s_warning[] = "Negative ScopeDepth";
        static constexpr SourcePlace s_place = SourcePlace::current();
    };

private:
    std::shared_ptr<void> m_channelAccess;
    ThreadDepth<Kind> m_depth;
};

class SafeAppExceptionScopeManager : public Published<SafeAppExceptionScopeManager, Manage> {
public:
    const char* getManagerName() const override { return "SafeAppExceptionScopeManager"; }
    bool isSafeAppExceptionScope() const {
        return ThreadDepth<IncrementSafeAppExceptionScope::Kind>::ofThisThread() > 0;
    }
};

inline SafeAppExceptionScopeManager& manageSafeAppExceptionScope() {
    return SafeAppExceptionScopeManager::singleton();
}
