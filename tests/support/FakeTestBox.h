#pragma once
#include "ControllerSettings.h"
#include "Eventually.h"
#include <fcntl.h>
#include <map>
#include <mutex>
#include <unistd.h>
#include <utility>

// A test box at the far end of a pseudo-terminal, which the test's own settings make serial port
// `port`.
class FakeTestBox {
public:
    using Bytes = std::vector<uint8_t>;
    using Bits = std::map<int, uint8_t>; // the bytes of an image that are not 0

    explicit FakeTestBox(int port)
        : master(::posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC)) {
        ::unlockpt(master);
        const std::filesystem::path device =
            ControllerSettings().FileName().parent_path() / ("port" + std::to_string(port));
        ControllerSettings().WriteString("SerialPorts", "Port" + std::to_string(port),
                                         device.string());
        std::filesystem::remove(device);
        std::filesystem::create_symlink(::ptsname(master), device);
        link = device;
    }
    ~FakeTestBox() {
        answering = {};
        std::filesystem::remove(link); // the terminal's name may soon be somebody else's
        ::close(master);
    }

    static Bytes Frame(Bytes start, size_t imageSize, const Bits& bits) {
        const size_t image = start.size();
        start.resize(image + imageSize);
        for (const auto& [byte, value] : bits) start.at(image + byte) = value;
        return start;
    }
    static Bytes Calls(const Bits& pins) { return Frame({0xFF, 1}, 28, pins); }
    static Bytes Lamps(const Bits& pins) { return Frame({0xFF}, 14, pins); }

    // Step by step
    Bytes NextFrame() {
        Bytes frame;
        Eventually([&] { return TakeFrame(frame); });
        return frame;
    }
    void Send(const Bytes& bytes) { (void)!::write(master, bytes.data(), bytes.size()); }

    // Or by itself: from now on it answers every frame with these lamps.
    void Show(const Bits& pins) {
        const std::lock_guard hold(lock);
        lamps = Lamps(pins);
        if (!answering.joinable())
            answering = std::jthread([this](std::stop_token stop) { Answer(stop); });
    }
    Bytes LastFrame() {
        const std::lock_guard hold(lock);
        return lastFrame;
    }

    const int master;

private:
    bool TakeFrame(Bytes& frame) {
        uint8_t byte;
        const auto length = [this] { return received.size() > 1 && received[1] == 0 ? 21u : 30u; };
        while (received.size() < length() && ::read(master, &byte, 1) == 1)
            received.push_back(byte);
        if (received.size() < length()) return false;
        frame = std::exchange(received, {});
        return true;
    }
    void Answer(const std::stop_token& stop) {
        for (; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(1))) {
            const std::lock_guard hold(lock);
            if (TakeFrame(lastFrame)) Send(lamps);
        }
    }

    std::filesystem::path link;
    Bytes received, lamps, lastFrame;
    std::mutex lock;
    std::jthread answering;
};
