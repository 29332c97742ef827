// A problem that was met while a journal was played. They are collected and reported when the journal ends.
#pragma once

#include "Bedrock/Core/Text/AString.h"

enum class JournalErrorSeverity : std::int32_t {
    Plain = 0,
    Warning = 1,
    Error = 2,
    Summary = 3 // the closing line of the report
};

class JournalError {
public:
    JournalError(const AString& message, JournalErrorSeverity severity)
        : m_rawMessage(message), m_severity(severity) {}

    const AString& getRawMessage() const { return m_rawMessage; }
    void setRawMessage(const AString& message) { m_rawMessage = message; }
    JournalErrorSeverity getSeverity() const { return m_severity; }
    void setSeverity(JournalErrorSeverity severity) { m_severity = severity; }
    int getLineNumber() const { return m_lineNumber; } // in the journal that is played; -1: not known
    void setLineNumber(int line) { m_lineNumber = line; }
    int getCount() const { return m_count; } // further occurrences of an equivalent error
    void countOccurrence() { ++m_count; }

    AString composeErrorMessage() const;
    bool isEquivalent(const JournalError& other) const; // letter case, line and count do not matter

private:
    AString m_rawMessage;
    JournalErrorSeverity m_severity;
    int m_lineNumber = -1;
    int m_count = 0;
};
