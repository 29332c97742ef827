/*
 * Sends ICMP echo requests one at a time and averages the time and the hop limit of what comes
 * back. For each attempt `ping()` empties the socket, builds a message with its checksum, sends it
 * and waits in `awaitReply()`. The address family of the host selects the message types and the
 * filler.
 */
#include "Bedrock/Storage/System/WSPing.h"

#include "Platform/Network/IcmpSocket.h"
#include "Platform/Values/Calendar.h"

#include <cstring>
#include <thread>
#include <unistd.h>

namespace {

using platform::IcmpSocket;

// An echo message, followed by its payload. Numbers are little-endian: the host only sends them back.
struct EchoHeader {
    BYTE type;
    BYTE code = 0;
    WORD checksum = 0;
    WORD identifier;
    WORD sequence;
};
// The header is copied into the message byte for byte, so padding would shift the fields.
static_assert(sizeof(EchoHeader) == 8);

struct Protocol {
    BYTE request, reply, filler;
};
constexpr Protocol ipv4 = {.request = 8, .reply = 0, .filler = '$'};
constexpr Protocol ipv6 = {.request = 128, .reply = 129, .filler = '&'};

constexpr int defaultTtl = 128;

std::vector<BYTE> makeEchoRequest(const Protocol& protocol, int dataSize) {
    EchoHeader header = {
        .type = protocol.request, .identifier = WORD(getpid()), .sequence = WORD(GetTickCount())};
    std::vector<BYTE> message(sizeof header + std::size_t(dataSize), protocol.filler);
    std::memcpy(message.data(), &header, sizeof header);
    // The checksum covers its own field, which must still be zero here; only then is the header
    // copied again with the result.
    header.checksum = WSPing::calculateChecksum(message);
    std::memcpy(message.data(), &header, sizeof header);
    return message;
}

// Passes over requests: a raw socket also delivers our own when the host is this computer.
IcmpSocket::Wait awaitReply(IcmpSocket& socket, const Protocol& protocol, DWORD timeout,
                            IcmpSocket::Received& reply) {
    const DWORD start = GetTickCount();
    // The unsigned difference stays right when the tick count wraps around, and the condition
    // keeps `timeout - waited` from going below zero. A timeout of 0 still looks once.
    for (DWORD waited = 0; waited <= timeout; waited = GetTickCount() - start) {
        const IcmpSocket::Wait result = socket.receive(timeout - waited, reply);
        const bool isReply = result == IcmpSocket::Wait::Received && reply.message[0] != protocol.request;
        if (isReply || result == IcmpSocket::Wait::Failed) return result;
    }
    return IcmpSocket::Wait::Nothing;
}

} // namespace

WORD WSPing::calculateChecksum(std::span<const BYTE> message) {
    UInt64 sum = 0;
    // Bytes at odd positions are the high halves, and a last single byte counts as a low half. The
    // carries are then folded back in: FF FF 02 00 sums to 0x10001, folds to 0x0002 and gives
    // 0xFFFD.
    for (std::size_t i = 0; i < message.size(); ++i) sum += UInt64(message[i]) << (i % 2 * 8);
    while (sum >> 16) sum = (sum & 0xFFFF) + (sum >> 16);
    return WORD(~sum);
}

bool WSPing::ping(int count, DWORD timeoutMilliseconds) {
    // Checked first, because a negative size would become a huge one when the message is
    // allocated.
    if (m_dataSize < 0 || m_dataSize > LargestDataSize) return false;
    const std::optional<platform::HostAddress> host = platform::HostAddress::resolve(m_destination);
    if (!host) return false;
    IcmpSocket socket(*host, defaultTtl);
    if (!socket.isOpen()) return false;
    const Protocol& protocol = host->isIPv6() ? ipv6 : ipv4;

    Int64 latencySum = 0, ttlSum = 0, replies = 0;
    for (int attempt = 0; attempt < count; ++attempt) {
        IcmpSocket::Received reply;
        if (attempt > 0) std::this_thread::sleep_for(std::chrono::seconds(1));
        while (socket.receive(0, reply) == IcmpSocket::Wait::Received) {} // late replies to earlier requests
        const std::vector<BYTE> request = makeEchoRequest(protocol, m_dataSize);
        const DWORD sent = GetTickCount();
        if (!socket.send(request)) return false;
        const IcmpSocket::Wait result = awaitReply(socket, protocol, timeoutMilliseconds, reply);
        if (result == IcmpSocket::Wait::Failed) return false;
        // An unanswered request does not end the run and is left out of the averages.
        if (result == IcmpSocket::Wait::Nothing) continue;
        const bool isEcho = reply.message[0] == protocol.reply && reply.message.size() == request.size();
        latencySum += (GetTickCount() - sent) / 2;
        // Hop limits of 64 and one malformed reply average to (64 - 1) / 2 = 31.
        ttlSum += isEcho ? reply.hopLimit : -1;
        ++replies;
    }
    // Also guards the divisions below, for instance when `count` is 0.
    if (replies == 0) return false;
    m_ttl = int(ttlSum / replies);
    m_latency = int(latencySum / replies);
    return true;
}
