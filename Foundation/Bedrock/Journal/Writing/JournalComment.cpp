#include "Bedrock/Journal/Writing/JournalComment.h"

#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Tasks/Timing/BlockTimerToJournal.h"
#include "Platform/Values/Calendar.h"

using DebugModes::KeepAllFyiCommentsButWarnOfBloat;
using DebugModes::VerboseJournal;

AString Logging::getTimeStamp() {
    SYSTEMTIME now;
    GetLocalTime(&now);
    std::tm fields{};
    fields.tm_year = now.wYear - 1900;
    fields.tm_mon = now.wMonth - 1;
    fields.tm_mday = now.wDay;
    fields.tm_hour = now.wHour;
    fields.tm_min = now.wMinute;
    fields.tm_sec = now.wSecond;
    return AString().format("%s.%03d; ", wcsftime(u"%d-%b-%Y %H:%M:%S", fields), now.wMilliseconds);
}

bool Logging::outputToJournal(JournalCommentOutput output) {
    return includes(output, JournalCommentOutput::Always) ||
           (includes(output, JournalCommentOutput::WhenVerbose) && VerboseJournal.isSet());
}

bool Logging::keepsAllComments() {
    return VerboseJournal.isSet() || KeepAllFyiCommentsButWarnOfBloat.isSet();
}

AString Logging::formatCommentText(const AString& text, bool bare) {
    AString comment = text;
    comment = StringUtil::encommentForVB(comment.trimRight(u"\r\n"), true);
    return bare ? comment : BlockTimerToJournal::formatNestingLevel() + u" " + comment;
}

KeepAllFyiCommentsScope::KeepAllFyiCommentsScope() : m_wasOn(KeepAllFyiCommentsButWarnOfBloat.isSet()) {
    KeepAllFyiCommentsButWarnOfBloat.set(true);
}

KeepAllFyiCommentsScope::~KeepAllFyiCommentsScope() {
    if (!m_wasOn) KeepAllFyiCommentsButWarnOfBloat.set(false);
}
