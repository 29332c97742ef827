/*
 * Builds messages from templates with numbered inserts and supplies the fixed texts for system
 * error codes. formatMessage lets expand walk the template; expand turns each insert into a small
 * printf format and passes it to vformat with the arguments from that number on.
 */
#include "Platform/Base/Format.h"

namespace {

bool expand(const TCHAR* format, FmtArgs args, CString& result) {
    while (const TCHAR unit = *format++) {
        if (unit != u'%') {
            result += unit;
            continue;
        }
        if (*format == u'0') break;
        // A "%" before any other unit stands for that unit, which also covers "%%". A lone "%" at
        // the end fails.
        if (!iswdigit(*format)) {
            if (*format == u'n')
                result += u"\r\n";
            else if (*format)
                result += *format;
            else
                return false;
            ++format;
            continue;
        }
        // At most two digits are read, so "%123" is insert 12 followed by "3". The number is at
        // least 1, because a leading 0 has ended the message above.
        int number = *format++ - u'0';
        if (iswdigit(*format)) number = number * 10 + (*format++ - u'0');
        CString field(u"%s");
        // A "!" right after the number opens a format and needs a closing one. "%1!5d!" yields
        // "%5d".
        if (*format == u'!') {
            const TCHAR* const end = wcschr(format + 1, u'!');
            if (!end) return false;
            field = u"%" + CString(format + 1, int(end - format - 1));
            format = end + 1;
        }
        if (number > args.count) return false;
        bool matches;
        // The arguments behind the insert are passed too, so a star can use them: "%1!*d!" takes
        // its width from argument 1 and its value from argument 2.
        result += vformat({field}, {args.items + number - 1, args.count - number + 1}, &matches);
        if (!matches) return false;
    }
    return true;
}

} // namespace

bool formatMessage(const TCHAR* format, FmtArgs args, CString& message) {
    CString result;
    // The text grows in a local string, so a failure halfway leaves no partial message, and an
    // argument may point into the old `message`.
    if (!expand(format, args, result)) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return false;
    }
    message = result;
    return true;
}

// Each code that errorFromErrno returns has a text here; a code added there needs one too.
CString systemMessage(DWORD error) {
    switch (error) {
    case ERROR_SUCCESS:
        return u"The operation completed.";
    case ERROR_FILE_NOT_FOUND:
        return u"There is no such file.";
    case ERROR_PATH_NOT_FOUND:
        return u"There is no such folder.";
    case ERROR_TOO_MANY_OPEN_FILES:
        return u"Too many files are open.";
    case ERROR_ACCESS_DENIED:
        return u"Access is denied.";
    case ERROR_INVALID_HANDLE:
        return u"The handle is not valid.";
    case ERROR_NOT_ENOUGH_MEMORY:
        return u"There is not enough memory.";
    case ERROR_NO_MORE_FILES:
        return u"There are no more files.";
    case ERROR_SHARING_VIOLATION:
        return u"The file is in use.";
    case ERROR_LOCK_VIOLATION:
        return u"A part of the file is locked.";
    case ERROR_HANDLE_EOF:
        return u"The file ends here.";
    case ERROR_HANDLE_DISK_FULL:
    case ERROR_DISK_FULL:
        return u"The disk is full.";
    case ERROR_FILE_EXISTS:
    case ERROR_ALREADY_EXISTS:
        return u"It exists already.";
    case ERROR_INVALID_PARAMETER:
        return u"An argument is not valid.";
    case ERROR_INSUFFICIENT_BUFFER:
        return u"The buffer is too small.";
    case ERROR_MOD_NOT_FOUND:
        return u"The specified module could not be found.";
    case ERROR_PROC_NOT_FOUND:
        return u"The library has no such function.";
    case ERROR_DIR_NOT_EMPTY:
        return u"The folder is not empty.";
    case ERROR_FILENAME_EXCED_RANGE:
        return u"The name is too long.";
    case ERROR_MORE_DATA:
        return u"There is more data.";
    case ERROR_NO_MORE_ITEMS:
        return u"There are no more items.";
    case ERROR_NO_UNICODE_TRANSLATION:
        return u"The text is not valid in its code page.";
    default:
        return {};
    }
}
