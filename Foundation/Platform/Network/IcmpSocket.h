// Exchanges ICMP messages with one host, over IPv4 or IPv6. It needs the right to open raw sockets, or else a
// group that the system allows to ping (net.ipv4.ping_group_range).
#pragma once

#include "Platform/Base/Types.h"

#include <optional>
#include <span>
#include <sys/socket.h>
#include <vector>

namespace platform {

struct HostAddress {
    static std::optional<HostAddress> resolve(const TCHAR* nameOrAddress);
    bool isIPv6() const { return address.ss_family == AF_INET6; }

    sockaddr_storage address;
    socklen_t size;
};

class IcmpSocket {
public:
    IcmpSocket(const HostAddress& host, int hopLimit);
    ~IcmpSocket();
    IcmpSocket(const IcmpSocket&) = delete;
    IcmpSocket& operator=(const IcmpSocket&) = delete;

    bool isOpen() const { return m_socket >= 0; }
    // The system fills in the checksum of an IPv6 message, since that depends on the route.
    bool send(std::span<const BYTE> message);

    struct Received {
        std::vector<BYTE> message; // without the IP header
        int hopLimit = -1;
    };
    enum class Wait { Received, Nothing, Failed };
    // Waits for one message. `Nothing` is a time-out, or something that did not come from the host.
    Wait receive(DWORD milliseconds, Received& received);

private:
    HostAddress m_host;
    int m_socket = -1;
    bool m_deliversIpHeader = false;
};

} // namespace platform
