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
    explicit DbgWarnSuppressKeyAccess(const AString& name); // warns if the name is already taken

private:
    AString m_name;
};

class TempSuppressDbgWarnBase {
public:
    TempSuppressDbgWarnBase(const TempSuppressDbgWarnBase&) = delete;
    TempSuppressDbgWarnBase& operator=(const TempSuppressDbgWarnBase&) = delete;
    virtual ~TempSuppressDbgWarnBase();

protected:
    // With `suppress` false, the warnings are reported again within the scope.
    TempSuppressDbgWarnBase(const AString& name, bool suppress);

private:
    AString m_name;
    bool m_before;
};

namespace JournalDiagnostics {

// The per-thread state of warnings.
struct DbgState {
    bool isInDialog = false;
    vmk::Set<AString> suppressedKeys;
};
DbgState& getDbgState();

} // namespace JournalDiagnostics
