// While it lives, the library believes that a journal is being played.
#pragma once

#include "Bedrock/Journal/Writing/JournalMgr.h"

#include <cstring>

class PlayingJournal : public JournalMgrBase {
public:
    PlayingJournal() {
        filePlaying(reinterpret_cast<JournalFile*>(this));
    } // the library never looks at the file

    AString getCurrentlyPlayingFolder() override { return u"C:\\archive"; }
    bool filePlayingIsOlderThan(const char* other) override { return std::strcmp(version, other) < 0; }

    const char* version = "2.164";
};
