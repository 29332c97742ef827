// The application's settings, kept in its ini file "Ostin.ini". A setting that the file does not name has its
// default.
#pragma once

#include "Bedrock/Core/AString.h"

class Options {
public:
    static AString getProfileString(const TCHAR* section, const TCHAR* key, const TCHAR* defaultValue);
    static int getProfileInt(const TCHAR* section, const TCHAR* key, int defaultValue);

    // How long journals are kept: days, and how many.
    static int getJournalShelfLife() { return getProfileInt(u"Backups", u"JournalShelfLife", 10); }
    static int getJournalShelfCapacity() { return getProfileInt(u"Backups", u"JournalShelfCapacity", 10); }
    static bool getLogSystemInventory() { return getProfileInt(u"System", u"LogInventory", 1) != 0; }
};
