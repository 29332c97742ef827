// Dump files of this process, beside the journal. A crash has one primary dump: the first that is taken, at
// the place where things went wrong; it is released when the crash turns out to be the end.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Core/Values/Err.h"
#include "Platform/Faults/DumpFile.h"

#include <mutex>

class ManageDumpFiles : public Published<ManageDumpFiles, Manage> {
public:
    const char* getManagerName() const override { return "ManageDumpFiles"; }
    static void establishPrecursors();

    // Writes a new file and tells its path. With the debug mode "MaxiDump" it holds the whole memory.
    static Err createMiniDump(AString& path, DWORD type, EXCEPTION_POINTERS* exception);

    Err capturePrimaryMiniDumpUnlessExistsAlready(EXCEPTION_POINTERS* exception);
    // Captures it when there is none, and in an interactive run sends it.
    Err releasePrimaryMiniDump(EXCEPTION_POINTERS* exception);
    Err cancelPrimaryMiniDump(); // deletes the file
    Err createAndReleaseMiniDump(EXCEPTION_POINTERS* exception);

    // Whether a user can be asked.
    static bool isInteractive();

    // Hands a dump and the journal to the program that reports crashes. Fails while there is none.
    using Sender = bool (*)(const AString& path, const AString& journal, bool wait);
    static Sender s_send;
    static Err sendMiniDump(const AString& path, bool wait);

private:
    std::recursive_mutex m_mutex; // one fault may hit several threads at once, and taking the dump may fail
    AString m_primaryPath;
};

inline ManageDumpFiles& dumpFiles() { return ManageDumpFiles::singleton(); }

struct ExceptionInfo {
    DWORD code;
    const void* address;
    friend auto operator<=>(const ExceptionInfo&, const ExceptionInfo&) = default;
};
// Those that the crash protection has handled on the calling thread.
vmk::Set<ExceptionInfo>& exceptionRecords();
