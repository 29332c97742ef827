/*
 * Locates one flipped bit by comparing the two 16-bit halves of the stored and the computed
 * checksum, and flips it back. The low half sums the bytes and so gives the bit's value; the high
 * half weights each byte by its distance from the end and so gives its place. `checkAndRepair`
 * computes the checksum, lets `findCorrection` describe the damage, and hands that to `repair`,
 * which alone changes the data or the stored checksum.
 */
#include "Bedrock/Archive/Streams/Adler32.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <bit>
#include <cstdlib>
#include <libdeflate.h>

namespace {

constexpr Int64 Modulus = 65521;

bool isBitOfByte(Int64 value) { return value > 0 && value <= 128 && std::has_single_bit(UInt64(value)); }

// A flipped bit of value d in byte k changes the low sum by d and the high sum by d * (length - k).
void locateDataBit(Int64 lowLoss, Int64 highLoss, std::uint32_t length, Adler32::Correction& correction) {
    bool wasSet = lowLoss > 0;
    Int64 bit = std::abs(lowLoss);
    if (!isBitOfByte(bit)) { // the sum may have wrapped
        // Losing a bit of value 4 usually gives a loss of 4. If only the stored sum had passed the
        // modulus, say 2 against 65519, the loss is -65517: 65521 - 65517 is 4 again, but the sign
        // is reversed.
        bit = Modulus - bit;
        wasSet = !wasSet;
    }
    if (!isBitOfByte(bit)) return;

    // The modulus is odd and `bit` a power of two, so fewer than `bit` additions reach a multiple.
    // Value 128 at distance 1000 gives 128000 % 65521 = 62479; one addition restores 128000, and
    // the division yields 1000.
    Int64 product = ((wasSet ? highLoss : -highLoss) % Modulus + Modulus) % Modulus;
    while (product % bit != 0) product += Modulus;
    const Int64 distanceFromEnd = product / bit;
    if (distanceFromEnd == 0 || distanceFromEnd > length) return;
    if (distanceFromEnd + Modulus <= length)
        return dbgWarn("Message is too long for one-bit correction with adler32");

    correction.index = std::uint32_t(length - distanceFromEnd);
    correction.mask = std::uint32_t(bit);
    correction.bitValue = wasSet;
}

Adler32::Outcome repair(std::uint32_t& stored, BYTE* data, std::uint32_t length,
                        const Adler32::Correction& correction) {
    if (correction.mask == 0) return Adler32::Outcome::NotRepaired;
    if (correction.index == length) {
        stored ^= correction.mask;
        return Adler32::Outcome::RepairedChecksum;
    }
    BYTE& byte = data[correction.index];
    if (bool(byte & correction.mask) == correction.bitValue) {
        dbgWarn("Adler correction finds the bad bit corrected already?\?");
        return Adler32::Outcome::NotRepaired;
    }
    byte ^= BYTE(correction.mask);
    return Adler32::Outcome::RepairedData;
}

} // namespace

std::uint32_t Adler32::accumulate(std::uint32_t adler, const void* data, std::uint32_t length) {
    if (!data) return Initial;
    return length == 0 ? adler : libdeflate_adler32(adler, data, length);
}

void Adler32::findCorrection(std::uint32_t stored, std::uint32_t computed, std::uint32_t length,
                             Correction* correction) {
    *correction = {.outcome = correction->outcome};
    const Int64 lowLoss = Int64(stored & 0xFFFF) - (computed & 0xFFFF);
    const Int64 highLoss = Int64(stored >> 16) - (computed >> 16);
    // A flipped checksum bit changes one half only, so two differing halves point to the data.
    if (lowLoss != 0 && highLoss != 0) return locateDataBit(lowLoss, highLoss, length, *correction);

    // In a block this long, a bit that lies a multiple of the modulus from the end changes only the low sum.
    if (lowLoss != 0 && length >= Modulus)
        return dbgWarn("Ambiguous case for one-bit correction with adler32");
    if (!std::has_single_bit(stored ^ computed)) return;
    correction->index = length;
    correction->mask = stored ^ computed;
}

void Adler32::checkAndRepair(std::uint32_t* stored, void* data, std::uint32_t length,
                             Correction* correction) {
    const std::uint32_t computed = accumulate(Initial, data, length);
    *correction = {};
    if (computed == *stored) return;
    findCorrection(*stored, computed, length, correction);
    correction->outcome = repair(*stored, static_cast<BYTE*>(data), length, *correction);
}
