#include "UdpSocket.h"
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>
#include <utility>

namespace {

struct SocketAddress {
    sockaddr_in internet{};
    socklen_t size = sizeof internet;

    explicit SocketAddress(UdpEndpoint endpoint = {}) {
        internet.sin_family = AF_INET;
        internet.sin_port = htons(endpoint.port);
        internet.sin_addr.s_addr = htonl(endpoint.address);
    }
    sockaddr* Generic() { return reinterpret_cast<sockaddr*>(&internet); }
    UdpEndpoint Endpoint() const {
        return {ntohl(internet.sin_addr.s_addr), ntohs(internet.sin_port)};
    }
};

} // namespace

bool UdpSocket::Open() {
    Close();
    descriptor = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    return IsOpen();
}

bool UdpSocket::Bind(UdpEndpoint here) {
    SocketAddress address(here);
    return IsOpen() && bind(descriptor, address.Generic(), address.size) == 0;
}

void UdpSocket::Close() {
    if (IsOpen()) close(std::exchange(descriptor, -1));
}

uint16_t UdpSocket::Port() const {
    SocketAddress address;
    if (IsOpen()) getsockname(descriptor, address.Generic(), &address.size);
    return address.Endpoint().port;
}

bool UdpSocket::Send(UdpEndpoint to, std::span<const uint8_t> data) const {
    SocketAddress address(to);
    return IsOpen() &&
           sendto(descriptor, data.data(), data.size(), 0, address.Generic(), address.size) >= 0;
}

std::optional<UdpSocket::Received> UdpSocket::Receive(std::span<uint8_t> buffer) const {
    if (!IsOpen()) return {};
    SocketAddress sender;
    const ssize_t length =
        recvfrom(descriptor, buffer.data(), buffer.size(), 0, sender.Generic(), &sender.size);
    if (length < 0) return {};
    return Received{size_t(length), sender.Endpoint()};
}
