#pragma once
#include "EmulatorHost.h"

// Runs emulated controllers inside a host program; see docs/controller-host.md. Loading the library
// makes the controllers of "vc.xml" in the current folder, unloading it writes "export.vc.xml". Any
// thread may call. A call for an id without a controller answers -1.

// The codes that the library handles itself, beside those of HostDataCode.
enum TolvarCode {
    kCodeScreen = 105,   // a BRENIX_SCREEN
    kCodeNextId = 107,   // the id after this one, in a ring; -1 when there is none at all
    kCodeDatagram = 108, // a BRENIX_UDPIO
    kFirstConfigurationCode = 300,
};

enum TolvarType { kTypeController = 1, kTypeStation = 2, kTypeNull = 3 };

// The shared block "TOLVARsharedMemory", in which any program can watch and work the front panels.
struct PanelExchange {
    static constexpr const char* kBlockName = "TOLVARsharedMemory";
    static constexpr int32_t kNextController = 6;

    int32_t mCommand; // the viewer's: a key, or kNextController; the library sets it to 0 when it
                      // has taken it
    BRENIX_SCREEN mScreen;
    int32_t mCurrentId;
    uint8_t reserved[32];
    char mAddressText[20];
};
static_assert(sizeof(PanelExchange) == 704 && offsetof(PanelExchange, mCurrentId) == 648);

extern "C" {

// Makes a controller, or takes over the one that "vc.xml" has under this id. The steps and the time
// given to the first id that is named here also go to all others of "vc.xml". `address` is in
// network byte order; 0 makes one of the id.
int TOLVARinitControl(int id, int type, unsigned address, int udpPort);
int TOLVARgetData(int id, int code, int index, int subIndex, int spare1, int spare2,
                  unsigned value);
int TOLVARsetData(int id, int code, int index, int subIndex, int spare1, int spare2,
                  unsigned value);
int TOLVARgetStruct(int id, int code, void* buffer, int length);
int TOLVARsetStruct(int id, int code, void* buffer, int length);
void TOLVARterminateThread(); // that serves PanelExchange; does not wait for it
}
