// Paths, files and folders, and where the running process finds its own. Paths have the form C:\folder\file;
// '/' is read as a separator too.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Text/AString.h"
#include "Platform/Base/Types.h"

struct CFileStatus;

class FileUtil {
public:
    // The parts of a path. Numbered files are called name.0003.ext or name.0012.0003.ext.
    class Split {
    public:
        // `asFolder` takes the whole path as a folder. A number has `digits` digits, at least that many when
        // it is negative.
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
    // Whether the file name is the prefix, one or two numbers, and the extension, in any letter case.
    static bool splitNumberedFileName(const AString& fileName, const AString& prefix,
                                      const AString& extension, int* number, int* previousNumber);
    static AString unrelativizePath(const AString& path, const AString& base);
    static AString directoryFromFile(const AString& path); // ends in '\'

    // A folder is no file; `isFolder` tells that it is one.
    static bool fileExists(const AString& path, CFileStatus* status = nullptr, bool* isFolder = nullptr);
    static bool dirExists(const AString& path);

    // With its parents. Throws CFileException*.
    static void createDirectory(const AString& path);
    static bool createDirectoryIfPossible(const AString& path);

    // Append what matches, folders included. False only when the folder may not be listed.
    static bool listFileNames(const AString& folder, const AString& pattern, Arr<AString>& names);
    static bool listFiles(const AString& folder, const AString& pattern, Arr<AString>& paths);

    static AString currentDirectory();
    static void currentDirectory(const AString& folder);
    static void currentDirectoryFromFile(const AString& path);

    // The folder of a loaded module, or its whole path; the program's for null.
    static AString determineInstallationFolder(HMODULE module, bool wholePath);
    static HMODULE getBootstrapHandle(); // this library
    // Looks in the installation, the system's folders, the folder that was current at the first call, and
    // PATH.
    static bool findLibrary(const AString& name, AString& path);

    // What the command line asks for.
    static void evaluateCommandLineOptions(bool& hosted);
    static void evaluateCommandLinePaths(bool& hasLocalBasePath, bool& isProduct, AString& localBasePath);
    // The folder of a journal or a test configuration that is the first argument, or nothing.
    static AString getJournalFolderFromCommandLine();
    static AString getTestConfigFolderFromCommandLine();

    // The disk that holds an absolute path, -1 when it is on none.
    static int getDeviceNumber(const AString& path);
};
