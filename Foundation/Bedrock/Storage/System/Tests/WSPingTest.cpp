/*
 * Checks the checksum, the refusals and a real echo from this computer, which is skipped where the
 * system does not permit it.
 */
#include "Bedrock/Storage/System/WSPing.h"

#include "Platform/Network/IcmpSocket.h"

#include <gtest/gtest.h>

namespace {

TEST(WSPing, ComputesTheInternetChecksum) {
    // The words are 0x0100, 0x03F2, 0xF5F4 and 0xF7F6. Their sum 0x1F2DC folds to 0xF2DD, whose
    // complement is 0x0D22.
    const BYTE fromTheRfc[] = {0x00, 0x01, 0xF2, 0x03, 0xF4, 0xF5, 0xF6, 0xF7};
    EXPECT_EQ(WSPing::calculateChecksum(fromTheRfc), 0x0D22);
    EXPECT_EQ(WSPing::calculateChecksum(std::span(fromTheRfc, 3)), 0xFE0D);
}

TEST(WSPing, FailsWithoutARequestToSend) {
    EXPECT_FALSE(WSPing(u"", 8).ping(1, 10));
    EXPECT_FALSE(WSPing(u"127.0.0.1", -1).ping(1, 10));
    EXPECT_FALSE(WSPing(u"127.0.0.1", WSPing::LargestDataSize + 1).ping(1, 10));
    WSPing ping(u"127.0.0.1", 8);
    // Without a request there is no reply, and the averages stay at -1.
    EXPECT_FALSE(ping.ping(0, 10));
    EXPECT_EQ(ping.getLatency(), -1);
}

// One test for both, because a raw socket sees the replies that another test gets.
TEST(WSPing, ThisComputerReplies) {
    for (const TCHAR* address : {u"127.0.0.1", u"::1"}) {
        const auto host = platform::HostAddress::resolve(address);
        // Type 200 is neither request nor reply, so this tries out sending alone.
        const BYTE noEcho[8] = {200};
        if (!host || !platform::IcmpSocket(*host, 1).isOpen())
            GTEST_SKIP() << "no right to send ICMP messages";
        if (host->isIPv6() && !platform::IcmpSocket(*host, 1).send(noEcho))
            GTEST_SKIP() << "no IPv6 loopback";
        // An odd payload makes the checksum end on a half word.
        WSPing ping(address, 33);
        ASSERT_TRUE(ping.ping(1, 5000));
        EXPECT_GT(ping.getTtlValue(), 0);
        EXPECT_GE(ping.getLatency(), 0);
    }
}

} // namespace
