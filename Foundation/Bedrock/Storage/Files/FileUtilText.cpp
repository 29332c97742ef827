/*
 * Reads, writes and converts text files in two encodings: external is UTF-16 behind a byte order
 * mark, internal is UTF-8. Opening a file settles which of the two it has, and the caller passes
 * that answer on to the line functions, which do not look at the mark again. Whole files go
 * another way: their new content is built beside the old file and replaces it at the end, so a
 * failed write leaves the old content in place. Errors travel through errno or the last error,
 * which callers inspect right after the failing step.
 */
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Storage/Files/FileInMemory.h"
#include "Platform/Base/Utf8.h"
#include "Platform/Files/CFile.h"
#include "Platform/Files/FileReplacement.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/Paths.h"

#include <algorithm>
#include <cerrno>
#include <memory>
#include <unistd.h>

namespace {

constexpr TCHAR byteOrderMark = 0xFEFF;

using Stream = std::unique_ptr<FILE, int (*)(FILE*)>;

// A null result comes with errno set, which lets a caller tell a missing file from one that is
// refused.
Stream openStream(const AString& path, OpenMode access, OpenMode encoding) {
    // The C library would open a folder, and for the superuser a read-only file.
    const DWORD attributes = GetFileAttributesW(path);
    const DWORD refused =
        FILE_ATTRIBUTE_DIRECTORY | (access == OpenModeRead ? 0 : DWORD(FILE_ATTRIBUTE_READONLY));
    if (attributes != INVALID_FILE_ATTRIBUTES && (attributes & refused)) {
        errno = EACCES;
        return {nullptr, fclose};
    }
    if (access != OpenModeRead && platform::refusesAsTooLong(path)) {
        errno = ENAMETOOLONG;
        return {nullptr, fclose};
    }
    // The added e closes the descriptor when the process starts another program, which would
    // otherwise inherit it.
    return {_wfopen(path, FileUtil::openMode(access, encoding) + u"e"), fclose};
}

// Leaves the stream behind the mark, or at its start when there is none.
bool skipByteOrderMark(FILE* file) {
    // A file of fewer than two bytes fails this read and counts as unmarked; the seek also clears
    // the end-of-file state that the read has set.
    TCHAR first = 0;
    if (fread(&first, sizeof first, 1, file) == 1 && first == byteOrderMark) return true;
    fseeko(file, 0, SEEK_SET);
    return false;
}

// Spreadsheets put a mark in front of UTF-8, too.
void skipUtf8Mark(FILE* file) {
    // Reading by descriptor at offset 0 leaves the position and buffer of the stream alone, so a
    // file without the mark needs no seek back.
    char first[3];
    if (pread(fileno(file), first, sizeof first, 0) == sizeof first &&
        std::string_view(first, sizeof first) == "\xEF\xBB\xBF")
        fseeko(file, sizeof first, SEEK_SET);
}

// Warns but does not stop the caller. The default argument is evaluated where this is called, so
// the warning names the place in the public function.
void checkEncoding(OpenMode encoding, const char* function, SourcePlace place = SourcePlace::current()) {
    if (encoding == OpenModeExternal || encoding == OpenModeInternal) return;
    dbgWarn(AString().format(
                "FileUtil::%s(): externalOrInternal must be OpenModeExternal or OpenModeInternal", function),
            DbgWarnSeverity::Warn, place);
}

// Turns a\nb\n with four units into a\r\nb\r\n with six.
template <class Unit> std::basic_string<Unit> withCarriageReturns(std::basic_string_view<Unit> text) {
    std::basic_string<Unit> result;
    for (const Unit unit : text) {
        if (unit == '\n') result += Unit('\r');
        result += unit;
    }
    return result;
}

// Reads up to and including the next line feed.
template <class Unit> std::basic_string<Unit> readUnitsOfLine(FILE* file) {
    std::basic_string<Unit> line;
    // One lock for the whole line keeps it in one piece when threads share the stream, and spares
    // a lock for each unit.
    flockfile(file);
    // The end of the file also ends a line, so a last line without a line feed still arrives.
    // Nothing at all comes back only at the end or after an error.
    for (Unit unit = 0; unit != '\n' && fread_unlocked(&unit, sizeof unit, 1, file) == 1;) line += unit;
    funlockfile(file);
    return line;
}

// Internal text gets its carriage returns here, while external text is written unit by unit as it
// stands and must already contain them.
Err writeEncoded(FILE* file, OpenMode encoding, const AString& text) {
    const std::u16string_view units(text, std::size_t(text.getLength()));
    if (encoding == OpenModeInternal) {
        const std::string bytes = withCarriageReturns<char>(platform::utf8(units));
        fwrite(bytes.data(), 1, bytes.size(), file);
    } else {
        fwrite(units.data(), sizeof(TCHAR), units.size(), file);
    }
    // The error state of a stream persists, so this also reports a failure of an earlier write.
    return ferror(file) ? Err::Failure : Err::Success;
}

// Lets `write` fill a new file, which takes the place of the old one only when all of it is on disk. Returns
// an error code.
template <class Write> DWORD replaceContent(const AString& path, Write write) {
    if (platform::refusesAsTooLong(path)) return GetLastError();
    const bool exists = GetFileAttributesW(path) != INVALID_FILE_ATTRIBUTES;
    // The old file is never opened for writing, so its write protection has to be checked
    // explicitly.
    if (exists && !FileUtil::fileIsWritable(path)) return GetLastError();
    const std::string native = platform::toNative(path);
    platform::FileReplacement file(native);
    if (file.descriptor() >= 0 && write(file) && file.commit()) return ERROR_SUCCESS;
    const DWORD error = platform::errorOfPath(native);
    // The callback can fail without a system error, for example when the source is shorter than
    // expected. Success must not be returned then, since the new content was not put in place.
    return error == ERROR_SUCCESS ? DWORD(ERROR_INVALID_DATA) : error;
}

// Passes `count` bytes, or all for a negative count, to `write`, which returns how many it took.
template <class Write> Int64 pumpBytes(FILE* from, Int64 count, Write write) {
    char chunk[9992];
    Int64 total = 0;
    while (count < 0 || total < count) {
        // A count of 25000 is read as 9992, 9992 and 5016 bytes.
        const std::size_t wanted =
            count < 0 ? sizeof chunk : std::size_t(std::min<Int64>(sizeof chunk, count - total));
        const std::size_t read = fread(chunk, 1, wanted, from);
        const std::size_t written = write(std::string_view(chunk, read));
        total += Int64(written);
        // One test covers the end of the input and a failed write, since both leave fewer bytes
        // written than wanted.
        if (written < wanted) break;
    }
    return total;
}

} // namespace

Err FileUtil::memoryToFile(const AString& path, const void* data, int size) {
    if (size < 0) return Err::Failure;
    const std::string_view bytes(static_cast<const char*>(data), std::size_t(size));
    const DWORD error =
        replaceContent(path, [&](platform::FileReplacement& file) { return file.write(bytes); });
    if (error == ERROR_SUCCESS) return Err::Success;
    FYI::fyiComment(AString().format("FileException %08x %08x %s",
                                     CFileException::OsErrorToException(LONG(error)), error, path));
    return Err::Failure;
}

// Takes the bytes as UTF-16 without any conversion, so a byte order mark stays in the text as its
// first unit. The text is empty after a failure.
Err FileUtil::fileToString(const AString& path, AString& text) {
    // This many units are 2^31 bytes, so the unit count fits an int and the byte count fits a
    // DWORD.
    constexpr Int64 mostUnits = 1 << 30;
    CFile file;
    const bool isOpen = file.Open(path, CFile::modeRead | CFile::shareDenyWrite);
    text = AString();
    Int64 length = 0;
    if (!isOpen || !GetFileSizeEx(file.m_hFile, &length) || (length + 1) / 2 > mostUnits) return Err::Failure;
    if (length == 0) return Err::Success;
    // Rounds up: five bytes need three units, and the last of these gets only one byte from the
    // file.
    const int units = int((length + 1) / 2);
    AString content;
    TCHAR* const buffer = content.getBufferSetLength(units);
    buffer[units - 1] = 0; // an odd length fills only half of it
    DWORD read = 0;
    if (!ReadFile(file.m_hFile, buffer, DWORD(length), &read) || read != length) return Err::Failure;
    text = std::move(content);
    return Err::Success;
}

AString FileUtil::openMode(OpenMode access, OpenMode encoding) {
    AString mode;
    if (access == OpenModeRead) mode = u"r";
    if (access == OpenModeWrite) mode = u"w";
    if (access == OpenModeAppend) mode = u"a";
    return mode + (encoding == OpenModeInternal ? u"t" : u"b");
}

const TCHAR* FileUtil::lineEndChars(OpenMode encoding) {
    checkEncoding(encoding, "lineEndChars");
    // The internal form has no carriage return because writeEncoded adds it, so both encodings end
    // their lines with \r\n on disk.
    return encoding == OpenModeExternal ? u"\r\n" : u"\n";
}

// The encoding that was settled on goes to the last argument, which may be null. An invalid mode
// causes a warning, not an early return.
FILE* FileUtil::openTextFile(const AString& path, OpenMode access, OpenMode encoding, OpenMode* which) {
    if (access < OpenModeRead || access > OpenModeAppend)
        dbgWarn(
            "FileUtil::openTextFile(): readOrWrite must be OpenModeRead, OpenModeWrite, or OpenModeAppend");
    if (encoding < OpenModeExternal || encoding > OpenModeEither)
        dbgWarn("FileUtil::openTextFile(): externalOrInternal must be OpenModeExternal, OpenModeInternal, or "
                "OpenModeEither");
    OpenMode ignored;
    OpenMode& found = which ? *which : ignored;
    found = encoding == OpenModeInternal ? OpenModeInternal : OpenModeExternal;

    // An append stream cannot read, so the mark is looked up through a separate one. A missing
    // file will be created as external; an existing file without the mark, even an empty one, is
    // continued as internal.
    if (access == OpenModeAppend && encoding == OpenModeEither) {
        const Stream existing = openStream(path, OpenModeRead, OpenModeExternal);
        if (!existing && errno != ENOENT) return nullptr;
        if (existing && !skipByteOrderMark(existing.get())) found = OpenModeInternal;
    }
    Stream file = openStream(path, access, found);
    if (!file) return nullptr;
    if (access == OpenModeRead) {
        const bool isMarked = found == OpenModeExternal && skipByteOrderMark(file.get());
        if (!isMarked && encoding == OpenModeEither) found = OpenModeInternal;
        if (found == OpenModeInternal) skipUtf8Mark(file.get());
    } else if (found == OpenModeExternal &&
               (fseeko(file.get(), 0, SEEK_END) != 0 || ftello(file.get()) == 0)) {
        fwrite(&byteOrderMark, sizeof byteOrderMark, 1, file.get());
    }
    return file.release();
}

Err FileUtil::readTextLine(FILE* file, OpenMode encoding, AString* line, bool* gotLine) {
    checkEncoding(encoding, "readTextLine");
    if (!line || !gotLine) {
        dbgWarn("FileUtil::readTextLine(): Illegal null argument");
        return Err::Failure;
    }
    if (encoding == OpenModeInternal) {
        // The line feed is still included here, so a blank line counts as a line and only the end
        // of the file does not.
        std::string bytes = readUnitsOfLine<char>(file);
        *gotLine = !bytes.empty();
        if (bytes.ends_with('\n')) bytes.resize(bytes.size() - (bytes.ends_with("\r\n") ? 2 : 1));
        *line = CString(bytes.data(), int(bytes.size()));
    } else {
        // For a blank line the search finds nothing and returns the largest value, which wraps to
        // 0 when 1 is added.
        const std::u16string units = readUnitsOfLine<TCHAR>(file);
        *gotLine = !units.empty();
        *line = CString(units.data(), int(units.find_last_not_of(u"\r\n") + 1));
    }
    if (!ferror(file)) return Err::Success;
    *line = AString();
    *gotLine = false;
    return Err::Failure;
}

Err FileUtil::writeText(FILE* file, OpenMode encoding, const AString& text) {
    checkEncoding(encoding, "writeText");
    return writeEncoded(file, encoding, text);
}

Err FileUtil::writeTextLine(FILE* file, OpenMode encoding, const AString& text) {
    checkEncoding(encoding, "writeTextLine");
    return writeEncoded(file, encoding, text + lineEndChars(encoding));
}

int FileUtil::closeTextFile(FILE* file) { return file ? fclose(file) : EOF; }

// Copies from the current positions of both streams. A negative count copies up to the end.
Int64 FileUtil::copyFileData(FILE* from, FILE* to, Int64 count) {
    return pumpBytes(from, count,
                     [to](std::string_view bytes) { return fwrite(bytes.data(), 1, bytes.size(), to); });
}

// Keeps the given numbers of bytes from the start and the end and puts a remark between them. With
// 1000 narrow bytes, a head of 100 and a tail of 50, the result is 100 + 21 + 50 = 171 bytes.
// Returns 0 when the file is short enough already or something fails.
Int64 FileUtil::abbreviateTextFileIfNeeded(const AString& source, const AString& destination, Int64 head,
                                           Int64 tail) {
    constexpr std::u16string_view text = u"\n\nFile abbreviated.\n\n";
    std::string remark = platform::utf8(text);
    const Stream from = openStream(source, OpenModeRead, OpenModeInternal);
    if (!from || head < 0 || tail < 0) return 0;
    const bool isWide = skipByteOrderMark(from.get());
    if (fseeko(from.get(), 0, SEEK_END) != 0) return 0;
    Int64 size = ftello(from.get());
    if (isWide) {
        // The size is rounded too, so that the tail starts at a whole unit: 1001 bytes count as
        // 1000.
        for (Int64* const length : {&size, &head, &tail}) *length -= *length % 2; // no half characters
        remark.assign(reinterpret_cast<const char*>(text.data()), text.size() * sizeof(TCHAR));
    }
    // Subtracting avoids the overflow that the sum of a huge head and tail could cause.
    if (size - head <= tail) return 0;
    const DWORD error = replaceContent(destination, [&](platform::FileReplacement& to) {
        const auto copy = [&](Int64 start, Int64 count) {
            const auto write = [&](std::string_view bytes) { return to.write(bytes) ? bytes.size() : 0; };
            return fseeko(from.get(), start, SEEK_SET) == 0 && pumpBytes(from.get(), count, write) == count;
        };
        return copy(0, head) && to.write(remark) && copy(size - tail, tail);
    });
    return error == ERROR_SUCCESS ? head + Int64(remark.size()) + tail : 0;
}

// Copies when the source cannot be opened for reading. False means either that it could be opened
// or that the copy failed.
bool FileUtil::makeCopyOfTxtFileIfNeeded(const AString& source, const AString& destination) {
    if (openStream(source, OpenModeRead, OpenModeInternal)) return false;
    return CopyFileW(source, destination, /*failIfExists=*/false);
}

bool FileUtil::rewriteNarrowTextFileToWide(const AString& path) {
    OpenMode encoding;
    // The temporary stream closes the file at the end of this condition, before the file is read
    // again and replaced.
    if (!Stream(openTextFile(path, OpenModeRead, OpenModeEither, &encoding), fclose)) return false;
    if (encoding == OpenModeExternal) return true;
    CString text;
    try {
        const FileInMemory narrow(path);
        if (!narrow.contents()) return false;
        text = CString(narrow.contents(), int(narrow.size()));
    } catch (CFileException* failure) {
        const OwnedException owned(failure);
        return false;
    }
    std::u16string wide = withCarriageReturns<TCHAR>({text.GetString(), std::size_t(text.GetLength())});
    if (!wide.starts_with(byteOrderMark)) wide.insert(0, 1, byteOrderMark); // UTF-8 may have had one
    return !failed(memoryToFile(path, wide.data(), int(wide.size() * sizeof(TCHAR))));
}
