#pragma once
#include <cstddef>
#include <cstdint>

// What a host program sees of an emulated controller or field station.

struct BRENIX_SCREEN {
    char text[640]; // 8 rows of 80 bytes, of which 40 are shown
    uint8_t cursorColumn, cursorRow, cursorVisible;
};
static_assert(sizeof(BRENIX_SCREEN) == 643);

struct BRENIX_UDPIO {
    uint8_t valid, spare;
    uint8_t peer[16]; // a sockaddr_in
    uint8_t spare2[6];
    uint16_t length;
    uint8_t data[1024];
    uint16_t linkCounter[4];
};
static_assert(sizeof(BRENIX_UDPIO) == 1058 && offsetof(BRENIX_UDPIO, length) == 24);

// Data codes of running a unit; those from 300 up configure a controller.
enum HostDataCode {
    kCodeRunTenths = 100,
    kCodeSystemTime = 101,
    kCodePedInput = 102,
    kCodeDetectorInput = 103,
    kCodeChannelState = 104, // bit 0 red, 1 yellow, 2 green
    kCodePanelKey = 106,
};

// Ten operations whose order is part of the libraries' binary interface, so there is no virtual
// destructor: an object is deleted as what it is. Any thread may call. Before vcInitControl a call
// does nothing and answers -1.
class EmulatorHost {
public:
    // the name is that of the unit's database file
    virtual void vcInitControl(char* name, uint8_t ioType) = 0;
    virtual void vcGetScreen(BRENIX_SCREEN* screen) = 0;
    virtual void vcGetUdpioTx(BRENIX_UDPIO* datagram) = 0;
    virtual void vcReset() = 0;
    virtual void vcRunAll() = 0; // a thirtieth of a second
    virtual void vcSetUdpioRx(BRENIX_UDPIO* datagram) = 0;
    virtual int TOLVARgetData(int id, int code, int index1, int index2, int spare1, int spare2,
                              unsigned value) = 0;
    virtual int TOLVARsetData(int id, int code, int index1, int index2, int spare1, int spare2,
                              unsigned value) = 0;
    virtual int TOLVARgetStruct(int id, int code, void* buffer, int length) = 0;
    virtual int TOLVARsetStruct(int id, int code, void* buffer, int length) = 0;

protected:
    ~EmulatorHost() = default;
};
