/*
 * Closes a handle of any kind through its record's virtual close(), whose error code becomes the
 * last error.
 */
#include "Platform/Threads/Handles.h"

BOOL CloseHandle(HANDLE handle) {
    HandleRecord* const record = platform::recordOf<HandleRecord>(handle);
    if (!record) return false;
    const DWORD error = record->close();
    if (error != ERROR_SUCCESS) SetLastError(error);
    return error == ERROR_SUCCESS;
}
