/*
 * Raises archive failures and words them for the user. The raising functions all end in the
 * throwException that takes a line and a source unit, so the range check and the journal note
 * happen in one place before the pointer is thrown. A missing schema travels as an ordinary
 * CorruptData exception whose flag is set on the way out. Later message() looks at that flag first
 * and at the cause second, and fills the file name into the resource texts.
 */
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"

#include "Bedrock/Core/Values/ResourceId.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Platform/Base/Utf8.h"

namespace {

// In the words of the application; some take two.
struct Message {
    int cause;
    AConstResourceId first;
    // Keeps its default when one text is enough; message() appends it only if its id is above
    // zero.
    AConstResourceId second = {};
};

// The first row must stay first, since messageOf() falls back on it.
constexpr Message messages[] = {
    {101, {u"IDS_ARCH_SW_PROBLEM", 11063}}, // also for causes without a message of their own
    {102, {u"IDS_ARCH_OS_FAILURE", 11064}},
    {103, {u"IDS_ARCH_FUTURE_FILE", 11065}},
    {104, {u"IDS_ARCH_BAD_HEADER", 11066}},
    {105, {u"IDS_ARCH_BAD_DATA", 11067}},
    {106, {u"IDS_ARCH_BAD_DD", 11068}},
    {107, {u"IDS_ARCH_BAD_REFERENCE", 11069}},
    {108, {u"IDS_ARCH_WRONG_UNIT_SYSTEM", 249}, {u"IDS_ARCH_WRONG_UNIT_SYSTEM_2", 1960}},
    {109, {u"IDS_DELAYED_PROPAGATION_FAILED_BOX", 39028}},
    {110, {u"IDS_LOAD_CANCELLED", 39295}},
    {111, {u"IDS_NO_VIEWS_TO_OPEN", 40013}},
    {112, {u"IDS_SAVE_CANCELLED", 39370}},
    {115, {u"IDS_NO_BACKUP_CREATED_LOCAL_LOCAL", 40224}},
    {116,
     {u"IDS_NO_BACKUP_CREATED_CENTRAL_CENTRAL", 40225},
     {u"IDS_NO_BACKUP_CREATED_CENTRAL_CENTRAL2", 40230}},
    {117, {u"IDS_NO_BACKUP_CREATED_LOCAL_CENTRAL", 40226}, {u"IDS_NO_BACKUP_CREATED_LOCAL_CENTRAL2", 40231}},
    {118, {u"IDS_ARCH_BAD_CLASS", 11077}},
    {119, {u"IDS_ARCH_BAD_LOAD_REFERENCE", 40457}},
    {120, {u"IDS_ARCH_BAD_DATA", 11067}},
    {121, {u"IDS_VQM_PROJECT_OPENED_IN_OSTIN_WARNING", 46037}},
    {123, {u"IDS_OBSOLETE_OZQ_FILE", 49630}},
    {124, {u"IDS_FILE_FROM_OTHER_DEVBRANCH", 49629}},
    {126, {u"IDS_LOAD_TOOMANYMISSINGELEMENTS", 54155}},
    {127, {u"IDS_NO_SEEK_INDICES", 57330}},
    {128, {u"IDS_FABRICATION_MODEL_SAVE_FAIL", 13336}},
};

// The application's own numbers end below this one.
constexpr Message missingSchema = {105, {u"IDS_ARCH_MISSING_SCHEMA", 65001}};

const Message& messageOf(int cause) {
    for (const Message& message : messages)
        if (message.cause == cause) return message;
    // Reached for 113, 114, 122 and 125, which throwException lets through although they have no
    // row: 113 gets the text of 101.
    return messages[0];
}

} // namespace

namespace Archive {

CString Exception::message() const {
    AString fileName(m_strFileName);
    // A missing name is replaced by a resource text, so that the placeholder in the message is
    // still filled.
    if (fileName.isEmpty()) fileName.loadString(ResourceId(u"AFX_IDS_UNNAMED_FILE", 61446));
    // The flag decides before the cause, which is 105 for a missing schema too and would find the
    // text for bad data.
    const Message& message = m_isSchemaMissing ? missingSchema : messageOf(m_cause);
    AString text = AString().formatRes(message.first, fileName);
    // Nothing is put between the two texts, so any space between them must be part of the
    // resources.
    if (message.second.id > 0) text += AString().formatRes(message.second, fileName);
    // A sentence may begin with the words for an unnamed file.
    if (m_strFileName.IsEmpty() && text.find(fileName) == 0)
        text = AString(text.left(1)).toUpper() + text.mid(1);
    return text.astr();
}

void throwException(int cause, int line, const char* sourceUnit, const AString& detail,
                    const TCHAR* fileName) {
    // 100 and 129 become 101. This comes before the note and the throw, so both carry the
    // corrected cause.
    if (cause < 101 || cause > 128) cause = SoftwareProblem;
    FYI::fyiWithThread(AString().format("An ArchiveException %d is raised at line %d of %s%s", cause, line,
                                        sourceUnit, detail.isEmpty() ? detail : u": " + detail));
    // The exception lives on the heap and the catcher has to delete it; until then
    // Archive::Exception::exists() stays true.
    throw new Exception(cause, fileName);
}

void throwException(int cause, const AString& detail, const TCHAR* fileName, SourcePlace place) {
    // The temporary UTF-8 text lives until the call is left, which is long enough because its
    // pointer is used only for the journal note.
    throwException(cause, place.line, platform::utf8(place.unit().GetString()).c_str(), detail, fileName);
}

void throwMissingSchema(const AString& detail, const TCHAR* fileName, SourcePlace place) {
    // The constructor takes no flag, so the exception is raised as usual, caught here and marked.
    try {
        throwException(CorruptData, detail, fileName, place);
    } catch (Exception* exception) {
        exception->m_isSchemaMissing = true;
        // Rethrows the same pointer; the object is not copied, and its cause stays CorruptData for
        // whoever checks it.
        throw;
    }
}

void raiseSoftwareProblemException(const TCHAR* fileName, SourcePlace place) {
    // The place is handed on explicitly. Left out, the default argument would be evaluated here,
    // and the journal would name this function instead of its caller.
    throwException(SoftwareProblem, {}, fileName, place);
}
void raiseCorruptDataException(const TCHAR* fileName, SourcePlace place) {
    throwException(CorruptData, {}, fileName, place);
}
void raiseInvalidDDException(const TCHAR* fileName, SourcePlace place) {
    throwException(InvalidDD, {}, fileName, place);
}

} // namespace Archive
