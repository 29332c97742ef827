/*
 * Writes the default templates and the default view discipline into a journal as hints, and puts
 * them into force again when the journal is played. The writers in Options build a record from the
 * current value and hand it to lookAhead. In playback the record is filled by serialize, and
 * executeDirective then passes its value to the playback setters of Options. Template paths are
 * turned into tokens on the way out and back into real paths on the way in, so a journal can be
 * played on another installation.
 */
#include "Bedrock/Options/Settings/OptionsJournalHints.h"

#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Journal/Records/JournalDataClass.h"
#include "Bedrock/Journal/Writing/JournalEntryWrapper.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Settings/OptionBroadcasts.h"
#include "Bedrock/Options/Settings/Options.h"

// Playback finds the record by this class name, so the name must stay the same for existing
// journals to be read.
JournalDataClass JournalDefaultTemplate::s_class(newJournalData<JournalDefaultTemplate>,
                                                 "JournalDefaultTemplate", "1.500",
                                                 /*isBlocking=*/true, /*isDirective=*/true,
                                                 /*thirdFlag=*/true);
JournalDataClass JournalDefaultViewDiscipline::s_class(newJournalData<JournalDefaultViewDiscipline>,
                                                       "JournalDefaultViewDiscipline", "0.0",
                                                       /*isBlocking=*/true,
                                                       /*isDirective=*/true, /*thirdFlag=*/true);

namespace {

constexpr unsigned asHint = 2; // for lookAhead

// Paths are made absolute before they are shortened to tokens. With the program in Program,
// "A=..\Data\a.ozt" is recorded as "A=$Data\a.ozt", while "b.ozt" beside the program stays
// "b.ozt".
AString journalized(const AString& text) {
    NamedPaths templates = parsePairList(text, PathForm::Absolute);
    for (auto& [name, path] : templates)
        path = AutoName::journalizePath(path, AutoName::installedDirectory());
    return joinPairList(templates, PathForm::Unchanged);
}

void noteMissing(const Arr<AString>& paths, const AString& text) {
    constexpr const TCHAR* rule = u"--------------------------------";
    FYI::fyiComment(rule);
    FYI::fyiComment(AString().format("Invalid path is included in: %s", text));
    for (const AString& path : paths) FYI::fyiComment(AString().format("   %s cannot be found", path));
    FYI::fyiComment(rule);
}

AString unjournalized(const AString& text) {
    NamedPaths found;
    Arr<AString> missing; // the last one first
    for (const auto& [name, recorded] : parsePairList(text, PathForm::Unchanged)) {
        const AString path = AutoName::unjournalizePath(recorded, AutoName::installedDirectory());
        // The expanded path is tested, but a failure is reported with the recorded one, so that
        // the comment shows what the journal holds.
        if (Options::validDefaultTemplate(path))
            found.appendOne({name, path});
        else
            missing.insertOne(0, recorded);
    }
    if (!missing.empty()) noteMissing(missing, text);
    return joinPairList(found, PathForm::Unchanged);
}

} // namespace

// One transfer serves both directions. When storing, only the local copy gets tokens and
// m_templates keeps its real paths; when reading, m_templates is replaced by the templates that
// were found.
void JournalDefaultTemplate::serialize(JournalEntryWrapper& entry) {
    AString recorded = entry.isStoring() ? journalized(m_templates) : AString();
    entry.transfer(InvolvementStringAttributes::StringValue3, recorded);
    if (!entry.isStoring()) m_templates = unjournalized(recorded);
}

void JournalDefaultTemplate::executeDirective() {
    // The list is also empty when no recorded template exists here; the user's own templates then
    // stay in force.
    if (!m_templates.isEmpty()) getOptionsForWrite()->setDefaultTemplateForPlayback(m_templates);
}

void JournalDefaultViewDiscipline::serialize(JournalEntryWrapper& entry) {
    entry.transfer(InvolvementStringAttributes::URL, m_name);
}

void JournalDefaultViewDiscipline::executeDirective() {
    getOptionsForWrite()->setDefaultViewDisciplineForPlayback(m_name);
}

void Options::writeDefaultTemplateJournalHint() const {
    JournalDefaultTemplate(getDefaultTemplatesString()).lookAhead(asHint);
}

void Options::writeDefaultViewDisciplineJournalHint() const {
    JournalDefaultViewDiscipline(getDefaultViewDiscipline()).lookAhead(asHint);
}

void Options::writeDefaultTemplateAndViewDisciplineJournalHint() const {
    writeDefaultTemplateJournalHint();
    writeDefaultViewDisciplineJournalHint();
}

void DumpDefaultTemplate::establishPrecursors() {
    BroadcastType::addReceiver<&DumpDefaultTemplate::processBroadcastDisciplineOptionChange>();
}

// The templates are read from the options at the time of the broadcast, as the notice itself is
// not used.
unsigned DumpDefaultTemplate::processBroadcastDisciplineOptionChange(BroadcastDisciplineOptionChange&) {
    getOptions()->writeDefaultTemplateJournalHint();
    return 1;
}
