// Ini files: sections of "name=value" lines. Names are case-insensitive, blanks around names and values are
// ignored, and ';' begins a comment line. Of two sections with one name the first counts.
#pragma once

#include "Platform/Base/Text.h"
#include "Platform/Files/Descriptor.h"
#include "Platform/Files/FileLock.h"

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

namespace platform::ini {
enum class Encoding;
}

class IniFile {
public:
    struct Entry {
        CString name, value;
        std::size_t line;
    };
    struct Section {
        CString name;
        std::size_t line; // its heading
        std::vector<Entry> entries;
    };

    // Reads UTF-16 and 8-bit text of any length, past places where it is damaged. False, with the last error
    // set, when the file cannot be read or is no text (ERROR_INVALID_DATA); the object is then empty.
    BOOL read(const TCHAR* path);

    // Returns the file as it is now, but parses it only if it has changed since the last call. Null where
    // `read` fails. Thread-safe.
    static std::shared_ptr<const IniFile> readCached(const TCHAR* path);

    // Lets `edit` change the file, and writes it once; a missing file is made. No other process writes
    // meanwhile. Returns false if `edit` does, or, with the last error set, if the file cannot be changed.
    static BOOL change(const TCHAR* path, const std::function<bool(IniFile&)>& edit);

    const std::vector<Section>& sections() const { return m_sections; } // in the order of the file
    const Section* findSection(const TCHAR* name) const;
    bool isWide() const;
    // Whether there were null characters or half a character: entries may be missing.
    bool isDamaged() const { return m_isDamaged; }

    // Finds the first value of the name, without enclosing quotes.
    BOOL find(const TCHAR* section, const TCHAR* name, CString& value) const;

    // A null value removes the name, a null name the section. Every other line stays as it is, to the byte.
    // False for a text of several lines, and for a name that could not be read back, such as "a]" or "a=b".
    BOOL set(const TCHAR* section, const TCHAR* name, const TCHAR* value);

    // The file as it is to be stored, in the encoding that was read.
    std::string content() const;

private:
    struct LessWithoutCase {
        bool operator()(const CString& a, const CString& b) const { return a.CompareNoCase(b) < 0; }
    };

    CString decoded(const std::string& line) const;
    std::string encoded(const CString& text) const;
    BOOL assign(std::string content);
    void parse();
    void put(const TCHAR* section, const CString& name, const TCHAR* value);
    void remove(const Section& section, const TCHAR* name);

    platform::ini::Encoding m_encoding{};
    bool m_isDamaged = false;
    std::string m_mark;               // the byte-order mark, where there is one
    std::vector<std::string> m_lines; // as stored, with their ends
    std::vector<Section> m_sections;
    std::map<CString, std::size_t, LessWithoutCase> m_places; // in m_sections
};

// Keeps every other thread and process from changing an ini file in the folder of `path`. The writing
// functions below take this lock themselves: do not call them while holding it.
class IniFileLock {
public:
    explicit IniFileLock(const TCHAR* path);
    explicit operator bool() const { return bool(m_lock); } // if false, errno is set

private:
    platform::Descriptor m_folder; // the file itself is another one after each change
    platform::FileLock m_lock;
};

// Returns `otherwise` (null counts as empty) if the file cannot be read or lacks the name.
CString GetPrivateProfileStringW(const TCHAR* section, const TCHAR* name, const TCHAR* otherwise,
                                 const TCHAR* path);

// Changes one value as IniFile::set does, in a file that other processes may change at the same time. When
// the disk is full, the old file stays whole. A file that is no text is set aside (see DamagedFile.h).
BOOL WritePrivateProfileStringW(const TCHAR* section, const TCHAR* name, const TCHAR* value,
                                const TCHAR* path);
// Replaces the entries of a section, in one such change.
BOOL WritePrivateProfileSectionW(const TCHAR* section, const std::vector<IniFile::Entry>& entries,
                                 const TCHAR* path);
