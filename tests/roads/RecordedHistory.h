#pragma once
#include "PonHistoryUnit.h"
#include <vector>

struct RecordedHistory : TTrafHistoryManager {
    void AddRecord0(const void* bytes, int length) override {
        const auto* from = static_cast<const uint8_t*>(bytes);
        all.emplace_back(from, from + length);
    }
    std::vector<std::vector<uint8_t>> all;
};
