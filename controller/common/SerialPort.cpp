#include "SerialPort.h"
#include "ControllerSettings.h"
#include <asm/termbits.h> // termios2, which takes any baud rate
#include <cerrno>
#include <fcntl.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <unistd.h>

using std::chrono::milliseconds;
using std::chrono::steady_clock;

std::filesystem::path SerialDevice(int portIndex) {
    return ControllerSettings().ReadString("SerialPorts", "Port" + std::to_string(portIndex + 1),
                                           "/dev/ttyS" + std::to_string(portIndex));
}

SerialPort::SerialPort(std::filesystem::path device, unsigned baud)
    : device(std::move(device)), baud(baud) {
    Open();
}

void SerialPort::Open() {
    handle = ::open(device.c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    if (handle < 0) return;
    termios2 line{};
    line.c_cflag = BOTHER | CS8 | CREAD | CLOCAL;
    line.c_ispeed = line.c_ospeed = baud;
    line.c_cc[VMIN] = 1;
    // no serial device: nothing is ever written to it
    if (::ioctl(handle, TCSETS2, &line) != 0) return Close();
    ::ioctl(handle, TIOCEXCL);
    ::ioctl(handle, TCFLSH, TCIOFLUSH);
}

void SerialPort::Close() {
    if (handle < 0) return;
    ::ioctl(handle, TIOCNXCL);
    ::close(std::exchange(handle, -1));
}

// Without a handle `poll` only lets the time pass.
template <class Move>
size_t SerialPort::Transfer(short event, size_t count, milliseconds timeout, Move move) {
    const auto deadline = steady_clock::now() + timeout;
    size_t done = 0;
    while (done < count) {
        pollfd wait{handle, event, 0};
        const milliseconds left = std::max(
            std::chrono::ceil<milliseconds>(deadline - steady_clock::now()), milliseconds(0));
        const int ready = ::poll(&wait, 1, int(left.count()));
        if (const ssize_t moved = ready > 0 ? move(done) : 0; moved > 0)
            done += size_t(moved);
        else if (ready > 0 && (moved == 0 || (errno != EAGAIN && errno != EINTR)))
            Close(); // unplugged
        else if (left.count() == 0)
            break;
    }
    return done;
}

size_t SerialPort::Write(std::span<const uint8_t> bytes, milliseconds timeout) {
    if (handle < 0) Open();
    if (handle < 0) return 0;
    return Transfer(POLLOUT, bytes.size(), timeout,
                    [&](size_t at) { return ::write(handle, &bytes[at], bytes.size() - at); });
}

size_t SerialPort::Read(std::span<uint8_t> bytes, milliseconds timeout) {
    return Transfer(POLLIN, bytes.size(), timeout,
                    [&](size_t at) { return ::read(handle, &bytes[at], bytes.size() - at); });
}

void SerialPort::DiscardReceived() {
    if (handle >= 0) ::ioctl(handle, TCFLSH, TCIFLUSH);
}
