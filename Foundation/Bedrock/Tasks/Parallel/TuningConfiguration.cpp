/*
 * Reads the "Tuning" section into one process-wide record, hands the heap limit to the allocator
 * and reports the values in the log summary. The apply and publish steps just read the record, so
 * loadFromIni has to run before them to have an effect.
 */
#include "Bedrock/Tasks/Parallel/TuningConfiguration.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Platform/Files/IniFile.h"

#include <iterator>

extern "C" int scalable_allocation_mode(int mode,
                                        std::intptr_t value); // its header takes a second to compile

namespace {

// Constant initialisation lets the record be filled before dynamic initialisers run, with none of
// them resetting it later.
constinit TuningConfiguration::Record g_record;

} // namespace

AString TuningConfiguration::getValueString(unsigned index, const TCHAR* const names[], int count) {
    if (count < 1) {
        dbgWarn("vector value strings must have non-zero size");
        return "<invalid>";
    }
    // The number is replaced along with the name: index 5 with two names prints as 0 and the first
    // name.
    if (index >= unsigned(count)) index = 0;
    return AString().format("%d (%s)", index, names[index]);
}

TuningConfiguration::Record& TuningConfiguration::instance() { return g_record; }

void TuningConfiguration::loadFromIni(const AString& path) {
    IniFile file;
    if (!file.read(path)) return;
    for (const IniFile::Section& section : file.sections()) {
        if (section.name.CompareNoCase(u"Tuning") != 0) continue;
        for (const IniFile::Entry& entry : section.entries) {
            const LONG value = wcstol(entry.value, nullptr, 10);
            // 0 selects Concurrent, 1 and 2 both select the serial mode, and other numbers leave
            // the record as it was.
            if (entry.name == u"ElemTable" && value >= 0 && value <= 2)
                g_record.elemTable =
                    value == 0 ? ElemTable::Concurrent : ElemTable::SerialExceptWhenMultithreaded;
            if (entry.name == u"SoftHeapLimit") g_record.softHeapLimit = value;
        }
        return; // of two sections of one name the first counts
    }
}

void TuningConfiguration::applySoftHeapLimit() {
    constexpr int setSoftHeapLimit = 1;
    const LONG limit = g_record.softHeapLimit;
    // A limit of 0 or less never reaches the allocator, whose return value 0 means success.
    const bool isAccepted = limit > 0 && scalable_allocation_mode(setSoftHeapLimit, limit) == 0;
    accessSoftHeapLimit().setCount(isAccepted ? limit : 0);
}

void TuningConfiguration::publishElemTable() {
    static constexpr const TCHAR* names[] = {u"Concurrent", u"Serial except when multithreaded"};
    accessElemTable().setString(getValueString(unsigned(g_record.elemTable), names, std::size(names)));
}
