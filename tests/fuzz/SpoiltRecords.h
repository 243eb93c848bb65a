#pragma once
#include "PonNodeUnit.h"
#include <QByteArray>
#include <random>

struct RecordKind {
    eObjType type;
    int size, used; // bytes of its block, and those of them that hold values
};
constexpr RecordKind kKinds[] = {
    {OT_NET, 2504, 1600}, {OT_NODE, 424, 116}, {OT_BEND, 424, 116},     {OT_SIGNAL, 424, 116},
    {OT_UNSIG, 424, 116}, {OT_APP, 524, 428},  {OT_APP, 524, 230},      {OT_LG, 640, 612},
    {OT_LG, 640, 410},    {OT_PHASE, 126, 58}, {OT_TIME_PLAN, 996, 996}};

template <typename Number> std::string BytesOf(Number value) {
    return {reinterpret_cast<const char*>(&value), sizeof value};
}

struct Spoil {
    std::size_t at, length;
    std::string bytes, description;
};

// Values inside the valid records of a network file
inline std::vector<Spoil> ChooseSpoils(const std::string& file, unsigned seed) {
    std::mt19937 random(seed);
    const auto pick = [&](std::size_t count) { return random() % count; };
    const std::string values[] = {
        BytesOf<int32_t>(0),         BytesOf<int32_t>(-1),  BytesOf<int32_t>(1),
        BytesOf(INT32_MAX),          BytesOf(INT32_MIN),    BytesOf<int32_t>(4'450'000),
        BytesOf<int32_t>(40'000),    BytesOf<int32_t>(9),   BytesOf<int32_t>(0x7FFFFFF),
        BytesOf<int16_t>(0),         BytesOf<int16_t>(-1),  BytesOf<int16_t>(32767),
        BytesOf<int16_t>(-32768),    BytesOf<int16_t>(33),  BytesOf<int16_t>(3),
        BytesOf<int32_t>(0x4000000), BytesOf(std::nan("")), BytesOf(1e300),
        BytesOf(std::nanf(""))};
    std::vector<Spoil> spoils;
    for (std::size_t count = 10 + pick(60); spoils.size() < count;) {
        const RecordKind& kind = kKinds[pick(std::size(kKinds))];
        const std::string header =
            BytesOf<uint8_t>(kind.type) + BytesOf(static_cast<int16_t>(kind.size));
        std::size_t record = file.find(header, pick(file.size()));
        if (record == std::string::npos || kind.type == OT_NET) record = file.find(header);
        if (record == std::string::npos) continue;
        const std::string& value = values[pick(std::size(values))];
        const std::size_t step = value.size() == 2 || kind.type == OT_NET ? 2 : 4;
        const std::size_t offset = pick((kind.used - value.size()) / step + 1) * step;
        spoils.push_back({record + sizeof(RecordHeader) + offset, value.size(), value,
                          "record type " + std::to_string(kind.type) + ", offset " +
                              std::to_string(offset) + ": " +
                              QByteArray::fromStdString(value).toHex(' ').toStdString()});
    }
    return spoils;
}
