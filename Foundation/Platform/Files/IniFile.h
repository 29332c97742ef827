// Ini files: sections of "name=value" lines. Names are case-insensitive, blanks around names and values are
// ignored, and ';' begins a comment line. Of two sections with one name the first counts.
#pragma once

#include "Platform/Base/Text.h"

#include <map>
#include <string>
#include <vector>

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

    // Reads UTF-16 and 8-bit text of any length. False, with the last error set, when the file cannot be read
    // or is no text; the object is then empty.
    BOOL read(const TCHAR* path);

    const std::vector<Section>& sections() const { return m_sections; } // in the order of the file

    // Finds the first value of the name, without enclosing quotes.
    BOOL find(const TCHAR* section, const TCHAR* name, CString& value) const;

    // A null value removes the name, a null name the section. Every other line stays as it is, to the byte.
    // False for a text of several lines.
    BOOL set(const TCHAR* section, const TCHAR* name, const TCHAR* value);

    // The file as it is to be stored, in the encoding that was read.
    std::string content() const;

private:
    enum class Encoding { Bytes, Utf16, Utf16Swapped };
    static Encoding encodingOf(const std::string& content, std::string& mark);
    struct LessWithoutCase {
        bool operator()(const CString& a, const CString& b) const { return a.CompareNoCase(b) < 0; }
    };

    CString decoded(const std::string& line) const;
    std::string encoded(const CString& text) const;
    BOOL parse();
    void put(const TCHAR* section, const CString& name, const TCHAR* value);
    void remove(const Section& section, const TCHAR* name);

    Encoding m_encoding = Encoding::Bytes;
    std::string m_mark;               // the byte-order mark, where there is one
    std::vector<std::string> m_lines; // as stored, with their ends
    std::vector<Section> m_sections;
    std::map<CString, std::size_t, LessWithoutCase> m_places; // in m_sections
};

// Changes one value as IniFile::set does, in a file that other processes may change at the same time. When
// the disk is full, the old file stays whole.
BOOL WritePrivateProfileStringW(const TCHAR* section, const TCHAR* name, const TCHAR* value,
                                const TCHAR* path);
