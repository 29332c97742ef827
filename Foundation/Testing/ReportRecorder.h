// Keeps what dbgWarn and dbgCrash report while it lives, so that a test can ask for it and stderr stays
// quiet.
#pragma once

#include "Bedrock/Diagnostics/Reports/DbgWarnInfo.h"

#include <string>
#include <vector>

class ReportRecorder {
public:
    ReportRecorder() {
        s_current = this;
        m_formerWarnSink = dbg::setWarnSink([](DbgWarnInfo& warning) {
            s_current->warnings.push_back(warning.message);
            s_current->files.push_back(warning.file);
        });
        m_formerCrashSink =
            dbg::setCrashSink([](const char* message) { s_current->crashes.push_back(message); });
    }
    ~ReportRecorder() {
        dbg::setWarnSink(m_formerWarnSink);
        dbg::setCrashSink(m_formerCrashSink);
    }
    ReportRecorder(const ReportRecorder&) = delete;

    std::vector<AString> warnings;
    std::vector<AString> files; // that the warnings named
    std::vector<std::string> crashes;

private:
    static inline ReportRecorder* s_current = nullptr;
    dbg::WarnSink m_formerWarnSink;
    dbg::CrashSink m_formerCrashSink;
};
