// What takes the events of a journal, one operation for each kind that a statement may name. While a journal
// is played, its script calls a stream (JournalFilterStream.h), which brings each event to the main thread
// and calls the application's play filter there.
//
// Values go through the static functions on their way into a journal and out of it. While the regression test
// of cloud-based workflows runs, the GUIDs that are new in every run stand in the journal by the order in
// which they came: "|0|" is the first one registered, in the process that writes as well as in the one that
// plays.
#pragma once

#include "Bedrock/Core/Text/AString.h"

class _variant_t;
struct VARIANT;
template <class T> class Arr;

using JournalValues = Arr<_variant_t>;

class JournalFilter {
public:
    virtual ~JournalFilter() = default;

#define JOURNAL_EVENT(kind, parameters, arguments) virtual void kind parameters = 0;
#include "Bedrock/Journal/Playback/JournalEvents.def"

    static void registerNewGUIDForJournalSubstitution(const AString& guid);
    static AString& encodeGUIDs(AString& text);
    static AString& decodeGUIDs(AString& text);
    static CString& decodeGUIDs(CString& text);

    // Convert the arguments of a statement as the script passes them. They throw `COleException*` if the
    // value cannot be converted.
    static bool convert_variant_bool(const VARIANT& value);
    static double convert_variant_double(const VARIANT& value);
    static int convert_variant_integer(const VARIANT& value);
    static AString convert_variant_string(const VARIANT& value); // with its GUIDs decoded
};

// Registers the GUID and says so in the journal.
void registerNewGUIDForJournalSubstitution(const AString& guid);
