/*
 * Keeps a balance for each bit position: damage adds one, a noted repair takes one off, and a
 * balance still left at destruction is reported.
 */
#include "Bedrock/Mux/Compact/ErrorCorrectionTestLogger.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Mux/Compact/CompactBlockLayout.h"
#include "Platform/Base/IgnoreFailure.h"

#include <atomic>
#include <bit>

namespace {

constinit std::atomic<UINT> g_nextDamagedBit = 0; // threads may use a position twice, which does no harm

} // namespace

ErrorCorrectionTestLogger::~ErrorCorrectionTestLogger() {
    if (m_unrepaired.empty()) return;
    ignoreFailure([] { dbgWarn("ErrorCorrectionTestLogger: not all damage was correctly repaired"); });
}

void ErrorCorrectionTestLogger::count(UINT bit, int change) {
    const int unrepaired = m_unrepaired[bit] += change;
    if (unrepaired == 0) m_unrepaired.erase(bit);
    // Damage that merely raises a negative balance does not warn; the repair that caused it
    // already did.
    if (unrepaired < 0 && change < 0) dbgWarn("Incorrect error correction?");
}

void ErrorCorrectionTestLogger::damage(std::span<BYTE> chunk) {
    const UINT position = g_nextDamagedBit;
    const UINT bit = position % (8 * chunk.size());
    // A chunk too short for the position leaves it waiting: at 30, three bytes get bit 30 % 24 = 6
    // flipped, and 30 stays next.
    if (bit == position) g_nextDamagedBit = (position + 1) % (8 * CompactBlockLayout::ChunkSize);
    chunk[bit / 8] ^= BYTE(1 << bit % 8);
    count(bit, +1);
}

void ErrorCorrectionTestLogger::noteRepair(const Adler32::Correction& correction) {
    // Numbered as in damage(): byte 2 with mask 8 is bit 19.
    count(8 * correction.index + std::countr_zero(correction.mask), -1);
}
