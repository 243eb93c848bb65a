#pragma once
#include <cstdint>
#include <optional>
#include <span>

struct UdpEndpoint {
    static constexpr uint32_t kLoopback = 0x7F000001;

    uint32_t address = 0; // 10.0.0.1 is 0x0A000001; 0: any
    uint16_t port = 0;
    bool operator==(const UdpEndpoint&) const = default;
};

// An IPv4 datagram socket that never waits. Closed until Open succeeds; a closed one sends and
// receives nothing.
class UdpSocket {
public:
    struct Received {
        size_t length; // a longer datagram is cut to the buffer
        UdpEndpoint sender;
    };

    UdpSocket() = default;
    UdpSocket(const UdpSocket&) = delete;
    UdpSocket& operator=(const UdpSocket&) = delete;
    ~UdpSocket() { Close(); }

    bool Open();                 // closes a former socket
    bool Bind(UdpEndpoint here); // port 0: any free one
    void Close();
    bool IsOpen() const { return descriptor >= 0; }
    uint16_t Port() const;

    bool Send(UdpEndpoint to, std::span<const uint8_t> data) const;
    std::optional<Received> Receive(std::span<uint8_t> buffer) const; // nothing: no datagram waits

private:
    int descriptor = -1;
};
