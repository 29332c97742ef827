// Writes one entry of the journal: its name, the values of what the user did, and the end of the line, which
// comes with the end of the object. What is written is also handed to usage data, when the application
// collects them.
//
//     JournalEntryWrapper entry(archive, InvolvementWaypoints::Command, /*spaceAfter=*/true, /*usage=*/true);
//     entry.addStringAttribute(InvolvementStringAttributes::Message, u"Save", /*quote=*/true, /*separator=*/true,
//                              /*respectMute=*/true, /*silent=*/false);
//     entry.addIntAttribute(InvolvementIntAttributes::Count, 2, /*width=*/0, /*separator=*/false,
//                           /*respectMute=*/true, /*silent=*/false);
//
// writes: Jrn.Command "Save" , 2
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Core/Values/CoreId.h"
#include "Bedrock/Journal/Usage/ZQHEntryWrapperInterface.h"
#include "Bedrock/Journal/Writing/JournalArchive.h"

#include <concepts>

enum class JournalCommentOutput : std::int32_t;

class JournalEntryWrapper {
public:
    // `spaceAfter` writes a blank after the name; `usage` reports the entry as usage data too.
    JournalEntryWrapper(JournalArchiveBase& archive, InvolvementWaypoints waypoint, const AString& name,
                        bool spaceAfter, bool usage);
    JournalEntryWrapper(JournalArchiveBase& archive, InvolvementWaypoints waypoint, CoreId id,
                        bool spaceAfter, bool usage);
    // Exactly a bool, else a text or a number would silently become one.
    template <std::same_as<bool> B>
    JournalEntryWrapper(JournalArchiveBase& archive, InvolvementWaypoints waypoint, B spaceAfter, bool usage)
        : JournalEntryWrapper(archive, waypoint, CoreId(), spaceAfter, usage) {}
    // The name is left out when the entry does not go to the journal; its values are written all the same.
    template <std::same_as<bool> B>
    JournalEntryWrapper(JournalArchiveBase& archive, InvolvementWaypoints waypoint, B spaceAfter,
                        bool toJournal, bool usage)
        : JournalEntryWrapper(archive, usage) {
        m_toJournal = toJournal;
        start(waypoint, CoreId(), spaceAfter);
    }
    // A comment.
    JournalEntryWrapper(JournalArchiveBase& archive, InvolvementWaypoints waypoint,
                        JournalCommentOutput output);
    // `initialize` opens the entry; without it nothing is written.
    JournalEntryWrapper(JournalArchiveBase& archive, bool usage);
    JournalEntryWrapper(const JournalEntryWrapper&) = delete;
    JournalEntryWrapper& operator=(const JournalEntryWrapper&) = delete;
    ~JournalEntryWrapper();

    void initialize(InvolvementWaypoints waypoint, const AString& name, bool spaceAfter, bool usage);
    void initialize(InvolvementWaypoints waypoint, CoreId id, bool spaceAfter, bool usage);

    // Values. With `respectMute` a muted archive gets none; usage data get every value that is not silent.
    // `addStringAttribute` writes the text as it stands: text from outside must go through
    // `JournalArchiveBase::enquote` first, or it becomes script.
    void addStringAttribute(InvolvementStringAttributes attribute, const AString& text, bool quote,
                            bool separator, bool respectMute, bool silent);
    void addIntAttribute(InvolvementIntAttributes attribute, int value, int width, bool separator,
                         bool respectMute, bool silent);
    void addDoubleAttribute(InvolvementDoubleAttributes attribute, double value, int precision,
                            bool separator, bool respectMute, bool silent);
    void addBoolAttribute(InvolvementBoolAttributes attribute, bool value, bool separator, bool respectMute,
                          bool silent);
    void addSilentStringAttribute(InvolvementStringAttributes attribute, const AString& text, bool silent);
    void addComment(InvolvementStringAttributes attribute, const AString& text, bool bare, bool silent);
    void addState(InvolvementStates state, bool silent);

    // Values of records, each framed by the archive as an argument. A text is enquoted here; as a comma list
    // it takes a line for each item.
    void addDefStringAttribute(InvolvementStringAttributes attribute, const AString& text, bool commaList,
                               bool respectMute, bool silent);
    void addDefIntAttribute(InvolvementIntAttributes attribute, int value, bool respectMute, bool silent);
    void addDefDoubleAttribute(InvolvementDoubleAttributes attribute, double value, bool respectMute,
                               bool silent);
    void addDefBoolAttribute(InvolvementBoolAttributes attribute, bool value, bool respectMute, bool silent);

    // A value of a record: written, or read when the entry is read.
    void transfer(InvolvementStringAttributes attribute, AString& value);
    void transfer(InvolvementIntAttributes attribute, int& value);
    void transfer(InvolvementDoubleAttributes attribute, double& value);
    void transfer(InvolvementBoolAttributes attribute, bool& value);

    // Pieces of text, written also while the archive is muted.
    void addComma(bool spaceBefore, bool spaceAfter);
    void addSpace() { write(u" "); }
    void addTab() { write(u"        "); }
    void addQuote() { write(u"\""); }
    void addEndLine() { write(u"\n"); }
    void addFormatting(const char* format); // "%%" is a percent sign, all else stands for itself
    void separator() { m_archive.separator(); }

    bool isStoring() const { return m_archive.isStoring(); }
    JournalArchiveBase& getJournalArchive() { return m_archive; }
    template <class T> JournalEntryWrapper& operator>>(T& value) {
        m_archive >> value;
        return *this;
    }

    // The text with a hash in the place of each path to a file or a backup folder, for usage data.
    static AString removePII(const AString& text);

private:
    JournalEntryWrapper(JournalArchiveBase& archive, Owner<ZQHEntryWrapperInterface> usage);

    void start(InvolvementWaypoints waypoint, const AString& name, bool spaceAfter);
    void start(InvolvementWaypoints waypoint, CoreId id, bool spaceAfter);
    void addString(InvolvementStringAttributes attribute, const AString& text, bool write, bool quote,
                   bool separator, bool bare, bool silent);
    void writeCommaList(const AString& text);
    void write(const AString& text) { m_archive.jdc().print(text); }
    bool takesValue(bool respectMute) const { return !respectMute || !m_archive.muted(); }

    JournalArchiveBase& m_archive;
    Owner<ZQHEntryWrapperInterface> m_usage;
    bool m_isStarted = false;
    bool m_isComment = false;
    bool m_toJournal = true;
};
