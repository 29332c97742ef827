/*
 * Reports application exceptions while they are being constructed, before anyone can catch them,
 * and matches operations with the functions that implement them. The constructor picks one of two
 * flags by whether API mode is on, and only a set flag leads to a report. The dump is written
 * before the warning, so that the warning can name its file.
 */
#include "Bedrock/Diagnostics/Exceptions/ApplicationException.h"

#include "Bedrock/Diagnostics/Crashes/ManageDumpFiles.h"
#include "Bedrock/Diagnostics/Exceptions/SafeAppExceptionScope.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Managers/Life/APICallDepthManager.h"

bool FunctionId::isImplementationOf(const char* signature) const {
    const AString interface(signature);
    const int ownParameters = m_function.find(TCHAR('('));
    const int parameters = interface.find(TCHAR('('));
    // "void A::move_(int)" implements "void A::move(int)": an underscore stands before the
    // parenthesis, and the text from there on is equal.
    if (ownParameters <= 0 || parameters <= 0 || m_function[ownParameters - 1] != '_' ||
        !(m_function.mid(ownParameters) == interface.mid(parameters)))
        return false;
    const AString implementation = m_function.left(ownParameters - 1);
    const AString operation = interface.left(parameters);
    if (implementation == operation) return true;

    // A constructor has no result, which the function that implements it does.
    const AString convention = "__cdecl ";
    const AString constructor = operation.mid(operation.find(convention) == 0 ? convention.getLength() : 0);
    // "Wall::Wall" gives the class name "Wall", so the implementation must end in "
    // Wall::constructor". The leading space keeps "CurtainWall::constructor" from matching.
    const AString className = constructor.left(constructor.reverseFind(u':') - 1);
    const AString ending = " " + className + "::constructor";
    return implementation.right(ending.getLength()) == ending;
}

ApplicationException::ApplicationException(const FunctionId& functionId, const AString& message,
                                           bool warnInApiMode, bool warnOutsideApiMode)
    : m_functionId(functionId), m_message(message) {
    // A safe scope overrides both flags.
    if (manageSafeAppExceptionScope().isSafeAppExceptionScope()) return;
    if (manageAPICallDepth().isOstinInAPIMode() ? warnInApiMode : warnOutsideApiMode) reportUnexpected();
}

ApplicationException::~ApplicationException() = default;

// Runs during construction, so getMessage() uses this class's getMessageImpl(), not an override.
// Copies made by throwing don't report again.
void ApplicationException::reportUnexpected() {
    // Not while the library loads: the dump's folder may be what is missing.
    if (ManageDumpFiles::singletonIfExists())
        ManageDumpFiles::createMiniDump(m_dumpFile, MiniDumpNormal, nullptr);
    const AString dumpNote = m_dumpFile.isEmpty() ? AString() : "Dump file: " + m_dumpFile;
    dbgWarn(m_functionId.getLine(), m_functionId.getFile(),
            AString().format("%s\r\n\r\nExpect a soft crash after this warning.\r\n\r\n"
                             "ApplicationException is being thrown on behalf of the function <%s>. %s",
                             getMessage(), m_functionId.getFunction(), dumpNote),
            "N/A", "N/A",
            DebugModes::TestExceptionRecovery.isSet() ? DbgWarnSeverity::Info : DbgWarnSeverity::Warn,
            *getDbgWarnDontSuppress(), -1, true, AString());
}
