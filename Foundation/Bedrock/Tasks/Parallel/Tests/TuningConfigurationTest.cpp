/*
 * Checks how tuning values are read from an ini file, limited and named. Each read writes a new
 * file and loads it into the one shared record, from which the applied limit is then taken.
 */
#include "Bedrock/Tasks/Parallel/TuningConfiguration.h"

#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

namespace {

using enum TuningConfiguration::ElemTable;

TEST(Tuning, IsReadFromItsSection) {
    const AString path = inTestFolder(u"debug.ini");
    TuningConfiguration::Record& record = TuningConfiguration::instance();
    const auto read = [&](const char* settings) {
        // Resets the shared record, so that a key which is not found shows the default and not the
        // value of the read before.
        record = {};
        writeContent(path, std::string("[Other]\nElemTable=0\n[tuning]\n") + settings);
        TuningConfiguration::loadFromIni(path);
        return record.elemTable;
    };
    EXPECT_EQ(read("ElemTable=0\n"), Concurrent);
    EXPECT_EQ(read("ElemTable=2\n"), SerialExceptWhenMultithreaded);
    // Of two equal keys the first one counts.
    EXPECT_EQ(read("ElemTable=0\nElemTable=3\n"), Concurrent);
    EXPECT_EQ(read("elemtable=0\n"), SerialExceptWhenMultithreaded) << "names are told apart by case";

    read("SoftHeapLimit=3000000000\n");
    // 3000000000 does not fit a signed 32-bit number and is cut to the largest one, 2147483647,
    // instead of turning negative.
    EXPECT_EQ(record.softHeapLimit, 0x7FFFFFFF);
    TuningConfiguration::applySoftHeapLimit();
    EXPECT_EQ(accessSoftHeapLimit().getCount(), 0x7FFFFFFF);
    read("SoftHeapLimit=-1\n");
    TuningConfiguration::applySoftHeapLimit();
    EXPECT_EQ(accessSoftHeapLimit().getCount(), 0);
}

TEST(Tuning, NamesItsValues) {
    ReportRecorder reports;
    const TCHAR* const names[] = {u"Off", u"On"};
    EXPECT_EQ(TuningConfiguration::getValueString(1, names, 2), u"1 (On)");
    // An index beyond the names falls back to the first name, which needs at least one to exist.
    EXPECT_EQ(TuningConfiguration::getValueString(5, names, 2), u"0 (Off)");
    EXPECT_EQ(TuningConfiguration::getValueString(0, names, 0), u"<invalid>");
    EXPECT_EQ(reports.warnings.size(), 1u);
}

} // namespace
