/*
 * Tests a memory file over a caller's block, which has a fixed size, and over its own growing one.
 */
#include "Platform/Files/CMemFile.h"

#include <gtest/gtest.h>

TEST(CMemFile, AnAttachedBlockIsTheContentAndCannotGrow) {
    BYTE block[] = {1, 2, 3, 4};
    CMemFile file(block, sizeof block);
    EXPECT_EQ(file.GetLength(), 4u);
    EXPECT_EQ(file.GetBufferPtr(CFile::bufferCheck), 0u);
    file.Seek(-1, CFile::end);
    // At position 3 of 4 two bytes do not fit; the refused write must not move the position, so
    // the last byte can still be read.
    EXPECT_THROW(file.Write("ab", 2), CMemoryException*);
    BYTE read[4];
    ASSERT_EQ(file.Read(read, 4), 1u);
    EXPECT_EQ(read[0], 4);
}

TEST(CMemFile, SeeksBeyondTheEndButNotBeforeTheStart) {
    CMemFile file;
    file.Write("abc", 3);
    EXPECT_EQ(file.Seek(10, CFile::begin), 10u);
    char read;
    EXPECT_EQ(file.Read(&read, 1), 0u);
    try {
        file.Seek(-4, CFile::end);
        ADD_FAILURE();
    } catch (CFileException* failure) {
        const OwnedException owned(failure);
        EXPECT_EQ(failure->m_cause, CFileException::badSeek);
    }
    // Shortening pulls the position back from 10 to the new end.
    file.SetLength(2);
    EXPECT_EQ(file.GetPosition(), 2u);
}
