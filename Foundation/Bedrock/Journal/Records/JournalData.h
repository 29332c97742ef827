// What a recorded action needs again when its journal is played: the answer to a message box, a path,
// numbers. While a journal is recorded, a record writes its values into the current entry; while it is
// played, the same values are read into the record of its class, and the current journal manager compares,
// reconciles or executes that one. The kinds of value are in JournalDataKinds.h; a concrete record derives
// from one of them and has a `JournalDataClass`.
#pragma once

#include "Bedrock/Core/Containers/Allor.h"
#include "Bedrock/Core/Text/AString.h"

enum class JournalErrorSeverity : std::int32_t;
class JournalDataClass;
class JournalEntryWrapper;
class JournalFile;

class JournalData {
public:
    BEDROCK_CLASS_ALLOCATION
    virtual ~JournalData() = default;

    // Returns whether the journal being played continues with this record. The application defines `flags`.
    virtual bool lookAhead(unsigned flags);
    virtual void serialize(JournalEntryWrapper&) {} // writes or reads, as the entry's archive says
    virtual bool matchFromFile() { return true; }
    virtual bool areVirtuallyEquivalent(JournalData&) { return false; }
    virtual void executeDirective() {}
    virtual void reconcileFromFile() {}
    virtual bool executeInBatch() { return false; }
    virtual JournalDataClass& getJournalDataClass() const = 0;
    virtual AString getPhaseOutVersion() { return {}; }

    const char* getExternalName() const;
    const char* getPhaseInVersion() const;
    JournalData* journalDataFromFile() const; // null when there is none
    bool isPhasedOut() { return !getPhaseOutVersion().isEmpty(); }
    bool peekAhead(bool flag) const;
    // Reports that the data from the file differ from this record.
    void matchFailure(const AString& text) const;
    void dropHint();
    void dropDirective();

    static AString getCurrentJournalVersion() { return u"2.164"; }
    static AString getCurrentProductVersion() { return u"2019.000"; }

    static JournalFile* filePlaying(); // null when there is none
    static JournalFile* fileRecording();
    static bool isInRegressionOrPlayback();
    static AString getCurrentlyPlayingFolder();
    static bool filePlayingIsOlderThan(const char* version);
    static bool peekAhead(const char* name, bool flag);
    static AString relativizePath(const AString& path); // as journals hold it
    static AString unrelativizePath(const AString& path);
    // Whether the user may be prompted. It is fatal if that is impossible while a harness runs the program.
    static bool allowInteraction();

    enum class APICommentType : std::int32_t { Error = 0, Success = 1, Information = 2 };
    static void fyiComment(const AString& text, bool timeStamped, bool bare);
    static void apiComment(APICommentType type, const AString& text, bool timeStamped, bool bare);
    static void reportError(const AString& text, JournalErrorSeverity severity);
    static void flushComments();

protected:
    JournalData() = default;
    JournalData(const JournalData&) = default;
    JournalData& operator=(const JournalData&) = default;
};
