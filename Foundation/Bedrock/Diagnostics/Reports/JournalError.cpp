/*
 * Composes the text of a journal error and tells whether two errors are the same problem.
 */
#include "Bedrock/Diagnostics/Reports/JournalError.h"

AString JournalError::composeErrorMessage() const {
    AString text = m_severity == JournalErrorSeverity::Warning ? u"WARNING : "
                   : m_severity == JournalErrorSeverity::Error ? u"ERROR : "
                                                               : u"";
    if (m_lineNumber > 0) text += AString().format("At line number %d of source journal\n", m_lineNumber);
    text += m_rawMessage;
    if (m_count > 1) text += AString().format(" - %d times", m_count);
    return text;
}

bool JournalError::isEquivalent(const JournalError& other) const {
    return m_severity == other.m_severity && m_rawMessage.compareNoCase(other.m_rawMessage) == 0;
}
