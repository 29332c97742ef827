// For the debug mode TestCompactMemoryChecksums: flips bits on purpose, and warns unless exactly those are
// repaired.
#pragma once

#include "Bedrock/Archive/Streams/Adler32.h"
#include "Platform/Base/Types.h"

#include <map>
#include <span>

class ErrorCorrectionTestLogger {
public:
    ErrorCorrectionTestLogger() = default;
    ~ErrorCorrectionTestLogger();
    ErrorCorrectionTestLogger(const ErrorCorrectionTestLogger&) = delete;
    ErrorCorrectionTestLogger& operator=(const ErrorCorrectionTestLogger&) = delete;

    // Flips one bit of a chunk that is not empty. Over time the process tries every position.
    void damage(std::span<BYTE> chunk);
    void noteRepair(const Adler32::Correction& correction);

private:
    void count(UINT bit, int change);

    std::map<UINT, int> m_unrepaired; // by the bit's position in its chunk; no entry is 0
};
