// Measures whether a host responds to ICMP echo requests, and how fast. See Platform/Network/IcmpSocket.h for
// the rights that it needs.
#pragma once

#include "Bedrock/Core/Text/AString.h"

#include <span>

class WSPing {
public:
    static constexpr int LargestDataSize = 65'507;

    // `destination` is a host name or an IPv4 or IPv6 address; `dataSize` the bytes of payload in a request.
    WSPing(const AString& destination, int dataSize) : m_destination(destination), m_dataSize(dataSize) {}

    void setDestination(const AString& destination) { m_destination = destination; }
    void setDataSize(int dataSize) { m_dataSize = dataSize; }

    // Sends `count` requests one second apart and waits for each reply, so it blocks. Returns true when all
    // were sent and at least one was answered; only then do the averages change.
    bool ping(int count, DWORD timeoutMilliseconds);
    // Averages of the last successful run, -1 before.
    int getLatency() const { return m_latency; } // half the round trip, in milliseconds
    int getTtlValue() const { return m_ttl; }    // a malformed reply counts with -1

    // The Internet checksum of RFC 1071, over 16-bit words as they lie in memory.
    static WORD calculateChecksum(std::span<const BYTE> message);

private:
    AString m_destination;
    int m_dataSize;
    int m_ttl = -1;
    int m_latency = -1;
};
