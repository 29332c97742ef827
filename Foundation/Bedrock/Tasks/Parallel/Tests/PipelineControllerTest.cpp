/*
 * Runs small pipelines of three stages to check order, concurrency, failures and the choice of
 * filter modes. Controller::run feeds pointers to numbers through a stage that the test supplies
 * and collects what comes out, so a test sees order and losses in the returned vector. The
 * Pipeline fixture opens the thread pool first, because a monitor keeps the first answer it gives
 * on whether it may work in parallel. The later tests ask controllers and monitors directly,
 * without running a pipeline.
 */
#include "Bedrock/Tasks/Parallel/ExpansionController.h"

#include "Bedrock/Archive/Graph/AArchive.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"
#include "Platform/Files/CMemFile.h"
#include "Testing/PrintText.h"
#include "Testing/PrivateSettings.h"

#include <gmock/gmock.h>

#include <numeric>
#include <sys/resource.h>
#include <unistd.h>

namespace {

using enum PipelineFilterMode;

class Controller final : public PipelineController {
public:
    using PipelineController::PipelineController;
    using PipelineController::propagateExceptions;

    // Sends the numbers from 1 to `count` through the stage, and returns them as they come out.
    std::vector<int> run(int count, PipelineFilterMode mode, const std::function<void(int&)>& stage) {
        // The items in flight are pointers into numbers, so it gets its full size here and must
        // not grow while the pipeline runs.
        std::vector<int> numbers(count), results;
        std::iota(numbers.begin(), numbers.end(), 1);
        auto next = numbers.begin();
        CostAccumulator& cost = costAccumulator<"fTest">();
        PipelineSpec spec(*this);
        // The first stage ends the pipeline by returning null. It and the last stage are serial,
        // so next and results need no lock even when the middle stage is parallel.
        spec.stagespecs() = {
            {SerialInOrder, cost, [&](void*) -> void* { return next == numbers.end() ? nullptr : &*next++; }},
            {mode, cost,
             [&](void* item) {
                 stage(*static_cast<int*>(item));
                 return item;
             }},
            {SerialInOrder, cost, [&](void* item) {
                 results.push_back(*static_cast<int*>(item));
                 return item;
             }}};
        runPipelineFromSpec(spec);
        return results;
    }
};

struct Pipeline : testing::Test {
    // The member monitor is already made when this body runs. That is early enough, as it looks
    // for the scheduler when first asked and not when made.
    Pipeline() { ManageThreadPool::singleton().onApplicationOpen(); }
    ThreadMonitor monitor{u"Test"};
};

TEST(PipelineController, WorksThoughTheSystemGivesNoThreads) {
    // Runs in the child process of EXPECT_EXIT, since the lowered limit and the changed user would
    // otherwise stay in force for the tests after it. The result travels in the exit code.
    const auto run = [] {
        constexpr rlimit one = {1, 1};
        setrlimit(RLIMIT_NPROC, &one);
        if (getuid() == 0 && setuid(65534) != 0) _exit(1); // for root there is no limit
        ManageThreadPool::singleton().onApplicationOpen();
        ThreadMonitor monitor(u"Test");
        _exit(Controller(monitor).run(1000, Parallel, [](int&) {}).size() == 1000 ? 0 : 1);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

TEST_F(Pipeline, KeepsTheOrderThoughItemsAreWorkedOnAtOnce) {
    std::vector<int> squares(1000);
    for (int i = 0; i < 1000; ++i) squares[i] = (i + 1) * (i + 1);
    EXPECT_EQ(Controller(monitor).run(1000, Parallel, [](int& number) { number *= number; }), squares);
    // The counter goes up once for a whole run, not once for each of the 1000 items.
    EXPECT_EQ(_countParallel().getCount(), 1);
    EXPECT_EQ(_countSerial().getCount(), 0);
}

TEST_F(Pipeline, TakesOneItemAtATimeWhenNoStageIsParallel) {
    const ThreadMonitor serial(u"Serial");
    std::atomic<int> atOnce = 0;
    // ControllerOrdering becomes SerialInOrder here, which leaves no parallel stage, so the run is
    // counted as serial.
    Controller(monitor).run(100, ControllerOrdering, [&](int&) {
        EXPECT_EQ(++atOnce, 1);
        --atOnce;
    });
    EXPECT_EQ(_countSerial().getCount(), 1);
    EXPECT_EQ(Controller(monitor).run(0, Parallel, [](int&) {}), std::vector<int>());
}

TEST_F(Pipeline, WithAnArchiveStopsAtAFailureAndRecordsIt) {
    CMemFile file;
    file.SetFilePath(u"model.dat");
    MyArchive stream(&file, MyArchive::load);
    AArchive archive(nullptr, &stream, nullptr);
    Controller controller(monitor, &archive);
    // Items 1 to 9 come out and 10 throws. Had the pipeline gone on, 20, 30 and so on would have
    // thrown too and the count of exceptions would be above 1.
    const std::vector<int> results = controller.run(100, SerialInOrder, [](int& number) {
        if (number % 10 == 0) throw new CFileException(CFileException::diskFull);
    });
    EXPECT_EQ(results.size(), 9u);
    EXPECT_EQ(controller.numFatalExceptions(), 1);
    try {
        controller.propagateExceptions();
        ADD_FAILURE();
    } catch (CException* exception) {
        // The exception is thrown as a pointer, so whoever catches it has to release it.
        const OwnedException owned(exception);
        EXPECT_TRUE(exception->IsKindOf(RUNTIME_CLASS(CFileException)));
    }
    try {
        controller.propagateExceptions(); // its object has been thrown already
        ADD_FAILURE();
    } catch (Archive::Exception* exception) {
        const OwnedException owned(exception);
        EXPECT_EQ(exception->m_cause, Archive::CorruptData);
        EXPECT_EQ(AString(exception->m_strFileName), u"model.dat");
    }
}

TEST_F(Pipeline, WithoutAnArchiveLetsTheExceptionOut) {
    // With no archive to record the failure in, the exception leaves run() with its own type.
    EXPECT_THROW(Controller(monitor).run(100, Parallel,
                                         [](int& number) {
                                             if (number == 50) throw 7;
                                         }),
                 int);
}

TEST_F(Pipeline, LeavesOpenModesToTheController) {
    // The mode is adjusted in place; taking it by value lets the lambda return the changed copy.
    const auto adjusted = [](const PipelineController& controller, PipelineFilterMode mode) {
        controller.adjustFilterMode(mode);
        return mode;
    };
    const Controller plain(monitor);
    EXPECT_EQ(adjusted(plain, ParallelIfAllowed), Parallel);
    EXPECT_EQ(adjusted(plain, ControllerOrdering), SerialInOrder);
    EXPECT_EQ(adjusted(plain, SerialOutOfOrder), SerialOutOfOrder);
    const ExpansionController serial(ExpansionFlavor(2), true);
    EXPECT_EQ(adjusted(serial, ParallelIfAllowed), SerialOutOfOrder);
}

TEST_F(Pipeline, OfExpansionIsParallelAsItsFlavourAllows) {
    const auto isParallel = [](int flavor) {
        // A new controller for each question, so that no earlier answer can hide the debug modes
        // set below.
        return ExpansionController(ExpansionFlavor(flavor), false).okForParallel();
    };
    EXPECT_TRUE(isParallel(1));
    EXPECT_TRUE(isParallel(2));
    EXPECT_FALSE(isParallel(3));
    DebugModes::DebugModeManager::getInstance().setMode("DisableParallelElementExpansionInViewOpen", true);
    DebugModes::DebugModeManager::getInstance().setMode("FamSepFileOpen_DoParallel", true);
    EXPECT_FALSE(isParallel(1));
    EXPECT_TRUE(isParallel(3));
}

TEST(ExpansionMonitor, RunsOneToEightTasks) {
    // Settings outside 1 to 8 give 8, also those below the range: 0 and -5 do not become 1.
    for (const auto& [setting, tasks] : {std::pair{"0", 8}, {"-5", 8}, {"3", 3}, {"20", 8}}) {
        setPrivateSettings(std::string("[ExpansionMonitor]\nNumTasks=") + setting);
        ExpansionMonitor monitor;
        monitor.refreshPrivateProfileSettings(false);
        EXPECT_EQ(monitor.getInFlightCharacteristic(), std::size_t(tasks)) << setting;
    }
}

} // namespace
