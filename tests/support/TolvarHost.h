#pragma once
#include "CurrentFolder.h"
#include "Tolvar.h"
#include <dlfcn.h>
#include <stdexcept>

// A small host: loads the library in a folder, as a foreign program does, and unloads it at its
// end. Don't link the library as well: it would read "vc.xml" before the test has begun.
class TolvarHost {
    const CurrentFolder current;
    void* const library;

    template <class Function> Function* Export(const char* name) const {
        if (void* function = library ? ::dlsym(library, name) : nullptr)
            return reinterpret_cast<Function*>(function);
        throw std::runtime_error(std::string("not exported: ") + name);
    }

public:
    TolvarHost(const std::filesystem::path& programs, const std::filesystem::path& folder)
        : current(folder), library(::dlopen((programs / "libTolvar.so").c_str(), RTLD_NOW)) {}
    ~TolvarHost() { ::dlclose(library); }

    decltype(&TOLVARinitControl) const InitControl =
        Export<decltype(TOLVARinitControl)>("TOLVARinitControl");
    decltype(&TOLVARgetData) const GetData = Export<decltype(TOLVARgetData)>("TOLVARgetData");
    decltype(&TOLVARsetData) const SetData = Export<decltype(TOLVARsetData)>("TOLVARsetData");
    decltype(&TOLVARgetStruct) const GetStruct =
        Export<decltype(TOLVARgetStruct)>("TOLVARgetStruct");
    decltype(&TOLVARsetStruct) const SetStruct =
        Export<decltype(TOLVARsetStruct)>("TOLVARsetStruct");
    decltype(&TOLVARterminateThread) const TerminateThread =
        Export<decltype(TOLVARterminateThread)>("TOLVARterminateThread");

    int Get(int id, int code, int index = 0) const { return GetData(id, code, index, 0, 0, 0, 0); }
    int Set(int id, int code, unsigned value, int index = 0) const {
        return SetData(id, code, index, 0, 0, 0, value);
    }
    // Tenth by tenth, since a controller gets one datagram out with each call.
    void Run(int id, int tenths) const {
        while (tenths-- > 0) Set(id, kCodeRunTenths, 1);
    }
    BRENIX_SCREEN Screen(int id) const {
        BRENIX_SCREEN screen{};
        GetStruct(id, kCodeScreen, &screen, sizeof screen);
        return screen;
    }
};
