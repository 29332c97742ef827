/*
 * Keeps the last error code of each thread, translates errno values into such codes, and scales
 * integers with rounding.
 */
#include "Platform/Base/Types.h"

#include <cerrno>
#include <cstdlib>
#include <limits>

namespace {
constinit thread_local DWORD t_lastError = ERROR_SUCCESS;
}

DWORD GetLastError() { return t_lastError; }
void SetLastError(DWORD error) { t_lastError = error; }

// Several errno values share one code, so the translation cannot be reversed. A value without a
// case becomes ERROR_INVALID_PARAMETER.
DWORD platform::errorFromErrno(int error) {
    switch (error) {
    case 0:
        return ERROR_SUCCESS;
    case ENOENT:
        return ERROR_FILE_NOT_FOUND;
    case ENOTDIR:
        return ERROR_PATH_NOT_FOUND;
    case EMFILE:
    case ENFILE:
        return ERROR_TOO_MANY_OPEN_FILES;
    case EACCES:
    case EPERM:
    case EISDIR:
    case EROFS:
        return ERROR_ACCESS_DENIED;
    case EBADF:
        return ERROR_INVALID_HANDLE;
    case ENOMEM:
        return ERROR_NOT_ENOUGH_MEMORY;
    case EAGAIN:
    case EBUSY:
    case ETXTBSY:
        return ERROR_SHARING_VIOLATION;
    case EEXIST:
        return ERROR_ALREADY_EXISTS;
    case ENOTEMPTY:
        return ERROR_DIR_NOT_EMPTY;
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
        return ERROR_DISK_FULL;
    case ENAMETOOLONG:
        return ERROR_FILENAME_EXCED_RANGE;
    default:
        return ERROR_INVALID_PARAMETER;
    }
}

int MulDiv(int value, int numerator, int denominator) {
    if (denominator == 0) return -1;
    // 64 bits hold the product of any two ints plus the half.
    const Int64 product = Int64(value) * numerator;
    const Int64 half = std::abs(Int64(denominator)) / 2;
    // Adding half the denominator away from zero rounds ties outward: 5 * 1 / 2 gives 6 / 2 = 3,
    // and -5 gives -3.
    const Int64 quotient = (product < 0 ? product - half : product + half) / denominator;
    const bool fits =
        quotient >= std::numeric_limits<int>::min() && quotient <= std::numeric_limits<int>::max();
    // -1 can also be a true quotient, so it does not prove a failure.
    return fits ? int(quotient) : -1;
}
