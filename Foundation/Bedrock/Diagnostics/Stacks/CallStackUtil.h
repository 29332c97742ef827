// Call stacks: captured cheaply, and turned into text or searched later on demand. While diagnostics are off
// (dbgAssent) captures are empty.
//
//     comment(CallStackUtil::getCallStackString(8));
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Text/AString.h"

class BroadcastCrashStatus;

// Return addresses by level. Level 0 is the function that captured them.
struct CallStackInfo {
    static constexpr int MaxLevels = 63;
    UInt64 addresses[MaxLevels] = {};
    int count = 0;

    friend bool operator<(const CallStackInfo& a, const CallStackInfo& b); // fewer levels first
};

class CallStackOptions {
public:
    enum class Format { XML = 0, Bracketed = 1, FindInFiles = 2 };

    explicit CallStackOptions(int numLevels = -1) : m_numLevels(numLevels) {} // 0 or less: all of them

    CallStackOptions& setFormat(Format format) {
        m_format = format;
        return *this;
    }
    CallStackOptions& setMultiLine(bool multiLine) {
        m_isMultiLine = multiLine;
        return *this;
    }
    CallStackOptions& setNumLevels(int numLevels) {
        m_numLevels = numLevels;
        return *this;
    }
    CallStackOptions& setTopLevel(int topLevel) {
        m_topLevel = topLevel;
        return *this;
    }
    CallStackOptions& setForWDM() { return setFormat(Format::FindInFiles).setMultiLine(false); }

    Format format() const { return m_format; }
    bool isXML() const { return m_format == Format::XML; }
    bool isFindInFiles() const { return m_format == Format::FindInFiles; }
    bool isMultiLine() const { return m_isMultiLine; }
    int numLevels() const { return m_numLevels; }
    int topLevel() const { return m_topLevel; }

private:
    Format m_format = Format::Bracketed;
    bool m_isMultiLine = true;
    int m_numLevels;
    int m_topLevel = 1;
};

struct StackRecord {
    AString functionName;
    AString fileName; // the full path
    int lineNumber = 0;
    AString moduleName;

    AString toString(const CallStackOptions& options) const;
};

class CallStackUtil {
public:
    // Captures `numLevels` levels, or all if that is below 1 or above the maximum. With `keep` the capture is
    // written to the journal if the program crashes.
    static Owner<CallStackInfo> snapCallStack(bool keep, int numLevels);

    static AString getCallStackString(const CallStackInfo& info, const CallStackOptions& options);
    // Of the calling thread, from this function itself on.
    static AString getCallStackString(const CallStackOptions& options);
    static AString getCallStackString(int numLevels);

    static Owner<StackRecord> getStackRecordByLevel(const CallStackInfo& info, int level);

    // The first function with a known source that called the named one; null when there is none. Without
    // `exactMatch` a part of the name is enough.
    static Owner<StackRecord> getCallerOf(const CallStackInfo& info, const TCHAR* name, bool exactMatch,
                                          int* level = nullptr);
    static AString getCallerOf(const TCHAR* name, bool exactMatch);

    static void dumpToJournal();

    // Writes one capture in every form, once, for a developer who switched the debug mode "CallStackUtilTest"
    // on.
    static void test();
};

class RuntimeFailureCallStackAnalyzer {
public:
    // The innermost function of the product that does not itself report errors, with its names in lower case.
    static Owner<StackRecord> getSuspiciousStackRecord(const CallStackInfo& info);
};

class ReceiverForCallStackUtil : public Published<ReceiverForCallStackUtil, Manage> {
public:
    const char* getManagerName() const override { return "ReceiverForCallStackUtil"; }
    static void establishPrecursors();
    unsigned processBroadcastCrashStatus(BroadcastCrashStatus& broadcast);
};
