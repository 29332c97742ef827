// What stands behind a HANDLE. Each kind of object (file, event, thread, registry key …) derives its record
// from this one, so that one call closes them all and a handle of the wrong kind is refused instead of
// misread.
#pragma once

#include "Platform/Base/Types.h"

struct HandleRecord {
    virtual ~HandleRecord() = default;
    // Ends the caller's use of the handle and frees the record, unless others still hold it. Returns an error
    // code.
    virtual DWORD close() {
        delete this;
        return ERROR_SUCCESS;
    }
};

BOOL CloseHandle(HANDLE handle);

namespace platform {

// The record of the kind asked for; null, with the last error set, when the handle is none or of another
// kind.
template <class Record> Record* recordOf(HANDLE handle) {
    HandleRecord* const any = handle == INVALID_HANDLE_VALUE ? nullptr : handle;
    if (Record* const record = dynamic_cast<Record*>(any)) return record;
    SetLastError(ERROR_INVALID_HANDLE);
    return nullptr;
}

} // namespace platform
