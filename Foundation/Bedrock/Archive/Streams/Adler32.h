// The Adler-32 checksum (RFC 1950), and the repair of one flipped bit in a block or in its stored checksum.
#pragma once

#include <cstdint>

class Adler32 {
public:
    static constexpr std::uint32_t Initial = 1; // the checksum of no bytes

    enum class Outcome : std::int32_t {
        Matched = 0,
        RepairedData = 1,
        RepairedChecksum = 2,
        NotRepaired = 3
    };

    struct Correction {
        std::uint32_t index = 0; // of the damaged byte; the length of the data if the checksum is damaged
        std::uint32_t mask = 0;  // the bit to flip in that byte or in the checksum; 0 if none was found
        bool bitValue = false;   // what a data bit was before the damage
        Outcome outcome = Outcome::Matched;
    };

    // Returns `adler` continued over the bytes, or `Initial` for null data.
    static std::uint32_t accumulate(std::uint32_t adler, const void* data, std::uint32_t length);

    // Fills index, mask and bit value if exactly one flipped bit explains the difference, else clears them.
    // A bit can always be located in blocks of up to 65,520 bytes.
    static void findCorrection(std::uint32_t stored, std::uint32_t computed, std::uint32_t length,
                               Correction* correction);

    // Checks the bytes and repairs one bit, in them or in `*stored`. Several flipped bits usually give
    // NotRepaired, but an unlucky pattern is taken for one bit elsewhere.
    static void checkAndRepair(std::uint32_t* stored, void* data, std::uint32_t length,
                               Correction* correction);
};
