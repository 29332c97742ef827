// The process-wide choice of compression method and levels, and the journal directive that changes it.
#pragma once

#include "Bedrock/Journal/Records/JournalDataClass.h"
#include "Bedrock/Journal/Records/JournalDataKinds.h"

// Only GZ is supported.
enum class CompressionKind : std::uint8_t { GZ, BZ, LZO1X };
constexpr int CompressionKindCount = 3;

struct CompressionParameters {
    CompressionKind defaultKind = CompressionKind::GZ;
    std::uint8_t strongLevel = 6;
    std::uint8_t normalLevel = 3;
    std::uint8_t unused = 0; // an atomic with a gap has no constant initialiser

    static CompressionParameters current(); // thread-safe
};

// Its value has the decimal digits 57KSN0: the default kind, the strong level and the normal level.
class JournalDataCompressParam final : public JournalDataInt {
public:
    explicit JournalDataCompressParam(int value = 570630) { m_int1 = value; }

    // A value of another form changes nothing.
    void executeDirective() override;
    JournalDataClass& getJournalDataClass() const override { return s_class; }

private:
    static JournalDataClass s_class;
};

// Counts of compressed files and of their engines, for diagnostics.
struct CompressDebugInfo {
    UINT CF = 0; // files
    UINT CE = 0; // engines
    UINT enginesByKind[CompressionKindCount] = {};

    bool operator==(const CompressDebugInfo& other) const; // compares the engines only
    AString format() const; // "CF = 2; CE = 3 != 2 = 1 + 1 + 0 = GZ + BZ + LZO1X"
};
