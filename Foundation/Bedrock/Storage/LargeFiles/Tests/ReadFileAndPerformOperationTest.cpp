/*
 * Runs the chunked reader over generated files and watches what the operation receives, which
 * exceptions come back and what the journal says. A helper writes the source file, opens it and
 * starts the reading; the operations report through variables captured by reference, since the
 * helper takes its operation by value.
 */
#include "Bedrock/Storage/LargeFiles/ReadFileAndPerformOperation.h"

#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Platform/Files/CFile.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"
#include "Testing/ThrownCause.h"

namespace {

// Must equal the chunk size of the reader, 0x30000, or the expected counts no longer hold.
constexpr unsigned chunk = 196'608;

template <class Operation> void readFileOf(unsigned size, ReadFileProgress* progress, Operation operation) {
    ManageThreadPool::singleton().onApplicationOpen();
    writeContent(inTestFolder(u"source"), std::string(size, 'x'));
    CFile file(inTestFolder(u"source"), CFile::modeRead);
    readFileAndPerformOperation(&file, vmk::closure<ChunkOperation>(operation), progress);
}

TEST(ReadFileAndPerformOperation, HandsOverEveryChunkAlsoToAnOperationThatSignalsNothing) {
    // The sizes give no call, one call, and two calls with 196,608 bytes and 1 byte.
    for (const unsigned size : {0u, chunk, chunk + 1}) {
        std::vector<unsigned> expected, counts;
        for (unsigned done = 0; done < size; done += chunk) expected.push_back(std::min(chunk, size - done));
        // A new record for each size, because bytesCopied goes on from the value it holds.
        ReadFileProgress progress;
        readFileOf(size, &progress, [&](void*, unsigned count) { counts.push_back(count); });
        EXPECT_EQ(counts, expected);
        EXPECT_EQ(progress.bytesCopied, size);
    }
}

TEST(ReadFileAndPerformOperation, AFailureEndsTheReadingAndReachesTheCaller) {
    const ReportRecorder reports;
    ReadFileProgress record;
    for (ReadFileProgress* const progress : {&record, static_cast<ReadFileProgress*>(nullptr)}) {
        int calls = 0;
        const auto failSecond = [&](void*, unsigned) {
            // The file has three chunks, so a total of two calls shows that the third was never
            // handed over.
            if (++calls == 2) AfxThrowFileException(CFileException::diskFull);
        };
        EXPECT_EQ(thrownCause<CFileException>([&] { readFileOf(3 * chunk, progress, failSecond); }),
                  CFileException::diskFull);
        EXPECT_EQ(calls, 2);
        EXPECT_THROW(readFileOf(1, progress, [](void*, unsigned) { throw std::bad_alloc(); }),
                     std::bad_alloc);
    }
}

TEST(ReadFileAndPerformOperation, NotesWhatASlowChunkWaitsFor) {
    // Static, so that the sink can use them without a capture.
    static CEvent noted;
    static AString note;
    FYI::setCommentSink([](const AString& text, bool, bool, JournalCommentOutput) {
        if (text.find(u"waiting for checksum. 196608 ") < 0) return;
        note = text;
        noted.SetEvent();
    });
    ReadFileProgress progress;
    progress.reportInterval = 1;
    readFileOf(chunk + 5, &progress, [&](void*, unsigned count) {
        // The first chunk passes at once, so bytesCopied is 196,608 while the second, of 5 bytes,
        // is held back.
        if (count == chunk) return;
        // Moves the reported phase from writing to checksum, the word the sink looks for.
        progress.signalOperationDone(count);
        // Holds the chunk open until the note has come. The limit turns a missing note into a
        // failed expectation instead of a hang.
        noted.Lock(60'000);
    });
    EXPECT_GE(note.find(u" 196608 (out of 196613) bytes have been copied."), 0)
        << testing::PrintToString(note);
}

} // namespace
