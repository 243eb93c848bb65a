#include "snmp/SnmpMessage.h"
#include "StationRig.h"
#include <gtest/gtest.h>
#include <random>

namespace feyland {
namespace {

// Tables with any values, and intersections that answer with any values or with damaged datagrams.
struct SpoiledStation : StationRig {
    explicit SpoiledStation(unsigned seed) : random(seed) {
        LoadDefaults();
        s.db.systemEnable = 1;
        s.db.adaptive.ssm[0] = {{1, 2}, uint8_t(kProgression + seed % 4)};
        for (uint8_t at = 0; at < 6; ++at) {
            s.db.intersectionSetup[at].intersectionSection = at / 2 + 1;
            s.db.intersectionSetup[at].intersectionAddress = 0x0A000001 + at;
            s.db.sensor[at] = {uint8_t(at + 1), 1, 10, 100};
        }
        const Bytes tables = BytesOf(s.db).subspan(kStationArea, kStationAreaSize);
        const Bytes definitions = tables.first(offsetof(StationDatabase, route) - kStationArea);
        for (uint8_t& byte : tables.subspan(definitions.size()))
            byte = random() % 3 ? byte : AnyByte();
        for (uint8_t& byte : definitions) byte = random() % 16 ? byte : AnyByte();
        s.db.run = 1;
        Clear(s.db.network);
        std::ranges::fill(s.db.retryTimes, RetryTimes{4, 1});
    }
    uint8_t AnyByte() { return uint8_t(random() % 2 ? random() % 8 : random()); }

    void Answer(BRENIX_UDPIO datagram) {
        if (SnmpMessage message;
            SnmpDecodeRequest(message, {datagram.data, datagram.length}) == kNoError) {
            message.pdu = kGetResponse;
            for (VariableBinding& binding : std::span(message.bindings, message.bindingCount)) {
                binding.value.SetInteger(kTagInteger, AnyByte());
                if (random() % 4) continue;
                binding.value.tag = kTagOctets, binding.value.length = random() % 140;
                std::generate_n(binding.value.data, binding.value.length,
                                [&] { return AnyByte(); });
            }
            MessageBuffer answer{};
            SnmpEncodeResponse(message, answer);
            datagram.length =
                uint16_t(std::ranges::copy(answer.Content(), datagram.data).out - datagram.data);
        }
        if (random() % 4 == 0) datagram.data[random() % (datagram.length + 1)] = AnyByte();
        s.SetUdpRx(datagram);
        if (random() % 8 == 0)
            s.ReceiveOnLine(1, AS1CMDRESPQUEUE, {datagram.data, datagram.length}, AnyByte());
    }

    std::mt19937 random;
};

TEST(SpoiledSections, RunOnAndLoseNoBuffer) {
    for (unsigned seed = 0; seed < 12; ++seed) {
        SpoiledStation rig(seed);
        for (int step = 0; step < 1500; ++step) {
            if (step % 100 == 0) rig.now += std::chrono::minutes(1);
            rig.Step();
            for (const BRENIX_UDPIO& request : std::exchange(rig.sent, {})) rig.Answer(request);
        }
        int buffers = 0;
        for (const QueueRecord& queue : rig.s.state.module.queues) buffers += queue.count;
        EXPECT_EQ(buffers, kPoolSize + MessageQueues::kSystemPoolSize) << seed;
    }
}

} // namespace
} // namespace feyland
