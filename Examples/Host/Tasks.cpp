// Work on other threads: tasks on the worker pool, one of which fails; and a pipeline whose stages work at
// the same time.
#include "Host.h"

#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Core/Values/Err.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Tasks/Parallel/PipelineController.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Pool/Task.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"
#include "Platform/Files/CFile.h"

#include <algorithm>
#include <cstdio>
#include <vector>

namespace fs = std::filesystem;

namespace {

using Bytes = std::vector<unsigned char>;

// Counts zero bytes in libraries in two ways, both of which end in this function. Three files are
// each read whole by a task on the worker pool, and one is read in pieces that pass through a
// reading, a counting and an adding stage. The tasks and the counting stage book their time under
// names that showTasks looks up again at the end, so a name changed in one place must change in
// the other.
int countZeroes(const Bytes& bytes) { return int(std::count(bytes.begin(), bytes.end(), 0)); }

// Counts the zeroes in a file on a worker. An exception there waits for whoever asks for the result.
class CountZeroes final : public Task {
public:
    explicit CountZeroes(const fs::path& path) : m_path(path) {
        // Must come before the launch, because the worker may start at once and needs the policy
        // when an exception occurs.
        m_exceptions.propagationPolicy(ExceptionPropagationPolicy::Record);
        launchAnywhere();
    }
    // The worker uses this object's members, so they may not be destroyed before it has finished.
    // Waiting in a base class destructor would be too late, as the members are gone by then.
    ~CountZeroes() override { awaitResults(); }

    // The wait comes first, since until then the worker may still be writing the count or an
    // exception. A recorded exception leaves from here, on the caller's thread, and then no count
    // is returned.
    int result() {
        awaitResults();
        m_exceptions.xcache().propagateExceptions(nullptr);
        return m_count;
    }
    const fs::path& path() const { return m_path; }

private:
    unsigned produceResults() override {
        const auto count = [this] {
            CFile file(m_path.u16string().c_str(), CFile::modeRead | CFile::shareDenyNone);
            Bytes bytes(file.GetLength());
            file.Read(bytes.data(), UINT(bytes.size()));
            m_count = countZeroes(bytes);
        };
        // A failure is kept in m_exceptions and 0 is returned either way, so only result() tells
        // whether the count is valid.
        m_exceptions.structuredTry(count, {}, Err::Success);
        return 0;
    }
    CostAccumulator& getCostAccumulator() const override { return costAccumulator<"fCountZeroes">(); }

    const fs::path m_path;
    ExceptionPropagation m_exceptions;
    int m_count = 0;
};

void runTasks(const fs::path& folder) {
    // Each task is built in place in the array and launched by its constructor, so it never moves
    // while a worker uses it. All three are launched before the first result is awaited.
    CountZeroes tasks[] = {CountZeroes(folder / "Bedrock.so"), CountZeroes(folder / "Pictor.so"),
                           CountZeroes(folder / "Curtains.so")};
    for (CountZeroes& task : tasks) {
        const std::string name = task.path().filename();
        try {
            std::printf("  %s has %d zeroes\n", name.c_str(), task.result());
        } catch (CException* exception) {
            // The exception is thrown by pointer, so the handler has to dispose of it; the owner
            // keeps it alive until the message is printed.
            const OwnedException owned(exception);
            TCHAR message[200];
            exception->GetErrorMessage(message, 200);
            std::printf("  %s failed on its worker, and the exception arrives here: %s\n", name.c_str(),
                        StringUtil::toUtf8(message).c_str());
        } catch (const DbgCrashException&) { // for any other exception, such as a std::exception
            std::printf("  %s failed on its worker\n", name.c_str());
        }
    }
}

// Reads a file piece by piece, while earlier pieces are being counted.
class CountInPieces final : public PipelineController {
public:
    CountInPieces() : PipelineController(s_monitor) {}

    void run(const fs::path& path) {
        struct Piece {
            Bytes bytes;
            int zeroes = 0;
        };
        CFile file(path.u16string().c_str(), CFile::modeRead | CFile::shareDenyNone);
        int pieces = 0, zeroes = 0;
        // A null pointer ends the pipeline. A file of 150,000 bytes gives pieces of 65,536, 65,536
        // and 18,928 bytes, and then an empty read.
        const auto read = [&](void*) -> void* {
            auto piece = std::make_unique<Piece>(Piece{Bytes(64 * 1024)});
            // Cut to what was really read; otherwise the unused end of the last buffer, which
            // starts out as zeroes, would be counted too.
            piece->bytes.resize(file.Read(piece->bytes.data(), UINT(piece->bytes.size())));
            return piece->bytes.empty() ? nullptr : piece.release();
        };
        const auto count = [](void* item) {
            auto& piece = *static_cast<Piece*>(item);
            piece.zeroes = countZeroes(piece.bytes);
            return item;
        };
        const auto addUp = [&](void* item) {
            // Takes back the ownership that the reading stage released, so the piece is freed
            // here.
            const std::unique_ptr<Piece> piece(static_cast<Piece*>(item));
            ++pieces;
            zeroes += piece->zeroes;
            return nullptr;
        };
        PipelineSpec spec(*this);
        // Reading shares the file position and adding up shares two totals, so both run serially
        // and need no lock. Counting touches only its own piece and may run on several threads.
        spec.stagespecs() = {
            {PipelineFilterMode::SerialInOrder, costAccumulator<"fRead">(), read},
            {PipelineFilterMode::ParallelIfAllowed, costAccumulator<"fCount">(), count},
            {PipelineFilterMode::SerialInOrder, costAccumulator<"fAddUp">(), addUp},
        };
        runPipelineFromSpec(spec);
        std::printf("  a pipeline reads %s in %d pieces, and finds %d zeroes\n", path.filename().c_str(),
                    pieces, zeroes);
    }

private:
    static inline ThreadMonitor s_monitor{u"CountInPieces"};
};

} // namespace

void showTasks() {
    std::puts("The libraries beside this program are read on other threads");
    const fs::path folder = fs::read_symlink("/proc/self/exe").parent_path();
    runTasks(folder);
    CountInPieces().run(folder / "Bedrock.so");

    broadcastPulseDetectEcho(0); // the main thread adds up what the others have measured
    std::puts("How often the task and the pipeline's counting stage ran, and how long");
    for (const CostAccumulator* cost : {&costAccumulator<"fCountZeroes">(), &costAccumulator<"fCount">()})
        std::printf("  %s: %s\n", cost->getTaskName(),
                    StringUtil::toUtf8(cost->getExecutionSummary()).c_str());
}
