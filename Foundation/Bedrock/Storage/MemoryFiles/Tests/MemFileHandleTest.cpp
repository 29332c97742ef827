/*
 * Checks the smart memory file against a plain string, at its switch-over size, at its 1 GiB limit
 * and when memory is refused, and then how handles reuse files and count their sizes. contentOf()
 * reads a file from the start for these comparisons and so moves its position.
 */
#include "Bedrock/Storage/MemoryFiles/MemFileHandle.h"

#include "Bedrock/Storage/MemoryFiles/SmartChunkyMemFile.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <fstream>
#include <random>
#include <sys/resource.h>

namespace {

std::string contentOf(CFile& file) {
    // The extra byte makes a read beyond the reported length show up in the result.
    std::string content(file.GetLength() + 1, 0);
    file.SeekToBegin();
    content.resize(file.Read(content.data(), UINT(content.size())));
    return content;
}

TEST(SmartChunkyMemFile, BehavesLikeAStringAcrossTheSwitchOver) {
    SmartChunkyMemFile file;
    std::string expected;
    std::mt19937 random;
    while (expected.size() < 2'000'000) {
        const std::size_t position =
            expected.size() - random() % (std::min<std::size_t>(expected.size(), 70000) + 1);
        const std::string piece(random() % 150000, char(random()));
        // The unsigned difference wraps and becomes a negative offset: 100 - 300 gives -200 from
        // the end.
        ASSERT_EQ(file.Seek(Int64(position - expected.size()), CFile::end), position);
        if (random() % 5 == 0) {
            file.SetLength(position / 8 * 7);
            expected.resize(position / 8 * 7);
            // No Seek comes before this write, so SetLength must have pulled the position back to
            // the new end: 80000 shrinks to 70000, and 10000 bytes are appended.
            file.Write(expected.data(), UINT(position / 8));
            expected += expected.substr(0, position / 8);
        } else {
            file.Write(piece.data(), UINT(piece.size()));
            expected.replace(position, piece.size(), piece);
        }
        ASSERT_TRUE(contentOf(file) == expected);
    }
    EXPECT_TRUE(file.isChunky());
}

TEST(SmartChunkyMemFile, SwitchesOverWhenTheBufferWouldReachOneMebibyte) {
    SmartChunkyMemFile file;
    while (!file.isChunky()) file.Write("x", 1);
    // A buffer of 844800 bytes would grow to 1056768, past 1048576, so byte 844801 forces the
    // switch.
    EXPECT_EQ(file.GetLength(), 844801u);
    EXPECT_EQ(file.getPhysicalSize(), 844800u + 65536);
}

TEST(SmartChunkyMemFile, HoldsOneGibibyteAndNoMore) {
    const ReportRecorder reports;
    SmartChunkyMemFile file;
    file.SetLength(1 << 30);
    file.SeekToEnd();
    EXPECT_THROW(file.Write("x", 1), CMemoryException*);
    // Cut to 32 bits this length would be 5, and the length check below would notice the shrunken
    // file.
    EXPECT_THROW(file.SetLength((1ull << 32) + 5), CMemoryException*);
    EXPECT_EQ(file.GetLength(), 1u << 30);
    EXPECT_EQ(reports.warnings.at(0), u"ChunkyMemFile::Write/SetLength past MAX_REASONABLE_SIZE");

    EXPECT_THROW(file.Seek(1, CFile::current), DbgCrashException);
    EXPECT_EQ(file.GetPosition(), 1u << 30);
}

TEST(SmartChunkyMemFile, RefusedMemoryLeavesTheContent) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    GTEST_SKIP() << "the sanitizer needs the address space";
#endif
    const ReportRecorder reports;
    SmartChunkyMemFile file;
    file.Write("abc", 3);
    rlim_t pages = 0;
    std::ifstream("/proc/self/statm") >> pages;
    // Leaves 64 MiB of address space beyond the current use, too little for 1 GiB.
    const rlimit limit = {pages * getpagesize() + (64 << 20), RLIM_INFINITY};
    ASSERT_EQ(setrlimit(RLIMIT_AS, &limit), 0);
    EXPECT_THROW(file.SetLength(1 << 30), CMemoryException*);
    EXPECT_EQ(file.getPhysicalSize(), 1024u);
    EXPECT_EQ(contentOf(file), "abc");
}

TEST(MemFileHandle, ReusesOnlyFilesThatAreContiguousAndOpen) {
    const auto physicalSizeOfNext = [] {
        // The temporary handle lives until the end of the statement, so its file is measured
        // before it is returned.
        return static_cast<SmartChunkyMemFile*>(MemFileHandle().getFile())->getPhysicalSize();
    };
    {
        const MemFileHandle handle;
        handle.getFile()->Write("abc", 3);
        handle.getFile()->Close();
        char first = 0;
        handle.getFile()->Read(&first, 1);
        EXPECT_EQ(first, 'a');
    }
    EXPECT_EQ(physicalSizeOfNext(), 1024u);
    EXPECT_EQ(contentOf(*MemFileHandle().getFile()), "");
    MemFileHandle().getFile()->SetLength(2 << 20);
    // The chunked file was not kept: the next one has no buffer yet.
    EXPECT_EQ(physicalSizeOfNext(), 0u);
    MemFileHandle().getFile()->Abort();
    // Would be a fatal diagnostic if the aborted file came back.
    MemFileHandle().getFile()->Write("a", 1);
}

TEST(MemFileHandle, CountsTheSizesOfReturnedFiles) {
    MemFileHandle().getFile()->SetLength(3);
    const CommentRecorder journal;
    MemFileHandle::dumpMemFileStats();
    ASSERT_EQ(journal.comments.size(), 4u);
    CString expected = u"MemFileStats histogram[logical ][nonChunky]:";
    // A length of 3 is counted once, in bucket 2; the other 31 buckets print 0.
    for (int bucket = 0; bucket < 32; ++bucket) expected += formatText(" %11d", int(bucket == 2));
    EXPECT_EQ(journal.comments[0], AString(expected));
}

} // namespace
