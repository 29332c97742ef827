// The root storages of one open model: that of its file, and that of a temporary copy. The application opens
// them and stores them here through the references; the holder then owns one reference to each, and the copy.
#pragma once

#include "Bedrock/Core/Text/AString.h"

class IStorage;

class OleRoot {
public:
    OleRoot() = default;
    ~OleRoot();
    OleRoot(const OleRoot&) = delete;
    OleRoot& operator=(const OleRoot&) = delete;

    IStorage*& rootStg() { return m_rootStg; }
    IStorage* const& rootStg() const { return m_rootStg; }
    AString& tempFileNameForNonWSFile() { return m_tempFileName; }
    const AString& tempFileNameForNonWSFile() const { return m_tempFileName; }
    IStorage*& tempFileRootStg() { return m_tempFileRootStg; }
    IStorage* const& tempFileRootStg() const { return m_tempFileRootStg; }

    // Releases the copy's storage and deletes its file. When that fails it warns and keeps the name.
    void clearTempStorage();

    // While the debug mode "TestDanglingRootStorage" is set, this and every release are noted in the journal.
    void describe(const AString& label) const;
    static bool testDanglingRootStorage();

private:
    IStorage* m_rootStg = nullptr;
    AString m_tempFileName;
    IStorage* m_tempFileRootStg = nullptr;
};

// Notes a chain of `depth` pointers, each read from the one before, while that debug mode is set.
void describeStg(const AString& label, const void* address, int depth);
