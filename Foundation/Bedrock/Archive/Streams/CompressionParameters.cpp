/*
 * Keeps the process-wide compression method and levels in a single atomic value, which a journal
 * directive replaces as a whole. A thread that reads it while a directive runs therefore gets a
 * kind and levels that belong together. The engine counts for diagnostics are compared and
 * formatted here as well.
 */
#include "Bedrock/Archive/Streams/CompressionParameters.h"

#include "Bedrock/Diagnostics/Reports/FYI.h"

#include <algorithm>
#include <atomic>

namespace {

constinit std::atomic<CompressionParameters> g_parameters = CompressionParameters();

} // namespace

CompressionParameters CompressionParameters::current() { return g_parameters; }

JournalDataClass JournalDataCompressParam::s_class(newJournalData<JournalDataCompressParam>,
                                                   "ZPWCompressParams", "1.532", /*isBlocking=*/true,
                                                   /*isDirective=*/true,
                                                   /*thirdFlag=*/true);

void JournalDataCompressParam::executeDirective() {
    FYI::fyiComment(
        "The support of zero-compression had ever been implemented in Perforce change 182287 and 182361.");
    // For 570630 the divisions leave 570, 5706 and 57063, whose last digits are kind 0 (GZ),
    // strong level 6 and normal level 3.
    const int kind = m_int1 / 1000 % 10;
    const int strong = m_int1 / 100 % 10;
    const int normal = m_int1 / 10 % 10;
    // Comparing the whole quotient with 57 also turns away negative values and those with more
    // digits.
    if (m_int1 / 10000 != 57 || kind >= CompressionKindCount || strong == 0 || normal == 0 ||
        m_int1 % 10 != 0)
        return;
    g_parameters = {CompressionKind(kind), std::uint8_t(strong), std::uint8_t(normal)};
}

bool CompressDebugInfo::operator==(const CompressDebugInfo& other) const {
    return CE == other.CE && std::ranges::equal(enginesByKind, other.enginesByKind);
}

AString CompressDebugInfo::format() const {
    const auto [gz, bz, lzo] = enginesByKind;
    const UINT sum = gz + bz + lzo;
    return formatText("CF = %d; CE = %d %s %d = %s = %s", CF, CE, CE == sum ? "==" : "!=", sum,
                      formatText("%d + %d + %d", gz, bz, lzo), "GZ + BZ + LZO1X");
}
