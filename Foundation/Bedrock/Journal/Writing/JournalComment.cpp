#include "Bedrock/Journal/Writing/JournalComment.h"

#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Tasks/Timing/BlockTimerToJournal.h"
#include "Platform/Values/Calendar.h"

using DebugModes::DebugModeManager;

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
           (includes(output, JournalCommentOutput::WhenVerbose) &&
            DebugModes::isDebugModeSet(u"VerboseJournal"));
}

bool Logging::keepsAllComments() {
    return DebugModes::isDebugModeSet(u"VerboseJournal") ||
           DebugModes::isDebugModeSet(u"KeepAllFyiCommentsButWarnOfBloat");
}

AString Logging::formatCommentText(const AString& text, bool bare) {
    AString comment = text;
    comment = StringUtil::encommentForVB(comment.trimRight(u"\r\n"), true);
    return bare ? comment : BlockTimerToJournal::formatNestingLevel() + u" " + comment;
}

KeepAllFyiCommentsScope::KeepAllFyiCommentsScope()
    : m_wasOn(DebugModes::isDebugModeSet(u"KeepAllFyiCommentsButWarnOfBloat")) {
    DebugModeManager::getInstance().setMode(u"KeepAllFyiCommentsButWarnOfBloat", true);
}

KeepAllFyiCommentsScope::~KeepAllFyiCommentsScope() {
    if (!m_wasOn) DebugModeManager::getInstance().setMode(u"KeepAllFyiCommentsButWarnOfBloat", false);
}
