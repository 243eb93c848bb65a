#pragma once
#include "PonNetworkUnit.h"
#include <algorithm>
#include <array>

// The formats in which a network can be written. An older one holds the same blocks: they only grow
// at their ends, and a program takes the part that it knows. What differs is the version that the
// file names, and by it the records, texts and lines that are left out.
struct FormatInfo {
    TCNetwork::FileFormat format;
    int16_t version;
    const char* header;
};

constexpr std::array kFileFormats = {
    FormatInfo{TCNetwork::FileFormat::Current, 102, "%%Pontara10.1%%"},
    FormatInfo{TCNetwork::FileFormat::V91, 91, "%%Pontara9.1%%"},
    FormatInfo{TCNetwork::FileFormat::V90, 90, "%%Pontara9.0%%"},
    FormatInfo{TCNetwork::FileFormat::V72, 72, "%%Pontara7.0%%"},
    FormatInfo{TCNetwork::FileFormat::V62, 62, "%%Pontara6.0%%"},
};
constexpr const char* kOldestHeader = "%%Pontara4.0%%"; // read, never written

constexpr const FormatInfo& FormatOf(TCNetwork::FileFormat format) {
    return *std::ranges::find(kFileFormats, format, &FormatInfo::format);
}

constexpr const char* kBackgroundSection = "Back70:"; // of the side settings file

// The hourglass and a text in the status line, for as long as it lives.
class BusyHost {
public:
    BusyHost(INetworkHost& shown, const char* status) : host(shown) {
        host.Busy(true);
        host.Status(status);
    }
    ~BusyHost() {
        host.Status("");
        host.Busy(false);
    }
    BusyHost(const BusyHost&) = delete;
    BusyHost& operator=(const BusyHost&) = delete;

private:
    INetworkHost& host;
};
