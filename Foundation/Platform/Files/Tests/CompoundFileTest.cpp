/*
 * Writes compound files with writeCompoundFile and reads them back through StgOpenStorage and
 * COleStreamFile. The tests cover large streams, nested names, the error left by a failed write,
 * and the limit on directory entries. A slash in a stream's name separates the storages it lies
 * in, and names are compared without regard to case.
 */
#include "Platform/Files/CompoundFile.h"

#include "Platform/Base/Format.h"
#include "Platform/Files/FileSystem.h"
#include "Testing/FileContent.h"
#include "Testing/FullDisk.h"

#include <gtest/gtest.h>

namespace {

// So large that the directory behind it is found through the second list of table sectors.
TEST(CompoundFile, ALargeStreamOutlivesItsStorage) {
    const CString path = inTestFolder(u"large");
    // With sectors of 512 bytes, the 109 table sectors listed in the header and the 127 in the
    // first further list cover 236 * 64 KB, or 14.75 MB; 17 MB goes beyond that.
    const std::string content = std::string(17 << 20, 'x') + "end";
    const platform::NamedStream streams[] = {{u"Contents", content}};
    ASSERT_TRUE(platform::writeCompoundFile(path, streams));
    IStorage* root = nullptr;
    EXPECT_EQ(StgOpenStorage(path, STGM_READWRITE, &root), STG_E_INVALIDFUNCTION);
    ASSERT_EQ(StgOpenStorage(path, STGM_READ, &root), S_OK);
    COleStreamFile stream;
    ASSERT_TRUE(stream.OpenStream(root, u"contents", STGM_READ));
    // The stream must keep alive what it needs after its storage is released.
    root->Release();
    char last[8] = "";
    stream.Seek(-4, CFile::end);
    EXPECT_EQ(stream.Read(last, sizeof last), 4u);
    EXPECT_STREQ(last, "xend");
}

TEST(CompoundFile, StreamsOfOneNameLieInStoragesOfTheirOwn) {
    const CString path = inTestFolder(u"model");
    const platform::NamedStream streams[] = {
        {u"Global/Latest", "g"}, {u"Latest", "l"}, {u"Formats/Latest", "f"}};
    ASSERT_TRUE(platform::writeCompoundFile(path, streams));
    IStorage* root = nullptr;
    ASSERT_EQ(StgOpenStorage(path, STGM_READ, &root), S_OK);
    COleStreamFile stream;
    for (const auto& [name, content] : streams) {
        char byte = 0;
        ASSERT_TRUE(stream.OpenStream(root, name, STGM_READ));
        EXPECT_EQ(stream.Read(&byte, 1), 1u);
        EXPECT_EQ(byte, content[0]);
    }
    // A storage is not a stream, a stream has no children, and the last storage does not exist.
    for (const TCHAR* const name : {u"Global", u"Latest/Latest", u"History/Latest"})
        EXPECT_FALSE(stream.OpenStream(root, name, STGM_READ));
    root->Release();

    const platform::NamedStream twice[] = {{u"Global/Latest", "1"}, {u"global/latest", "2"}};
    EXPECT_FALSE(platform::writeCompoundFile(path, twice));
}

TEST(CompoundFile, AFailedWriteTellsItsReason) {
    const CString path = inTestFolder(u"model");
    writeContent(path, "model");
    const auto errorOf = [](const CString& target, std::string_view content = {}) {
        const platform::NamedStream streams[] = {{u"1", content}, {u"2", content}};
        // Cleared so that an error left by an earlier case cannot pass for this one.
        SetLastError(ERROR_SUCCESS);
        EXPECT_FALSE(platform::writeCompoundFile(target, streams));
        return GetLastError();
    };
    // The view claims 2 GB over an empty literal, so the size must be refused before a byte is
    // read.
    const std::string_view twoGigabytes("", std::size_t(1) << 31); // of which nothing may be read
    EXPECT_EQ(errorOf(path, twoGigabytes), ERROR_DISK_FULL);
    EXPECT_EQ(errorOf(path + u"\\model"), ERROR_PATH_NOT_FOUND);
    {
        const FullDisk disk(1000);
        // Even empty streams need more than the 1000 bytes left, for the file's own structure.
        EXPECT_EQ(errorOf(path), ERROR_DISK_FULL);
    }
    {
        const CFile reader(path, CFile::modeRead | CFile::shareDenyWrite);
        EXPECT_EQ(errorOf(path), ERROR_SHARING_VIOLATION);
    }
    // Comes last because the attribute stays on the file.
    SetFileAttributesW(path, FILE_ATTRIBUTE_READONLY);
    EXPECT_EQ(errorOf(path), ERROR_ACCESS_DENIED);
}

TEST(CompoundFile, ADirectoryThatCouldOverflowTheStackIsRefused) {
    const CString path = inTestFolder(u"many");
    for (const int count : {4095, 4096}) {
        std::vector<CString> names;
        std::vector<platform::NamedStream> streams;
        // Five digits each, so the names are handed over in strictly descending order. With the
        // root, 4095 streams make 4096 entries, the most that may be opened; writing succeeds for
        // both counts.
        for (int i = count; i > 0; --i) streams.push_back({names.emplace_back(formatText("%05d", i)), ""});
        ASSERT_TRUE(platform::writeCompoundFile(path, streams));
        IStorage* root = nullptr;
        EXPECT_EQ(StgOpenStorage(path, STGM_READ, &root),
                  count < 4096 ? HRESULT(S_OK) : HRESULT(STG_E_INVALIDHEADER));
        if (root) root->Release();
    }
}

} // namespace
