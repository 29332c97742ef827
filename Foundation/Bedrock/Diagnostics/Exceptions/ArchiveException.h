// Every failure of reading or writing an archive: an `Archive::Exception` with one of these causes, thrown by
// pointer. Its message for the user comes from the resources.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Platform/Base/Exceptions.h"
#include "Platform/Base/SourcePlace.h"

#include <atomic>

namespace Archive {

// Other causes, up to 128, are raised by the application.
enum Cause : int {
    SoftwareProblem = 101,
    OsFailure = 102,
    FutureFile = 103,
    BadHeader = 104,
    CorruptData = 105,
    InvalidDD = 106,
    BadReference = 107,
    LoadCancelled = 110,
    SaveCancelled = 112,
    BadClass = 118,
    BadLoadReference = 119,
    InconsistentByteCount = 120,
};

// Throws an Exception*, and notes in the journal where it was raised, with `detail` if that is not empty.
// `fileName` may be null. Causes that do not exist become SoftwareProblem.
[[noreturn]] void throwException(int cause, const AString& detail, const TCHAR* fileName,
                                 SourcePlace place = SourcePlace::current());
[[noreturn]] void throwException(int cause, int line, const char* sourceUnit, const AString& detail,
                                 const TCHAR* fileName);
// With the cause CorruptData, but the user is told that an add-in's schema is missing, and not of damage.
[[noreturn]] void throwMissingSchema(const AString& detail, const TCHAR* fileName,
                                     SourcePlace place = SourcePlace::current());
[[noreturn]] void raiseSoftwareProblemException(const TCHAR* fileName,
                                                SourcePlace place = SourcePlace::current());
[[noreturn]] void raiseCorruptDataException(const TCHAR* fileName,
                                            SourcePlace place = SourcePlace::current());
[[noreturn]] void raiseInvalidDDException(const TCHAR* fileName, SourcePlace place = SourcePlace::current());

class Exception final : public CArchiveException {
public:
    Exception(const Exception& other) : CArchiveException(other), m_isSchemaMissing(other.m_isSchemaMissing) {
        ++s_count;
    }
    ~Exception() override { --s_count; }
    static bool exists() { return s_count > 0; }

protected:
    CString message() const override;

private:
    friend void throwException(int, int, const char*, const AString&, const TCHAR*);
    friend void throwMissingSchema(const AString&, const TCHAR*, SourcePlace);
    explicit Exception(int cause = SoftwareProblem, const TCHAR* fileName = nullptr)
        : CArchiveException(cause, fileName) {
        ++s_count;
    }

    bool m_isSchemaMissing = false;
    static inline constinit std::atomic<int> s_count = 0;
};

} // namespace Archive
