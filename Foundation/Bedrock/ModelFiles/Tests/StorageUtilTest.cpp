/*
 * Exercises the file helpers on real files in the test folder: copying with a checksum, the names
 * of flat files, the text for lock options and the creation of a lock file. The last test covers
 * the table of stream revisions that those names are built from. Recorders catch warnings and
 * journal entries, so that the tests can also count what is reported.
 */
#include "Bedrock/ModelFiles/StorageUtil.h"

#include "Bedrock/ModelFiles/NonelementStreamRevisions.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Platform/Files/CompoundFile.h"
#include "Testing/CommentRecorder.h"
#include "Testing/FileContent.h"
#include "Testing/FullDisk.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"
#include "Testing/ThrownCause.h"

#include <sys/stat.h>

namespace {

using namespace StorageUtil;

TEST(StorageUtil, CopiesAndChecksumsFromTheCurrentPosition) {
    ManageThreadPool::singleton().onApplicationOpen();
    // The four bytes in front show that copying and summing begin at the file position and not at
    // the start.
    writeContent(inTestFolder(u"source"), "skip" + std::string(1'000'000, 'a'));
    CFile source(inTestFolder(u"source"), CFile::modeRead),
        copy(inTestFolder(u"copy"), CFile::modeCreate | CFile::modeWrite);
    // An Adler-32. Its low half is 1 plus the sum of the bytes modulo 65521: 97,000,001 leaves
    // 28,921, which is 0x70F9.
    constexpr std::uint32_t ofAMillionAs = 0x15D870F9;
    source.Seek(4, CFile::begin);
    EXPECT_EQ(copyFileAndChecksum(&source, &copy), ofAMillionAs);
    EXPECT_TRUE(contentOf(inTestFolder(u"copy")) == std::string(1'000'000, 'a'));
    // The copy left the source at its end, and the checksum of no bytes is 1.
    EXPECT_EQ(computeChecksum(&source), 1u);
    source.Seek(4, CFile::begin);
    EXPECT_EQ(computeChecksum(&source), ofAMillionAs);

    const ReportRecorder reports;
    const FullDisk disk(1'300'000);
    // The last checksum read to the end. Without going back there would be nothing to copy, and so
    // no full disk to report.
    source.SeekToBegin();
    EXPECT_EQ(thrownCause<CFileException>([&] { copyFileToFile(&source, &copy); }), CFileException::diskFull);
    EXPECT_EQ(thrownCause<CFileException>([&] { copyFileAndChecksum(&source, &copy); }),
              CFileException::diskFull);
}

TEST(StorageUtil, NamesTheFlatFiles) {
    AString names;
    // The pair {3, 7} shows which names carry a revision: contents uses both numbers, most others
    // only the 7, and names such as users and mutex none.
    for (int kind = 1; kind <= 20; ++kind) names += getFlatFileName(WhichFlatFileLock(kind), {3, 7}) + u" ";
    names.replace(u".dat", u"");
    EXPECT_EQ(
        names,
        u"???.0007 users eperms wperms requests deltas mutex global.0007 history.0007 elemtable.0007 "
        u"contentdocuments.0007 partitiontable.0007 incrementtable.0007 formats.0007 contents.0003.0007 "
        u"preview.0007 basicfileinfo.0007 transmissiondata.0007 partatom.0007 projectinformation.0007 ");
    EXPECT_EQ(getFlatFileName(getWhichFlatFileLock(StreamIdentifier::Contents), FileVersionNumbers(4)),
              u"contents.0004.dat");
    // The length of projectinformation.0007.dat: 18 letters, 5 for the revision and 4 for the
    // extension.
    EXPECT_EQ(longestFlatFileName(), 27);
    EXPECT_EQ(getStreamName(getStreamIdentifierByFlatFileLock(WhichFlatFileLock::Preview)),
              u"OstinPreview4.0");
    EXPECT_EQ(getStreamName(StreamIdentifier(-1)), u"");
}

TEST(StorageUtil, DescribesLockOptions) {
    const ReportRecorder reports;
    EXPECT_EQ(describeLockOptions(openFlagsToLockOptions(CFile::modeReadWrite)), u"0x3 = R W ");
    // The added bits appear in words only as Untransacted, while the number still shows them all.
    // The two descriptions together cause one warning.
    EXPECT_EQ(describeLockOptions(openFlagsToLockOptions(CFile::modeWrite) | 0xD00),
              u"0xd02 = W Untransacted ");
    EXPECT_EQ(reports.warnings.size(), 1u);
}

TEST(StorageUtil, ALockFileIsNewAndOpenToEverybody) {
    const CommentRecorder journal;
    const AString path = inTestFolder(u"mutex.dat");
    // There is no file yet, and that leaves no journal entry. The two entries expected below come
    // from the refused second creation and from the last call.
    journalLastModDate(path, /*saved=*/true);
    // This mask would reduce a new file to 0600, so 0666 shows that the permissions do not depend
    // on it.
    umask(077);
    EXPECT_EQ(createFileWithCompleteAccess(path), S_OK);
    EXPECT_EQ(int(std::filesystem::status(platform::toNative(path)).permissions()), 0666);
    writeContent(path, "held");
    // An existing lock file is refused and keeps its content, so a second holder cannot take it
    // over.
    EXPECT_EQ(createFileWithCompleteAccess(path), STG_E_UNKNOWN);
    EXPECT_EQ(contentOf(path), "held");
    journalLastModDate(path, /*saved=*/true);
    ASSERT_EQ(journal.comments.size(), 2u);
    EXPECT_EQ(journal.comments[0], u"CreateFile Error 80 for " + path);
    EXPECT_EQ(journal.comments[1].find(u"Saved last modification time: "), 0);
}

TEST(NonelementStreamRevisions, EachStreamHasARevisionOfItsOwn) {
    NonelementStreamRevisions revisions;
    for (int i = 0; i <= 12; ++i) {
        EXPECT_EQ(revisions.getRevision(StreamIdentifier(i)), FileVersionNumbers());
        revisions.setRevision(StreamIdentifier(i), {5, i});
    }
    // A second loop, after all values are set, would notice two streams sharing a slot. Contents
    // alone keeps the first number; for the others {5, i} comes back as {-1, i}.
    for (int i = 0; i <= 12; ++i) {
        const int first = StreamIdentifier(i) == StreamIdentifier::Contents ? 5 : -1;
        EXPECT_EQ(revisions.getRevision(StreamIdentifier(i)), FileVersionNumbers(first, i));
    }
    const ReportRecorder reports;
    // The single number cannot express the pair of Contents, so asking for it is a fatal
    // diagnostic.
    EXPECT_THROW(revisions.revision(StreamIdentifier::Contents), DbgCrashException);
}

} // namespace
