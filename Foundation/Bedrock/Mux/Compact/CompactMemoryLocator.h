// Stores and reads the blocks of one compact memory model through a window that it moves over the file. It
// belongs to one thread at a time; ManageCompactMemory keeps some for each thread.
//
//     CompactMemoryLocator& locator = manageCompactMemory().getLocator(model);
//     const CompactMemoryGenericPointer pointer = locator.storeFile(file).pointer;
//     const CompactMemoryBlock block = locator.getBlock(pointer);
//
// Failures of the file or of mapping throw CompactMemoryManagerException*. Using a locator that has no model
// is a fatal diagnostic.
#pragma once

#include "Bedrock/Mux/Compact/CompactMemoryBlock.h"
#include "Bedrock/Mux/Compact/ErrorCorrectionTestLogger.h"

class AArchive;
class CFile;
class CompactMemoryModel;

class CompactMemoryLocator {
public:
    // Gives the window of another model back to that. Without a `view`, which must be one of `model`, a
    // window of the same model is kept.
    void attach(std::shared_ptr<CompactMemoryModel> model, UINT useStamp = 0,
                std::shared_ptr<CompactMemoryView> view = {});
    // With `giveBack`, or if the model is closed, it hands the window to the model, resets the locator and
    // returns true. Otherwise it only drops a stale window.
    bool releaseView(bool giveBack);
    // Lets go of the window, which stays mapped for its other holders.
    void dropView() { m_view.reset(); }
    // Lets go of archive, window and model. Returns true.
    bool reset();

    const std::shared_ptr<CompactMemoryModel>& model() const { return m_model; }
    const std::shared_ptr<CompactMemoryView>& view() const { return m_view; }
    UINT useStamp() const { return m_useStamp; }
    // The archive that is reused for expanding this model's blocks; null if none was set in the model's
    // present epoch.
    std::shared_ptr<AArchive> expansionArchive() const;
    void setExpansionArchive(std::shared_ptr<AArchive> archive);

    // Fill the block's buffer, then seal it with `writeChecksums`. Not for a read-only model.
    ReservedBlock reserveBlock(UINT payloadSize);
    void writeChecksums(ReservedBlock& reserved);
    // Stores the whole content of the file as one block.
    ReservedBlock storeFile(CFile& file);

    // Repairs one flipped bit in each chunk of 64 KB, with a warning. A payload with worse damage is returned
    // as it is, after a warning. A pointer or a stored length that does not lead to a block of this model
    // throws Archive::Exception* (CorruptData).
    CompactMemoryBlock getBlock(const CompactMemoryGenericPointer& pointer);
    // Counts the block as freed and nulls the pointer. The file space is not reused.
    void freeBlock(CompactMemoryGenericPointer& pointer);

    // Whether the block can be read without moving a window.
    bool canAccomodateBlock(const CompactMemoryGenericPointer& pointer) const {
        return canAccomodateBlock(pointer.getFileOffset());
    }
    bool canAccomodateBlock(UInt64 fileOffset) const;

    // These move the window over the whole block, or over the range, and return its address, which is valid
    // until the locator's next use. Outside the model's data, `remapView` returns null and the others throw
    // as `getBlock`.
    BYTE* locateBlock(UInt64 fileOffset);
    BYTE* addressInView(UInt64 fileOffset, UInt64 count);
    BYTE* remapView(UInt64 fileOffset, UInt64 count);

private:
    CompactMemoryModel& attachedModel() const;
    void acquireView();
    BYTE* findRange(UInt64 fileOffset, UInt64 count);
    BYTE* findBlock(UInt64 fileOffset);
    CompactMemoryBlock blockAt(BYTE* address) const;
    CompactMemoryBlock blockAt(BYTE* address, UINT payloadSize) const;
    bool hasFlippedLength(UInt64 fileOffset, UINT storedLength) const;
    bool isBlockBoundary(UInt64 fileOffset) const;
    void repair(const CompactMemoryBlock& block, UInt64 fileOffset);
    [[noreturn]] void throwBadBlock(UInt64 fileOffset) const;

    ErrorCorrectionTestLogger m_damageLog;
    std::shared_ptr<CompactMemoryModel> m_model;
    std::shared_ptr<AArchive> m_expansionArchive;
    std::shared_ptr<CompactMemoryView> m_view;
    UINT m_expandedEpoch = 0;
    UINT m_useStamp = 0;
};
