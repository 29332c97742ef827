// Silences one kind of warning for a scope, on the calling thread. The kind is a static object of a class
// derived from DbgWarnSuppressKeyAccess, and its warnings are raised with `kind.getKey()`; code that expects
// them opens a scope of a class derived from TempSuppressDbgWarnBase with the same name.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

class DbgWarnSuppressKeyAccess {
public:
    DbgWarnSuppressKey getKey() const; // for the calling thread

protected:
    explicit DbgWarnSuppressKeyAccess(const AString& name); // a second one of the same name is warned of

private:
    AString m_name;
};

class TempSuppressDbgWarnBase {
public:
    TempSuppressDbgWarnBase(const TempSuppressDbgWarnBase&) = delete;
    TempSuppressDbgWarnBase& operator=(const TempSuppressDbgWarnBase&) = delete;
    virtual ~TempSuppressDbgWarnBase();

protected:
    // Without `suppress` the warnings are heard again for the scope.
    TempSuppressDbgWarnBase(const AString& name, bool suppress);

private:
    AString m_name;
    bool m_before;
};

namespace JournalDiagnostics {

// What the warnings of one thread have to know.
struct DbgState {
    bool isInDialog = false;
    vmk::Set<AString> suppressedKeys;
};
DbgState& getDbgState();

} // namespace JournalDiagnostics
