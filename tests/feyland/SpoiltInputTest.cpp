#include "Casc.h"
#include "Central.h"
#include "Cfms.h"
#include "CurrentFolder.h"
#include "snmp/ObjectTable.h"
#include <gtest/gtest.h>
#include <random>
#include <thread>

// FUZZ_ROUNDS and FUZZ_FILES lengthen these tests, FUZZ_SEED varies them.
namespace feyland {
namespace {

int Wanted(const char* variable, int usual) {
    const char* wanted = std::getenv(variable);
    return wanted ? std::atoi(wanted) : usual;
}

struct SpoiltStation : testing::Test, Central {
    // Intersections on every transport, with sensors; section 1 runs adaptively, the others by
    // their algorithms.
    void StartBusy() {
        constexpr uint8_t kTransports[] = {kUDPIP, kUDPIP, kUDPIP, kUDPIP, kUDPIP,
                                           kPMPIP, kPMPIP, kT2NPN, kT2NPN};
        LoadDefaults();
        for (uint8_t i = 0; i < 9; ++i) {
            IntersectionSetup& intersection = s.db.intersectionSetup[i];
            intersection.intersectionAddress = 0x0A000100 + i;
            intersection.stationID = i + 1;
            intersection.intersectionSection = i / 3 + 1;
            intersection.ifType = kTransports[i];
            intersection.ifPhysAddress = i < 7 ? kEnet0 : i - 7;
            s.db.sensor[i] = {uint8_t(i + 1), 1, 10, 100};
            s.db.groupSensors[i / 3][i % 3][0].sensor = i + 1;
        }
        for (int section = 0; section < kSections; ++section) {
            s.db.algorithm[section] = {uint8_t(3 + section), 0, 2};
            s.db.controlMode[section].manualOperation = 3;
            for (const int slot : {4, 5}) s.db.commandSetup[section][slot].commandFrequency = 5;
        }
        std::ranges::fill(s.db.retryTimes, RetryTimes{.timeout = 3, .retries = 1});
        hurry = random() % 2 ? 400 : 20;
        s.db.systemEnable = 1;
        s.db.adaptive.ssm[0] = {{1, 2, 3}, kProgression};
        s.database.Save();
        s.Reset();
        s.fileOutputEnabled = false;
    }

    uint8_t AnyOctet() { return uint8_t(random() >> (random() % 2 ? 24 : 29)); }

    void Spoil(Octets& octets) {
        for (int spoilt = int(random() % 3); spoilt > 0; --spoilt)
            octets[octets.size() - 1 -
                   random() % (random() % 4 ? std::min<size_t>(octets.size(), 20)
                                            : octets.size())] = AnyOctet();
        if (random() % 20 == 0) octets.resize(random() % 1025);
    }

    SnmpValue AnyValue(uint8_t tag) {
        if (IsIntegerTag(tag)) return Number(random() % 8 ? AnyOctet() : uint32_t(random()), tag);
        if (tag == kTagOid) return AnyInstance().name;
        Octets octets(random() % 3 ? random() % 130 : random() % 8);
        std::ranges::generate(octets, [&] { return AnyOctet(); });
        return Value(octets);
    }

    VariableBinding AnyInstance() {
        const SnmpObject& row = *StationObjectTable().Numbered(155 + random() % 288);
        ObjectIndexes index{};
        for (int level = 0; level < row.Levels(); ++level)
            index[level] = uint8_t(1 + random() % row.level[level].limit);
        VariableBinding binding{.value = {.tag = row.Tag()}};
        OidToBer(row.NameOf(index), binding.name);
        return binding;
    }

    Octets AnyRequest() {
        VariableBinding binding = AnyInstance();
        binding.value = AnyValue(binding.value.tag);
        if (random() % 8 == 0) {
            const SnmpValue data = AnyValue(kTagOctets);
            constexpr int kReaches[] = {12, 12, 90000, 400000};
            const uint32_t address = uint32_t(random() % kReaches[random() % 4]);
            binding = {Name("3.2.2.1"),
                       Value(MemoryHeader(random() % 7, address, uint16_t(data.length),
                                          {data.data, data.data + data.length}))};
        }
        MessageBuffer request{};
        BuildManagerRequest(random() % 3 ? kSetRequest : kGetRequest + random() % 2,
                            "centralkeeper", binding, request);
        return {request.data, request.data + request.dataLength};
    }

    // An intersection that answers with anything.
    Octets AnswerTo(ConstBytes request) {
        MessageBuffer answer{};
        answer.SetContent(request);
        if (SnmpMessage message; SnmpDecodeRequest(message, request) == kNoError) {
            message.pdu = kGetResponse;
            for (VariableBinding& binding : std::span(message.bindings, message.bindingCount))
                binding.value = AnyValue(OidFromBer(binding.name.Octets()).StartsWith(NemaOid("3"))
                                             ? kTagOctets
                                             : kTagInteger);
            SnmpEncodeResponse(message, answer);
        }
        Octets octets(answer.data, answer.data + answer.dataLength);
        if (random() % 4 == 0 && !octets.empty()) Spoil(octets);
        return octets;
    }

    void Deliver(BRENIX_UDPIO datagram, const Octets& content) {
        datagram.length = uint16_t(content.size());
        std::ranges::copy(content, datagram.data);
        s.SetUdpRx(datagram);
    }

    // A step in which the station is answered if it has asked, else sent a spoilt request; time
    // flies.
    void HostileStep() {
        now += std::chrono::milliseconds(random() % hurry);
        const bool asked = !sent.empty() && sent.back().peer[6] == 1;
        Octets content = asked ? AnswerTo({sent.back().data, sent.back().length}) : AnyRequest();
        if (!asked) Spoil(content);
        if (random() % 10 == 0)
            content.insert(content.begin(), random() % 2 ? uint8_t(0x80 + random() % 0x40) : 0x7E);
        content.resize(std::min<size_t>(content.size(), 1024));
        if (!asked && random() % 5 == 0)
            s.ReceiveOnLine(1, random() % 2 ? AS1CMDRESPQUEUE : AS2CMDRESPQUEUE[0], content,
                            random() % 11);
        else
            Deliver(asked ? sent.back() : BRENIX_UDPIO{.peer = {2, 0, 0, 161, 10, 0, 0, 9}},
                    content);
        sent.clear();
        log.lines.clear();
        Step();
    }

    int BuffersInQueues() const {
        int count = 0;
        for (const QueueRecord& queue : s.state.module.queues) count += queue.count;
        return count - MessageQueues::kSystemPoolSize;
    }

    // milliseconds that a step may skip; adaptive operation starts over when the clock jumps
    unsigned hurry = 0;
    CurrentFolder current{folder.path}; // the panel's exports go there
    std::mt19937 random{unsigned(Wanted("FUZZ_SEED", 29))};
};

TEST_F(SpoiltStation, DatagramsDoNoHarmAndLoseNoBuffer) {
    for (int round = 0, rounds = Wanted("FUZZ_ROUNDS", 4000); round < rounds; ++round) {
        if (round % 2000 == 0) StartBusy(); // the requests may have locked their sender out
        HostileStep();
        ASSERT_EQ(BuffersInQueues(), kPoolSize) << round;
    }
}

TEST_F(SpoiltStation, NoDatabaseFileMakesItCrashOrHang) {
    StartBusy();
    const std::string sound = FileContent(file);
    for (int files = Wanted("FUZZ_FILES", 8); files > 0; --files) {
        std::string spoilt = sound;
        const unsigned oneIn = 1u << random() % 7;
        for (char& octet : std::span(spoilt).subspan(2))
            if (random() % oneIn == 0) octet = char(AnyOctet());
        auto& db = *reinterpret_cast<StationDatabase*>(spoilt.data());
        db.run = 1;
        Clear(db.network);
        PutFile(file, spoilt);
        s.Reset();
        s.fileOutputEnabled = false;
        SetAgentDefaults(s);
        for (int step = 0; step < 400; ++step) {
            if (step % 100 == 99) now += std::chrono::minutes(random() % 600);
            if (step % 8 == 0)
                s.SetData(kCodePanelKey, 0, 0, random() % 3 ? '0' + random() % 10 : random() % 14);
            HostileStep();
        }
        ASSERT_EQ(BuffersInQueues(), kPoolSize) << files;
    }
}

// For the thread sanitiser: stations and controllers step side by side, while another thread
// watches and presses keys.
TEST_F(SpoiltStation, UnitsOnSeveralThreadsKeepApart) {
    StartBusy();
    const Octets question = (Get("4.2.6.1.2.0"), requests.back());
    Cfms stations[3];
    Casc controllers[2];
    const std::vector<EmulatorHost*> units{stations, stations + 1, stations + 2, controllers,
                                           controllers + 1};
    std::atomic<size_t> started = 0, answering = 0, ended = 0;
    std::vector<std::jthread> threads;
    for (size_t number = 0; number < units.size(); ++number)
        threads.emplace_back([&, number] {
            EmulatorHost& unit = *units[number];
            std::string name = "unit" + std::to_string(number) + ".dat";
            if (number < std::size(stations)) std::filesystem::copy_file(file, name);
            unit.vcInitControl(name.data(), 2);
            unit.TOLVARsetData(0, 309, 1, 0, 0, 0, 0); // gives a controller its defaults
            ++started;
            int answers = 0;
            for (int step = 0, steps = Wanted("FUZZ_ROUNDS", 600); step < steps; ++step) {
                BRENIX_UDPIO in{.peer = {2, 0, 0, 161, 10, 0, 0, 9},
                                .length = uint16_t(question.size())},
                    out{};
                std::ranges::copy(question, in.data);
                unit.vcSetUdpioRx(&in);
                step % 500 == 499 ? unit.vcReset() : unit.vcRunAll();
                unit.vcGetUdpioTx(&out);
                answers += out.valid && out.peer[7] == 9;
            }
            answering += answers > 100;
            ++ended;
        });
    for (BRENIX_SCREEN screen; ended < units.size();
         std::this_thread::sleep_for(std::chrono::milliseconds(1)))
        for (EmulatorHost* unit :
             std::span(units).first(started == units.size() ? units.size() : 0)) {
            unit->vcGetScreen(&screen);
            unit->TOLVARsetData(0, kCodePanelKey, 0, 0, 0, 0, random() % 2 ? '1' : +kKeyEscape);
        }
    EXPECT_EQ(answering, units.size());
}

} // namespace
} // namespace feyland
