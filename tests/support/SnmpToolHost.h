#pragma once
#include "EmulatorHost.h"
#include "TemporaryFolder.h"
#include <arpa/inet.h>
#include <poll.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

// Joins a running unit to a UDP socket on the loopback address, for the system's SNMP tools. The
// unit is stepped only to answer.
class SnmpToolHost {
public:
    explicit SnmpToolHost(EmulatorHost& unit) : unit(unit) {
        socklen_t size = sizeof address;
        if (bind(udp, reinterpret_cast<sockaddr*>(&address), size) != 0)
            throw std::runtime_error("no socket");
        getsockname(udp, reinterpret_cast<sockaddr*>(&address), &size);
        thread = std::jthread([this](std::stop_token stop) {
            while (!stop.stop_requested()) Exchange();
        });
    }
    ~SnmpToolHost() {
        thread = {};
        close(udp);
    }

    // What the tool printed.
    std::string Tool(const std::string& tool, const std::string& community,
                     const std::string& arguments) {
        const std::string command = "MIBS= SNMP_PERSISTENT_DIR=" + folder.path.string() + " " +
                                    tool + " -v1 -r0 -On -t30 -c '" + community +
                                    "' 127.0.0.1:" + std::to_string(ntohs(address.sin_port)) +
                                    arguments + " >" + (folder / "said").string() + " 2>&1";
        exitCode = WEXITSTATUS(std::system(command.c_str()));
        return FileContent(folder / "said");
    }

    int exitCode = 0;

private:
    static constexpr int kLongestWait = 5; // steps

    void Exchange() {
        pollfd waiting{udp, POLLIN, 0};
        if (poll(&waiting, 1, 20) <= 0) return;
        BRENIX_UDPIO in{}, out{};
        socklen_t size = sizeof in.peer;
        in.length = uint16_t(
            recvfrom(udp, in.data, sizeof in.data, 0, reinterpret_cast<sockaddr*>(in.peer), &size));
        unit.vcSetUdpioRx(&in);
        for (int step = 0; step < kLongestWait && !out.valid; ++step) {
            unit.vcRunAll();
            unit.vcGetUdpioTx(&out);
        }
        if (out.valid)
            sendto(udp, out.data, out.length, 0, reinterpret_cast<sockaddr*>(out.peer),
                   sizeof out.peer);
    }

    EmulatorHost& unit;
    TemporaryFolder folder;
    int udp = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}};
    std::jthread thread;
};
