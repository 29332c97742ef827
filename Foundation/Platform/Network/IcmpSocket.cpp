#include "Platform/Network/IcmpSocket.h"

#include "Platform/Base/Utf8.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <netdb.h>
#include <netinet/in.h>
#include <poll.h>
#include <unistd.h>

namespace platform {

namespace {

bool isSameHost(const sockaddr_storage& a, const sockaddr_storage& b) {
    if (a.ss_family != b.ss_family) return false;
    if (a.ss_family == AF_INET)
        return reinterpret_cast<const sockaddr_in&>(a).sin_addr.s_addr ==
               reinterpret_cast<const sockaddr_in&>(b).sin_addr.s_addr;
    return IN6_ARE_ADDR_EQUAL(&reinterpret_cast<const sockaddr_in6&>(a).sin6_addr,
                              &reinterpret_cast<const sockaddr_in6&>(b).sin6_addr);
}

int hopLimitOf(msghdr& header) {
    int limit = -1;
    for (cmsghdr* item = CMSG_FIRSTHDR(&header); item; item = CMSG_NXTHDR(&header, item))
        if ((item->cmsg_level == IPPROTO_IP && item->cmsg_type == IP_TTL) ||
            (item->cmsg_level == IPPROTO_IPV6 && item->cmsg_type == IPV6_HOPLIMIT))
            std::memcpy(&limit, CMSG_DATA(item), sizeof limit);
    return limit;
}

} // namespace

std::optional<HostAddress> HostAddress::resolve(const TCHAR* nameOrAddress) {
    const std::string name = utf8(nameOrAddress);
    const addrinfo hints = {};
    addrinfo* found = nullptr;
    if (name.empty() || name.size() > 255 || getaddrinfo(name.c_str(), "0", &hints, &found) != 0) return {};
    HostAddress host = {{}, std::min<socklen_t>(found->ai_addrlen, sizeof(sockaddr_storage))};
    std::memcpy(&host.address, found->ai_addr, host.size);
    freeaddrinfo(found);
    if (host.address.ss_family != AF_INET && !host.isIPv6()) return {};
    return host;
}

IcmpSocket::IcmpSocket(const HostAddress& host, int hopLimit) : m_host(host) {
    const bool isIPv6 = host.isIPv6();
    const int protocol = isIPv6 ? int(IPPROTO_ICMPV6) : int(IPPROTO_ICMP);
    m_socket = socket(host.address.ss_family, SOCK_RAW | SOCK_CLOEXEC, protocol);
    m_deliversIpHeader = isOpen() && !isIPv6;
    if (!isOpen()) m_socket = socket(host.address.ss_family, SOCK_DGRAM | SOCK_CLOEXEC, protocol);
    if (!isOpen()) return;
    const int level = isIPv6 ? IPPROTO_IPV6 : IPPROTO_IP;
    const int on = 1;
    setsockopt(m_socket, level, isIPv6 ? IPV6_UNICAST_HOPS : IP_TTL, &hopLimit, sizeof hopLimit);
    setsockopt(m_socket, level, isIPv6 ? IPV6_RECVHOPLIMIT : IP_RECVTTL, &on, sizeof on);
}

IcmpSocket::~IcmpSocket() {
    if (isOpen()) close(m_socket);
}

bool IcmpSocket::send(std::span<const BYTE> message) {
    const auto* const address = reinterpret_cast<const sockaddr*>(&m_host.address);
    return sendto(m_socket, message.data(), message.size(), 0, address, m_host.size) >= 0;
}

IcmpSocket::Wait IcmpSocket::receive(DWORD milliseconds, Received& received) {
    pollfd waited = {m_socket, POLLIN, 0};
    const int ready = poll(&waited, 1, int(std::min<DWORD>(milliseconds, INT32_MAX)));
    if (ready <= 0) return ready == 0 || errno == EINTR ? Wait::Nothing : Wait::Failed;

    std::vector<BYTE> packet(65536);
    sockaddr_storage sender = {};
    iovec data = {packet.data(), packet.size()};
    alignas(cmsghdr) char control[64];
    msghdr header = {&sender, sizeof sender, &data, 1, control, sizeof control, 0};
    const ssize_t size = recvmsg(m_socket, &header, MSG_DONTWAIT);
    const ssize_t start = m_deliversIpHeader ? (packet[0] & 0x0F) * 4 : 0;
    if (size <= start || !isSameHost(sender, m_host.address)) return Wait::Nothing;
    received = {{packet.begin() + start, packet.begin() + size}, hopLimitOf(header)};
    return Wait::Received;
}

} // namespace platform
