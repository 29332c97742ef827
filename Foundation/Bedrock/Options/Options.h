// The application's settings, kept in its ini file "Ostin.ini". A setting that the file does not name has its
// default.
#pragma once

#include "Bedrock/Core/Text/AString.h"

class Options {
public:
    static AString getProfileString(const TCHAR* section, const TCHAR* key, const TCHAR* defaultValue);
    static int getProfileInt(const TCHAR* section, const TCHAR* key, int defaultValue);
    static bool writeProfileString(const TCHAR* section, const TCHAR* key, const TCHAR* value);
    static bool writeProfileInt(const TCHAR* section, const TCHAR* key, int value);

    // How long journals are kept: days, and how many.
    static int getJournalShelfLife() { return getProfileInt(u"Backups", u"JournalShelfLife", 10); }
    static int getJournalShelfCapacity() { return getProfileInt(u"Backups", u"JournalShelfCapacity", 10); }

    // The debug modes of the last session whose report the user did not want to see again.
    static AString getLastModeList() { return getProfileString(u"System", u"LastModeList", u""); }
    static void setLastModeList(const AString& names) {
        writeProfileString(u"System", u"LastModeList", names);
    }
    static bool getSuppressModeReport() { return getProfileInt(u"System", u"SuppressModeReport", 0) != 0; }
    static void setSuppressModeReport(bool suppress) {
        writeProfileInt(u"System", u"SuppressModeReport", suppress);
    }

    // Whether a wrong checksum ends a load instead of only being reported.
    static bool deleteCorruptedOnOpen();
    static int getSSOServer() { return getProfileInt(u"Misc", u"SSOServer", 0); }
    static AString getUsernameAsAString() { return getProfileString(u"Partitions", u"Username", u""); }

    static bool getLogSystemInventory(); // also a debug mode may forbid it
};
