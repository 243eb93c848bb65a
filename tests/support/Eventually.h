#pragma once
#include <chrono>
#include <thread>

// Waits for what another thread is bound to do. The limit only keeps a failing test from hanging.
template <class Condition> bool Eventually(Condition holds) {
    const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (!holds()) {
        if (std::chrono::steady_clock::now() > limit) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    return true;
}
