#pragma once
#include "ControllerRig.h"
#include "io/IoFunctions.h"
#include <gtest/gtest.h>

namespace caldrin {

// A controller as seen from the street and the cabinet. By default channels 1-8 are the phases,
// 9-12 the overlaps and 13-16 the walks of phases 2, 4, 6 and 8.
class IntersectionRig : public testing::Test, public ControllerRig {
protected:
    enum Colour { kDark = 0, kRed = 1, kYellow = 2, kGreen = 4 };

    void Call(int phase, bool on) { Detector(8 * (phase - 1) + 1, on); }
    void Push(int button) {
        PedButton(button, true);
        Ticks(2);
        PedButton(button, false);
    }
    void Pin(int pin, bool on) {
        uint8_t& byte = c.state.instance.ioInputBytes[(pin - 1) / 8];
        byte = uint8_t((byte & ~(1 << (pin - 1) % 8)) | on << (pin - 1) % 8);
    }
    // Through the pin that has this function, or else a spare one that is given it.
    void Input(int function, bool on) {
        auto& map = work.io.maps.inputType2;
        uint16_t* pin = std::ranges::find(map, function);
        if (pin == std::end(map)) *(pin = std::ranges::find(map, 0)) = uint16_t(function);
        Pin(int(pin - map) + 1, on);
    }
    bool Output(int function) { return OutputOn(work, function); }

    int Until(int channel, int colour) {
        return TicksUntil([&] { return Channel(channel) == colour; });
    }
    std::string Greens() {
        std::string greens;
        for (int phase = 1; phase <= 8; ++phase)
            if (Channel(phase) == kGreen) greens += std::to_string(phase);
        return greens;
    }
    bool Reaches(const std::string& greens) {
        return TicksUntil([&] { return Greens() == greens; }, 600) >= 0;
    }
    std::string GreensDuring(int seconds) { // each new set of greens
        std::string order, last = Greens();
        for (int tick = 0; tick < 10 * seconds; ++tick) {
            Ticks(1);
            if (Greens() != std::exchange(last, Greens()) && !last.empty()) order += last + ' ';
        }
        return order;
    }

    void RestOnMainStreet(const Edit& edit = {}) {
        Start(edit);
        Seconds(150);
        ASSERT_EQ(Greens(), "26");
    }
};

} // namespace caldrin
