// Dump files of this process, beside the journal. A crash has one primary dump: the first that is taken, at
// the place where things went wrong; it is released when the crash turns out to be the end.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Core/Values/Err.h"
#include "Platform/Faults/DumpFile.h"

#include <atomic>

class ManageDumpFiles : public Published<ManageDumpFiles, Manage> {
public:
    const char* getManagerName() const override { return "ManageDumpFiles"; }
    static void establishPrecursors();

    // Remembers where dumps go at present, and keeps file descriptors for one. A crash may damage what tells
    // it.
    static void prepareForCrash();

    // Writes a new dump file and sets `path` to it. With the debug mode "MaxiDump" it holds the whole memory.
    static Err createMiniDump(AString& path, DWORD type, EXCEPTION_POINTERS* exception);

    static Err capturePrimaryMiniDumpUnlessExistsAlready(EXCEPTION_POINTERS* exception);
    // For a failure that somebody will catch: the first one gets a dump, which is not the primary one.
    void captureMiniDumpOfHandledFailure(EXCEPTION_POINTERS* exception);
    // Captures the primary dump if there is none yet, and sends it in an interactive run.
    static Err releasePrimaryMiniDump(EXCEPTION_POINTERS* exception);
    static Err cancelPrimaryMiniDump(); // deletes the file
    static Err createAndReleaseMiniDump(EXCEPTION_POINTERS* exception);

    // Whether a user can be asked.
    static bool isInteractive();

    // Passes a dump and the journal to the crash-report program.
    static Err sendMiniDump(const AString& path, bool wait);

private:
    std::atomic<bool> m_hasDumpedHandledFailure = false;
};

inline ManageDumpFiles& dumpFiles() { return ManageDumpFiles::singleton(); }

struct ExceptionInfo {
    DWORD code;
    const void* address;
    friend auto operator<=>(const ExceptionInfo&, const ExceptionInfo&) = default;
};
// Returns the faults that the crash protection has handled on the calling thread.
vmk::Set<ExceptionInfo>& exceptionRecords();
