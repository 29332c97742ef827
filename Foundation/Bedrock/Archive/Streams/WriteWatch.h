// Keeps a stream from being finished after some of its bytes were lost: a trailer or a checksum behind a hole
// would make a damaged file look complete.
#pragma once

#include "Bedrock/Archive/Streams/StreamFailure.h"
#include "Platform/Base/IgnoreFailure.h"
#include "Platform/Files/CFile.h"

#include <exception>

class WriteWatch {
public:
    // Runs an operation that writes to `stream`. If it throws, every later one is refused with a
    // CFileException*.
    template <class Operation> void write(const CFile& stream, Operation operation) {
        refuseIfFailed(stream);
        m_hasFailed = true;
        operation();
        m_hasFailed = false;
    }

    // Runs the operation that finishes `stream`. If that throws, or a write has failed, the stream is aborted
    // and the failure is thrown.
    template <class Operation, class Abort> void close(const CFile& stream, Operation finish, Abort abort) {
        try {
            write(stream, finish);
        } catch (...) {
            ignoreFailure(abort);
            throw;
        }
    }

    // For destructors: closes the stream, or aborts it after a failed write and while an exception unwinds.
    void end(CFile& stream, const char* streamClass) const {
        const bool isSound = !m_hasFailed && std::uncaught_exceptions() <= m_exceptionsAtStart;
        if (isSound && StreamFailure::closeInDestructor(streamClass, [&] { stream.Close(); })) return;
        ignoreFailure([&] { stream.Abort(); });
    }

    void refuseIfFailed(const CFile& stream) const {
        if (m_hasFailed) AfxThrowFileException(CFileException::genericException, -1, stream.GetFilePath());
    }

private:
    bool m_hasFailed = false;
    int m_exceptionsAtStart = std::uncaught_exceptions();
};
