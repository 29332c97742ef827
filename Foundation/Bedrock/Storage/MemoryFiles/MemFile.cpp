/*
 * Connects the growing memory file to the library's allocator and gives memory failures one common
 * exit, which leaves a journal note before it throws.
 */
#include "Bedrock/Storage/MemoryFiles/MemFile.h"

#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Platform/Base/IgnoreFailure.h"

// Closing must happen here: in the base destructor, virtual calls no longer reach this class's
// Free.
MemFile::~MemFile() { MemFile::Close(); }

UINT MemFile::GetBufferPtr(UINT command, UINT, void**, void**) {
    if (command != bufferCheck) dbgAssertionFailed();
    return 0;
}

BYTE* MemFile::MemFileAlloc(std::size_t size) { return static_cast<BYTE*>(Allor::Native::allo(1, size)); }

BYTE* MemFile::MemFileRealloc(BYTE* block, std::size_t size) {
    if (size > 0) return static_cast<BYTE*>(Allor::Native::reallo(block, 1, size));
    // For size 0 the block is neither resized nor freed.
    dbgAssertionFailed();
    return nullptr;
}

void MemFile::MemFileFree(BYTE* block) {
    if (!block) return dbgAssertionFailed();
    Allor::Native::deallo(block);
}

void MemFile::raiseMemoryException(int line, const char* sourceFile) {
    // Writing the note needs memory too, and may come back here.
    static constinit thread_local bool t_isNoting = false;
    if (!t_isNoting) {
        const TemporaryValueSetter<bool> noting(t_isNoting, true);
        // A failure while noting must not replace the memory exception thrown below.
        ignoreFailure([&] {
            FYI::fyiComment(formatText("A MemoryException is raised on line %d of %s", line, sourceFile));
        });
    }
    AfxThrowMemoryException();
}
