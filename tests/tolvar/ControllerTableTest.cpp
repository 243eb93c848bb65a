#include "ControllerTable.h"
#include "Tolvar.h"
#include <gmock/gmock.h>

namespace tolvar {
namespace {

uint32_t PeerAddress(const BRENIX_UDPIO& datagram) {
    uint32_t address;
    std::memcpy(&address, datagram.peer + 4, 4);
    return address;
}

// Notes what it is told, under the name of its database.
struct Listener final : EmulatorHost {
    Listener(std::string& heard, std::map<std::string, std::string>& sendsTo)
        : heard(heard), sendsTo(sendsTo) {}

    void vcInitControl(char* database, uint8_t ioType) override {
        name = database;
        Note("init" + std::to_string(ioType));
    }
    void vcGetScreen(BRENIX_SCREEN* screen) override { std::memset(screen, 's', sizeof *screen); }
    void vcGetUdpioTx(BRENIX_UDPIO* datagram) override {
        const auto destination = sendsTo.extract(name);
        datagram->valid = !destination.empty();
        const uint32_t address = destination ? AddressOfText(destination.mapped()) : 0;
        std::memcpy(datagram->peer + 4, &address, 4);
    }
    void vcReset() override { Note("reset"); }
    void vcRunAll() override { Note("run"); }
    void vcSetUdpioRx(BRENIX_UDPIO* datagram) override {
        Note("from " + AddressText(PeerAddress(*datagram)));
    }
    int TOLVARgetData(int id, int code, int index, int, int, int, unsigned) override {
        return id + code + index;
    }
    int TOLVARsetData(int id, int code, int, int, int, int, unsigned value) override {
        Note(std::to_string(code) + "=" + std::to_string(value));
        return id;
    }
    int TOLVARgetStruct(int, int, void*, int) override { return 0; }
    int TOLVARsetStruct(int, int, void*, int) override { return 0; }

    void Note(const std::string& what) { heard += name + ":" + what + " "; }
    std::string name, &heard;
    std::map<std::string, std::string>& sendsTo;
};

struct Table : testing::Test {
    void Configure(int id, const std::string& name, int type = kAscDevice) {
        table.AddConfigured(id, {type, name, name, AddressOfText("10.0.0." + std::to_string(id))});
        heard.clear();
    }
    int Set(int id, int code, unsigned value = 1) {
        return table.SetData(id, {.code = code, .value = value});
    }
    int Next(int id) { return table.GetData(id, {kCodeNextId}); }
    std::string Heard() { return std::exchange(heard, ""); }

    std::string heard;
    std::map<std::string, std::string> sendsTo;
    ControllerTable table{[this](int type) {
        return type == kUnknownDevice ? nullptr : std::make_shared<Listener>(heard, sendsTo);
    }};
};

TEST_F(Table, TheHostsControllersAreNamedAfterTheirIds) {
    EXPECT_EQ(Next(0), -1);
    EXPECT_EQ(table.InitControl(5, kTypeController, 0, 161), 0);
    EXPECT_EQ(table.InitControl(300, kTypeStation, 0, 0), 0);
    EXPECT_EQ(table.InitControl(9, kTypeNull, AddressOfText("10.1.2.3"), 0), 0);
    EXPECT_EQ(table.InitControl(8, 4, 0, 0), -1);
    EXPECT_EQ(Heard(), "ASC0005.dat:init2 FMS0300.dat:init2 NULL0009.dat:init2 ");
    for (const auto& [id, address] : {std::pair{5, "192.168.0.5"},
                                      {300, "192.168.1.44"},
                                      {9, "10.1.2.3"},
                                      {8, "255.255.255.255"}})
        EXPECT_EQ(AddressText(table.Address(id)), address);
    EXPECT_THAT((std::array{Next(5), Next(9), Next(42)}), testing::ElementsAre(300, 5, 5));
    EXPECT_EQ(table.GetData(300, {kCodeChannelState, 7}), 411);
    EXPECT_EQ(table.GetData(8, {kCodeChannelState}), -1);

    EXPECT_EQ(table.Remove(300), 0);
    EXPECT_EQ(table.Remove(300), -1);
    EXPECT_EQ(Next(5), 9);
}

TEST_F(Table, AControllerMadeAgainIsResetAndRefusesConfiguration) {
    table.InitControl(1, kTypeNull, 0, 0);
    EXPECT_EQ(Set(1, 300), 1);
    table.InitControl(1, kTypeStation, 0, 0);
    EXPECT_EQ(Set(1, 300), -1);
    EXPECT_EQ(Set(1, 299), 1);
    table.InitControl(1, 7, 0, 0);
    Set(1, 102);
    Set(1, 103);
    EXPECT_EQ(Heard(), "NULL0001.dat:init2 NULL0001.dat:reset NULL0001.dat:300=1 FMS0001.dat:init2 "
                       "FMS0001.dat:reset "
                       "FMS0001.dat:299=1 FMS0001.dat:reset FMS0001.dat:102=1 FMS0001.dat:103=1 ");
    EXPECT_EQ(table.Devices().size(), 1u);
}

TEST_F(Table, ConfiguredControllersFollowTheFirstOneOfTheHost) {
    Configure(3, "a");
    Configure(7, "b");
    Configure(8, "none", kUnknownDevice);
    Configure(9, "c");
    Configure(4, "d");
    table.InitControl(7, kTypeController, 0, 0);
    table.InitControl(4, kTypeController, 0, 0);
    EXPECT_EQ(Heard(), "") << "both are taken over";

    EXPECT_EQ(Set(7, kCodeSystemTime, 60), 7);
    EXPECT_EQ(Heard(), "c:reset c:101=60 a:reset a:101=60 b:reset b:101=60 ");
    Set(7, kCodeRunTenths, 2);
    Set(7, kCodePanelKey);
    EXPECT_EQ(Heard(), "c:100=2 a:100=2 b:100=2 b:106=1 ");
    Set(3, kCodeRunTenths);
    Set(4, kCodeRunTenths);
    EXPECT_EQ(Heard(), "a:100=1 d:reset d:100=1 ");
    EXPECT_THAT((std::array{Set(7, 300), Set(3, 300), Set(8, kCodeRunTenths)}),
                testing::ElementsAre(-1, 3, -1));
}

TEST_F(Table, DatagramsGoByTheirAddressAndArriveWithTheSenders) {
    Configure(1, "a");
    Configure(2, "b");
    Configure(3, "none", kUnknownDevice);
    for (const auto& [to, expected] : {std::pair{"10.0.0.1", "a:from 10.0.0.2 "},
                                       {"10.0.0.2", "b:from 10.0.0.2 "},
                                       {"10.0.0.3", ""},
                                       {"10.0.0.4", ""}}) {
        sendsTo["b"] = to;
        Set(2, kCodeSystemTime);
        Set(2, kCodeRunTenths);
        EXPECT_EQ(Heard(), std::string("b:101=1 b:100=1 ") + expected);
    }

    sendsTo["a"] = "10.9.9.9";
    BRENIX_UDPIO datagram{};
    EXPECT_EQ(table.GetStruct(1, kCodeDatagram, &datagram, 0), 0);
    EXPECT_EQ(table.SetStruct(2, kCodeDatagram, &datagram), 0);
    EXPECT_EQ(table.SetStruct(2, kCodeScreen, &datagram), -1);
    EXPECT_EQ(Heard(), "b:from 10.9.9.9 ");
}

TEST_F(Table, AScreenIsCutToTheBuffer) {
    Configure(1, "a");
    for (const auto& [length, copied] : {std::pair{-1, 0}, {80, 80}, {700, 643}}) {
        std::string buffer(700, '.');
        EXPECT_EQ(table.GetStruct(1, kCodeScreen, buffer.data(), length), 0);
        EXPECT_EQ(std::ranges::count(buffer, 's'), copied);
    }
}

} // namespace
} // namespace tolvar
