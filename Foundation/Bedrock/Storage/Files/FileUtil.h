// Paths, files and folders, and where the running process finds its own. Paths have the form C:\folder\file;
// '/' is read as a separator too. Functions that are said to throw throw CFileException*; the others report
// failure in their result. All are thread-safe, apart from what follows from the one current folder.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Core/Values/Err.h"
#include "Bedrock/Storage/Files/PathKind.h"

#include <cstdio>

struct CFileStatus;

// How a text file is accessed (the first three), and how it is encoded.
enum OpenMode : int {
    OpenModeRead = 0,
    OpenModeWrite = 1,    // creates or truncates
    OpenModeAppend = 2,   // creates a missing file
    OpenModeExternal = 3, // UTF-16LE behind a byte-order mark; lines end in CR LF, also in memory
    OpenModeInternal = 4, // 8-bit text; lines end in CR LF on disk and in LF in memory
    OpenModeEither = 5,   // whichever the file has; a new file is external
};

class FileUtil {
public:
    // Each of these has a header of its name.
    class AutoCleanTempFolder;
    class CurrentDirectoryScope;
    class FileExceptionScope;
    class FileFromResource;
    class FileInMemory;
    class GenerateNameForNewTempFile;

    // --- Paths, without a look at the disk

    // The parts of a path. Numbered files are called name.0003.ext or name.0012.0003.ext.
    class Split {
    public:
        // `asFolder` takes the whole path as a folder. A number has `digits` digits, at least that many when
        // it is negative, and fits an int.
        explicit Split(const AString& path, bool asFolder = false, bool parseNumbers = false,
                       int digits = -4);

        bool isRelative() const;
        bool isUNC() const;
        AString unsplit() const;

        AString drive;  // with its colon
        AString folder; // with its separators at both ends
        AString name;
        int number = -1;
        int previousNumber = -1; // the one in front of it
        AString extension;       // with its dot
        Arr<AString> folders;    // the parts of `folder`
    };

    static AString unsplit(const AString& folder, const AString& name, const AString& extension,
                           int number = -1, int previousNumber = -1);
    static void appendVersionNumber(CString* name, unsigned number); // ".0003"
    // Whether the file name is the prefix, one or two numbers, and the extension, in any letter case. The
    // extension is given without its dot.
    static bool splitNumberedFileName(const AString& fileName, const AString& prefix,
                                      const AString& extension, int* number, int* previousNumber);
    // Returns the path itself when it has no form relative to the folder `base`.
    static AString relativizePath(const AString& path, const AString& base);
    static AString unrelativizePath(const AString& path, const AString& base);
    static AString reinterpretRelativePath(const AString& path, const AString& oldBase,
                                           const AString& newBase);
    static bool isValidFileName(const AString& name);   // has none of \/:*?"<>|
    static bool isValidLTFileName(const AString& path); // its name ends in _LT

    // --- Files

    // A folder is no file; `isFolder` reports that it is one. Paths of 260 characters or more name nothing.
    static bool fileExists(const AString& path, CFileStatus* status = nullptr, bool* isFolder = nullptr);
    static bool fileIsMarkedReadOnly(const AString& path);
    static void markFileReadOnly(const AString& path, bool readOnly); // throws
    static bool fileIsWritable(const AString& path);                  // it exists and nobody holds it
    // In steps of 100 ns since 1601; each output may be null. Warns when it fails.
    static bool getUTCFileTime(const AString& path, Int64* created, Int64* accessed, Int64* written);
    // Neither replaces an existing target.
    static void rename(const AString& from, const AString& to); // throws
    static Err renameGentle(const AString& from, const AString& to);
    static AString formatSysError(DWORD error); // empty for a code without a text

    // --- Folders

    static bool dirExists(const AString& path);
    static bool dirIsEmpty(const AString& path); // also when it is missing or cannot be read
    static bool driveExists(const AString& path);
    static void createDirectory(const AString& path); // with its parents; throws
    static bool createDirectoryIfPossible(const AString& path);
    // Leaves sub-folders alone. Returns false when the folder is missing or a matching file remains.
    static bool dirDeleteFilesIn(const AString& folder, const TCHAR* pattern = nullptr);

    // Append what matches, including folders, "." and "..". False only when the folder may not be listed.
    static bool listFileNames(const AString& folder, const AString& pattern, Arr<AString>& names,
                              Arr<DWORD>* attributes = nullptr);
    static bool listFiles(const AString& folder, const AString& pattern, Arr<AString>& paths,
                          Arr<DWORD>* attributes = nullptr);
    // Depth first. Follows links, except those that lead back to a folder on the way down.
    static void listFilesRecursively(const AString& folder, const AString& pattern, Arr<AString>& paths);

    static AString currentDirectory();
    static void currentDirectory(const AString& folder); // a failure is ignored
    static void currentDirectoryFromFile(const AString& path);
    static bool isCurrentDirectoryScope();
    static AString directoryFromFile(const AString& path); // absolute; ends in '\'

    // --- Temporary names. Nothing is created: open a file with `CFile::modeNew`.

    static AString tempDirectory(); // ends in '\'
    static AString tempLongDirectory();
    static AString getGUIDString(); // new, with braces
    static AString tempFileName();  // that no file has, and that this process has not returned before
    static AString getUniqueTempFileName();
    static AString getUniqueTempFolderName();
    static AString getUniqueTempFolderLongName();

    // --- Whole files

    // After a failure the file is as it was.
    static Err memoryToFile(const AString& path, const void* data, int size);
    // Takes the bytes as UTF-16LE; a byte-order mark stays in the text.
    static Err fileToString(const AString& path, AString& text);

    // --- Text files. `encoding` is OpenModeExternal or OpenModeInternal, as `openTextFile` reported it.

    // Returns null on failure. `which`, which may be null, receives the file's encoding.
    static FILE* openTextFile(const AString& path, OpenMode access, OpenMode encoding, OpenMode* which);
    // The line comes without its end. At the end of the file it succeeds with `gotLine` false.
    static Err readTextLine(FILE* file, OpenMode encoding, AString* line, bool* gotLine);
    static Err writeText(FILE* file, OpenMode encoding, const AString& text);
    static Err writeTextLine(FILE* file, OpenMode encoding, const AString& text);
    // Returns 0 on success. Writing is buffered, so a full disk may show only here.
    static int closeTextFile(FILE* file);
    static AString openMode(OpenMode access, OpenMode encoding); // for fopen
    static const TCHAR* lineEndChars(OpenMode encoding);
    // Copies `count` bytes, or all for -1. Returns the number of bytes written.
    static Int64 copyFileData(FILE* from, FILE* to, Int64 count);
    // Writes the first `head` and the last `tail` bytes of a longer file, with a remark between them. Returns
    // the size of `destination`, or 0 when it was left alone.
    static Int64 abbreviateTextFileIfNeeded(const AString& source, const AString& destination, Int64 head,
                                            Int64 tail);
    // Copies a file that cannot be opened as a text file. Returns whether a copy was made.
    static bool makeCopyOfTxtFileIfNeeded(const AString& source, const AString& destination);
    // Makes an internal file external. Returns false, with the file as it was, when that fails.
    static bool rewriteNarrowTextFileToWide(const AString& path);

    // --- Drives, volumes and the network

    // Returns whether the path lies on a mapped network drive; if not, `universal` receives the path itself.
    static bool convertPathToUNC(const AString& path, AString* universal);
    static bool equivalentUNCPaths(const TCHAR* a, const TCHAR* b);
    static bool isAcrossNetwork(const AString& path);
    static bool getServerNameFromRemoteFilePath(const AString& path, AString* server);
    // `resolved`, which may be null, receives the real path without its extension.
    static bool isSubstDrive(const AString& path, AString* resolved);
    static int getDeviceNumber(const AString& path);       // the disk that holds an absolute path, or -1
    static DWORD getVolumeSectorSize(const AString& path); // of an absolute path; 512 when it is not known
    // Whether a GET of an http or https address succeeds. Blocks for up to 30 seconds; notes why it failed.
    static bool checkURLConnection(const AString& address, bool allowRedirect);

    // --- The running process; these work before any manager exists

    // The folder of a loaded module, or its whole path; the program's for null.
    static AString determineInstallationFolder(HMODULE module, bool wholePath);
    static HMODULE getBootstrapHandle();               // this library
    static AString getPathKindPathPure(PathKind kind); // only Temporary and Installation
    // Looks in the installation, the system's folders, the folder that was current at the first call, and
    // PATH.
    static bool findLibrary(const AString& name, AString& path);

    // What the command line asks for.
    static void evaluateCommandLineOptions(bool& hosted);
    static void evaluateCommandLinePaths(bool& hasLocalBasePath, bool& isProduct, AString& localBasePath);
    // The folder of a journal or a test configuration that is the first argument, or nothing.
    static AString getJournalFolderFromCommandLine();
    static AString getTestConfigFolderFromCommandLine();
    // When the argument names such a file, `folder`, of `size` characters, receives its folder with a '\'.
    static bool getFolderContainingJournalFileIfAnyW(const TCHAR* argument, TCHAR* folder, DWORD size);
    static bool getFolderContainingTestConfigFileIfAnyW(const TCHAR* argument, TCHAR* folder, DWORD size);
};
