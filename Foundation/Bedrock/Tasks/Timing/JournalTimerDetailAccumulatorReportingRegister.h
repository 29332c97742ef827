// The accumulated times that the journal reports together. A file that keeps one registers the function that
// reports and clears it:
//
//     const JournalTimerDetailAccumulatorReportingRegister g_register([](bool doReport) {
//         reportAccumulation(g_ticks, g_hits, "Opened views for %f seconds, %f each of %d times", doReport);
//     });
#pragma once

class JournalTimerDetailAccumulatorReportingRegister {
public:
    using ReportFunction = void (*)(bool doReport);

    explicit JournalTimerDetailAccumulatorReportingRegister(ReportFunction function);
    JournalTimerDetailAccumulatorReportingRegister(const JournalTimerDetailAccumulatorReportingRegister&) =
        delete;
    JournalTimerDetailAccumulatorReportingRegister&
    operator=(const JournalTimerDetailAccumulatorReportingRegister&) = delete;
    ~JournalTimerDetailAccumulatorReportingRegister(); // its library may be unloaded

    // Both on the main thread, and with the times of model input and output.
    static void report();
    static void clear();

    // Whether the application times its journal.
    static bool getJournalTimerStatus();
    static void setJournalTimerStatus(bool status);

private:
    static bool callAll(bool doReport);

    ReportFunction m_function;
};
