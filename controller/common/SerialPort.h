#pragma once
#include <chrono>
#include <cstdint>
#include <filesystem>
#include <span>

// "controllers.ini" may name it: section "SerialPorts", key "Port1" for index 0. Else it is
// /dev/ttyS0 and so on.
std::filesystem::path SerialDevice(int portIndex);

// A raw line of 8 data bits, 1 stop bit, no parity and no flow control, which nobody else can open
// meanwhile. While the device is missing the line is silent; each Write tries for it again.
class SerialPort {
public:
    SerialPort(std::filesystem::path device, unsigned baud);
    ~SerialPort() { Close(); }
    SerialPort(const SerialPort&) = delete;
    SerialPort& operator=(const SerialPort&) = delete;

    // Both answer the number of bytes that went through in time.
    size_t Write(std::span<const uint8_t> bytes, std::chrono::milliseconds timeout);
    size_t Read(std::span<uint8_t> bytes, std::chrono::milliseconds timeout);
    void DiscardReceived();

private:
    void Open();
    void Close();
    template <class Move>
    size_t Transfer(short event, size_t count, std::chrono::milliseconds timeout, Move move);

    const std::filesystem::path device;
    const unsigned baud;
    int handle = -1;
};
