// What the tests of the compact store share. Their temporary files go to the test's own folder.
#pragma once

#include "Bedrock/Archive/Streams/Tests/TestFile.h"
#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Mux/Compact/CompactMemoryLocator.h"
#include "Bedrock/Mux/Compact/CompactMemoryModel.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"

constexpr UINT MiB = 1 << 20;

// Points the bootstrap information at a folder of the test's own. What is published is the address
// of a member, so the destructor has to put the former information back before that member goes
// away.
class CompactStoreTest : public testing::Test {
protected:
    CompactStoreTest() {
        std::filesystem::create_directory(platform::toNative(folder));
        m_info.testConfigFolderArg = folder;
        publishBootstrapInfo(&m_info);
    }
    ~CompactStoreTest() override { publishBootstrapInfo(&m_former); }

    std::ptrdiff_t fileCount() const {
        return std::distance(std::filesystem::directory_iterator(platform::toNative(folder)), {});
    }

    // Ends in a separator, since tests append file names directly.
    const CString folder = inTestFolder(u"store\\");

private:
    // Declared before the copy that is made from it, and bound before the constructor publishes
    // that copy.
    const BootstrapInfo& m_former = bootstrapInfo();
    BootstrapInfo m_info = m_former;
};

// The reserved block is let go on return; only the pointer is kept.
inline CompactMemoryGenericPointer store(CompactMemoryLocator& locator, const std::string& payload) {
    TestFile file(payload);
    return locator.storeFile(file).pointer;
}

// Copies the payload, so the result does not depend on the block or its window.
inline std::string fetch(CompactMemoryLocator& locator, const CompactMemoryGenericPointer& pointer) {
    const CompactMemoryBlock block = locator.getBlock(pointer);
    return {reinterpret_cast<const char*>(block.buffer()), block.size()};
}

// Returns the path that the exception names, or nothing if none was thrown.
template <class Operation> AString pathOfFailure(Operation operation) {
    try {
        operation();
    } catch (CompactMemoryManagerException* failure) {
        // The exception is thrown as a pointer and must be released here; the path is copied out
        // first.
        const OwnedException owned(failure);
        return failure->m_text;
    }
    return {};
}
