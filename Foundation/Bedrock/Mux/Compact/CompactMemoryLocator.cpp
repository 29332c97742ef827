/*
 * Stores and finds blocks in the mapped file of one model. Storing reserves space, maps it, lets
 * the caller fill the payload and then writes the checksums; reading maps the block, verifies it
 * and repairs it in place if needed. A range outside the current view makes remapView move the
 * window, or take a new view if somebody else holds the old one. Addresses are therefore good only
 * until the next search, unless a CompactMemoryBlock keeps the view.
 */
#include "Bedrock/Mux/Compact/CompactMemoryLocator.h"

#include "Bedrock/Archive/Streams/ReadFully.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Mux/Compact/CompactMemoryModel.h"
#include "Bedrock/Mux/Compact/CompactMemoryView.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <functional>
#include <vector>

namespace {

// 20 MiB. Larger blocks are stored all the same, with a note.
constexpr UINT SoftSizeLimit = 20 << 20;

bool isTestMode() { return DebugModes::TestCompactMemoryChecksums.isSet(); }

// The checksum is a reference into the mapped block, so assigning to it writes to the file.
struct Chunk {
    std::span<BYTE> bytes;
    UINT& storedChecksum;

    UINT size() const { return UINT(bytes.size()); }
    UINT computeChecksum() const { return Adler32::accumulate(Adler32::Initial, bytes.data(), size()); }
};

UINT chunkCount(const CompactMemoryBlock& block) { return CompactBlockLayout{block.size()}.chunkCount(); }

// A payload of 100,000 bytes has chunk 0 with 65,520 bytes and chunk 1 with the remaining 34,480.
Chunk chunkOf(const CompactMemoryBlock& block, UINT index) {
    const UINT start = index * CompactBlockLayout::ChunkSize;
    return {{block.buffer() + start, std::min(block.size() - start, CompactBlockLayout::ChunkSize)},
            block.checksum()[index]};
}

// An empty block has no chunks and passes, which is why callers that look for proof leave out
// empty blocks.
bool isIntact(const CompactMemoryBlock& block) {
    for (UINT i = 0; i < chunkCount(block); ++i)
        if (const Chunk chunk = chunkOf(block, i); chunk.computeChecksum() != chunk.storedChecksum)
            return false;
    return true;
}

// Works from the two checksums and the size alone and leaves the payload as it is. A mask of 0
// means that no correction was found.
bool isRepairable(const CompactMemoryBlock& block) {
    for (UINT i = 0; i < chunkCount(block); ++i) {
        const Chunk chunk = chunkOf(block, i);
        const UINT computed = chunk.computeChecksum();
        Adler32::Correction correction;
        Adler32::findCorrection(chunk.storedChecksum, computed, chunk.size(), &correction);
        if (computed != chunk.storedChecksum && correction.mask == 0) return false;
    }
    return true;
}

[[noreturn]] void throwTooLarge(UInt64 payloadSize, const CompactMemoryModel& model) {
    Archive::throwException(Archive::CorruptData,
                            formatText("An element of %I64u bytes does not fit in a block.", payloadSize),
                            model.path());
}

} // namespace

void CompactMemoryLocator::attach(std::shared_ptr<CompactMemoryModel> model, UINT useStamp,
                                  std::shared_ptr<CompactMemoryView> view) {
    // Refused before anything changes, so a view of another model leaves the locator as it was.
    if (view && !(model && view->belongsTo(*model))) return dbgAssertionFailed();
    // Must come before the assignment, as the old view goes back to the old model. With the same
    // model and no new view, a current view is kept.
    releaseView(/*giveBack=*/model != m_model);
    m_model = std::move(model);
    m_useStamp = useStamp;
    if (view) m_view = std::move(view);
}

// Returns whether the locator was reset. A closed model gets no view back; its view is just let
// go.
bool CompactMemoryLocator::releaseView(bool giveBack) {
    if (!m_model || m_model->isClosed()) return reset();
    if (m_view && !m_view->isCurrent()) dropView();
    if (!giveBack) return false;
    m_model->recycleView(m_view);
    return reset();
}

bool CompactMemoryLocator::reset() {
    m_expansionArchive.reset();
    m_view.reset();
    m_model.reset();
    m_expandedEpoch = 0;
    return true;
}

// Null once the model's epoch has moved on, even though the old archive is still held until it is
// replaced or reset.
std::shared_ptr<AArchive> CompactMemoryLocator::expansionArchive() const {
    return m_model && m_model->epoch() == m_expandedEpoch ? m_expansionArchive : nullptr;
}

void CompactMemoryLocator::setExpansionArchive(std::shared_ptr<AArchive> archive) {
    m_expandedEpoch = attachedModel().epoch();
    m_expansionArchive = std::move(archive);
}

CompactMemoryModel& CompactMemoryLocator::attachedModel() const {
    if (m_model) return *m_model;
    dbgAssertionFailed();
    Archive::raiseSoftwareProblemException(nullptr);
}

void CompactMemoryLocator::throwBadBlock(UInt64 fileOffset) const {
    Archive::throwException(Archive::CorruptData,
                            formatText("No block at offset %I64u of the temporary file.", fileOffset),
                            m_model->path());
}

// An idle view of the model is preferred to a new one. A new view has no window yet, so the search
// that follows will map one.
void CompactMemoryLocator::acquireView() {
    CompactMemoryModel& model = attachedModel();
    if (m_view && m_view->isCurrent()) return;
    dropView();
    if (!model.takeIdleView(m_view)) m_view = std::make_shared<CompactMemoryView>(model);
}

BYTE* CompactMemoryLocator::remapView(UInt64 fileOffset, UInt64 count) {
    CompactMemoryModel& model = attachedModel();
    // Null means that the file does not hold the range; callers decide whether that is an error.
    if (!model.holds(fileOffset, count)) return nullptr;
    const UInt64 alignment = CompactMemoryModel::viewAlignment();
    const auto roundUp = [=](UInt64 size) { return (size + alignment - 1) / alignment * alignment; };
    // A window starts at a multiple of the alignment. If that is 65,536, a range of 10,000 bytes
    // at 70,000 has a lead of 4,464 and needs 14,464, rounded up to 65,536.
    const UInt64 lead = fileOffset % alignment;
    // At least one byte, since an empty range at an aligned offset would otherwise ask for a
    // window of size 0.
    const UInt64 need = roundUp(lead + std::max(count, 1ull));
    UInt64 wanted = need;
    // Reading in random order would pay for a new mapping at nearly every block. So each step back doubles
    // the window, until it covers the file; a walk in file order keeps its small one.
    if (m_view && fileOffset < m_view->window().fileOffset && model.mayEnlargeWindows())
        wanted = std::min(2 * m_view->window().size, roundUp(model.getMappingSize()));

    // Moving a window under another holder would let that one read or write somebody else's block.
    if (!m_view || !CompactMemoryView::hasOneHolder(m_view)) {
        // The new view starts at the size already reached, so the doubling is not lost when a
        // block holds the old one.
        if (m_view) wanted = std::max(wanted, m_view->window().size);
        m_view = std::make_shared<CompactMemoryView>(model);
    }
    m_view->reopenView(fileOffset - lead, need, wanted);
    return m_view->addressOf(fileOffset, count);
}

BYTE* CompactMemoryLocator::findRange(UInt64 fileOffset, UInt64 count) {
    acquireView();
    BYTE* const address = m_view->addressOf(fileOffset, count);
    return address ? address : remapView(fileOffset, count);
}

BYTE* CompactMemoryLocator::addressInView(UInt64 fileOffset, UInt64 count) {
    BYTE* const address = findRange(fileOffset, count);
    if (!address) throwBadBlock(fileOffset);
    return address;
}

BYTE* CompactMemoryLocator::findBlock(UInt64 fileOffset) {
    const BYTE* const start = findRange(fileOffset, CompactBlockLayout::LengthSize);
    // The length is mapped before these tests, but it is not used unless they pass.
    if (!start || fileOffset < CompactBlockLayout::FirstOffset ||
        fileOffset % CompactBlockLayout::Alignment != 0)
        return nullptr;
    // Copies the length out of the mapping, because the next search may move the window and leave
    // start invalid.
    const CompactBlockLayout layout = CompactBlockLayout::of(start);
    // The length may be damaged. This rejects sizes that reserveBlock could not have made, and
    // blocks that would run past the data.
    if (layout.extent() > UINT_MAX || !findRange(fileOffset, layout.length())) return nullptr;
    // Asks the view again instead of using start, for the same reason.
    return m_view->blockAddress(fileOffset);
}

BYTE* CompactMemoryLocator::locateBlock(UInt64 fileOffset) {
    BYTE* const address = findBlock(fileOffset);
    if (!address) throwBadBlock(fileOffset);
    return address;
}

// Looks only at the present window and never maps. Without a window the answer is yes, as nothing
// would have to be moved.
bool CompactMemoryLocator::canAccomodateBlock(UInt64 fileOffset) const {
    return !m_view || !m_view->window().address || m_view->blockAddress(fileOffset);
}

CompactMemoryBlock CompactMemoryLocator::blockAt(BYTE* address) const {
    return blockAt(address, CompactBlockLayout::of(address).payloadSize);
}

// Takes the length as an argument so that hasFlippedLength can try others than the stored one. The
// block shares the view; while it lives, remapView sees a second holder and leaves this window in
// place.
CompactMemoryBlock CompactMemoryLocator::blockAt(BYTE* address, UINT payloadSize) const {
    const CompactBlockLayout layout{payloadSize};
    return {address + layout.payloadOffset(), layout.payloadSize,
            reinterpret_cast<UINT*>(address + CompactBlockLayout::LengthSize), m_view};
}

ReservedBlock CompactMemoryLocator::reserveBlock(UINT payloadSize) {
    CompactMemoryModel& model = attachedModel();
    // For 10 bytes: 4 for the length, 4 for one checksum and 10 make 18, padded to 20. The test
    // below also makes the later conversion to UINT lossless.
    const UInt64 extent = CompactBlockLayout{payloadSize}.extent();
    if (extent > UINT_MAX) throwTooLarge(payloadSize, model);
    if (extent > SoftSizeLimit)
        dbgWarn(
            formatText("Unparsed element size %u is bigger than the soft limit %u", extent, SoftSizeLimit),
            DbgWarnSeverity::Info);

    const UInt64 offset = model.reserveFileSpace(UINT(extent));
    BYTE* const address = addressInView(offset, extent);
    // Only the length is written here. The caller must fill the payload and then call
    // writeChecksums, or getBlock will take the block for damaged.
    std::memcpy(address, &payloadSize, sizeof payloadSize);
    ReservedBlock reserved = {{}, blockAt(address)};
    reserved.pointer.setCompactAddress(model.accumulatorIndex(), offset);
    return reserved;
}

void CompactMemoryLocator::writeChecksums(ReservedBlock& reserved) {
    // The locator may have been given another model, or none, while the block was filled.
    const bool isTested =
        isTestMode() && m_model && reserved.block.view() && reserved.block.view()->belongsTo(*m_model);
    for (UINT i = 0; i < chunkCount(reserved.block); ++i) {
        const Chunk chunk = chunkOf(reserved.block, i);
        chunk.storedChecksum = chunk.computeChecksum();
        // Damage comes after the checksum is stored, so that the checksum still describes the good
        // bytes.
        if (isTested) m_damageLog.damage(chunk.bytes);
    }
    // Called for its effect: in test mode it has to find the damage just made and repair it before
    // anybody uses the block.
    if (isTested) getBlock(reserved.pointer);
}

ReservedBlock CompactMemoryLocator::storeFile(CFile& file) {
    const UInt64 length = file.GetLength();
    if (length > UINT_MAX) throwTooLarge(length, attachedModel());
    // A length that fits in a UINT can still be refused here, once the checksums and padding are
    // added.
    ReservedBlock reserved = reserveBlock(UINT(length));
    file.SeekToBegin();
    // Reads straight into the mapped block. A file that became shorter in the meantime is an
    // error, since the stored length would be wrong.
    if (readFully(file, reserved.block.buffer(), UINT(length)) != length)
        AfxThrowFileException(CFileException::endOfFile, -1, file.GetFilePath());
    writeChecksums(reserved);
    return reserved;
}

// Whether the data ends here, or an intact block begins. Empty blocks prove nothing: they are just zeros.
bool CompactMemoryLocator::isBlockBoundary(UInt64 fileOffset) const {
    constexpr UInt64 ZerosThatPassForTheEnd = 4096;
    // A separate locator looks ahead, so that the view of this one stays where it is.
    CompactMemoryLocator probe;
    probe.attach(m_model);
    // Goes on by 4 bytes because an empty block is just its length of 0. That makes at most 1,024
    // steps.
    for (UInt64 offset = fileOffset; offset < fileOffset + ZerosThatPassForTheEnd;
         offset += CompactBlockLayout::LengthSize) {
        if (!m_model->holds(offset, CompactBlockLayout::LengthSize)) return true;
        BYTE* const address = probe.findBlock(offset);
        if (!address) return false;
        // The first block with a payload decides: its checksums either confirm the boundary or
        // refute it.
        if (const CompactMemoryBlock block = probe.blockAt(address); block.size() > 0) return isIntact(block);
    }
    return m_model->isReadOnly(); // the end of a foreign file's data is not known
}

// Whether the block would be intact if one bit of its length were different. Adler-32 is weak enough for a
// flip in the length to pass for one in the payload and the reverse, so what follows the payload must agree
// too.
bool CompactMemoryLocator::hasFlippedLength(UInt64 fileOffset, UINT storedLength) const {
    CompactMemoryLocator probe;
    probe.attach(m_model);
    // Tries each of the 32 bits; the shift finally gives 0 and ends the loop. A stored length of
    // 100 is tried as 101, 102, 96 and so on.
    for (UINT bit = 1; bit != 0; bit <<= 1) {
        const CompactBlockLayout layout{storedLength ^ bit};
        if (layout.payloadSize == 0) continue; // has no checksum that could confirm it
        // The range includes the padding, which is examined below.
        BYTE* const address = probe.findRange(fileOffset, layout.extent());
        if (!address || !isIntact(probe.blockAt(address, layout.payloadSize))) continue;
        const bool isPadded =
            std::all_of(address + layout.length(), address + layout.extent(), std::logical_not());
        if (isPadded && isBlockBoundary(fileOffset + layout.extent())) return true;
    }
    return false;
}

void CompactMemoryLocator::repair(const CompactMemoryBlock& block, UInt64 fileOffset) {
    std::vector<Adler32::Correction> corrections(chunkCount(block));
    {
        // The lock covers the examination and the changes. The outcomes are kept and reported
        // after it is released.
        const auto lock = m_model->lockForRepair();
        // With a wrong length or pointer, the checksums fail too, and "repairs" would damage other blocks.
        if (!isTestMode() && hasFlippedLength(fileOffset, block.size())) throwBadBlock(fileOffset);
        // If some chunk cannot be corrected, the length is believed only when another block or the
        // end of the data follows it. Otherwise nothing is changed and the read fails.
        if (!isRepairable(block) && !isBlockBoundary(fileOffset + CompactBlockLayout{block.size()}.extent()))
            throwBadBlock(fileOffset);
        for (UINT i = 0; i < corrections.size(); ++i) {
            const Chunk chunk = chunkOf(block, i);
            Adler32::checkAndRepair(&chunk.storedChecksum, chunk.bytes.data(), chunk.size(), &corrections[i]);
        }
    }
    for (const Adler32::Correction& correction : corrections) {
        switch (correction.outcome) {
        // Also the outcome for intact chunks beside a damaged one, as all chunks of the block are
        // checked.
        case Adler32::Outcome::Matched:
            break;
        case Adler32::Outcome::RepairedData:
            if (isTestMode())
                m_damageLog.noteRepair(correction);
            else
                dbgWarn("Hooray, checksums fixed the temporary file");
            break;
        case Adler32::Outcome::RepairedChecksum:
            dbgWarn("Checksum in the temporary file fixed itself, but not data");
            break;
        // This is a warning and no exception: the length was confirmed, and getBlock goes on to
        // return the block.
        case Adler32::Outcome::NotRepaired:
            dbgWarn("Unfixable corruption in the temporary file");
            break;
        }
    }
}

CompactMemoryBlock CompactMemoryLocator::getBlock(const CompactMemoryGenericPointer& pointer) {
    const UInt64 offset = pointer.getFileOffset();
    // An offset means something only in its own model; in another it could hit the middle of a
    // block.
    if (pointer.accumulatorIndex() != attachedModel().accumulatorIndex()) throwBadBlock(offset);
    // A null pointer has offset 0, below the first block, and so ends in the exception for a bad
    // block.
    CompactMemoryBlock block = blockAt(locateBlock(offset));
    // Repairs happen in the mapping that the block points to, so it need not be located again.
    if (!isIntact(block)) repair(block, offset);
    return block;
}

void CompactMemoryLocator::freeBlock(CompactMemoryGenericPointer& pointer) {
    if (pointer.getFileOffset() == 0) return;
    // The space is not reused, so this is only bookkeeping. Test mode reads the block once more,
    // which also verifies it; otherwise the file is not touched. If that read throws, the pointer
    // keeps its value.
    attachedModel().countFreedBlock(isTestMode() ? CompactBlockLayout{getBlock(pointer).size()}.extent() : 0);
    pointer.detachFromReusable();
}
