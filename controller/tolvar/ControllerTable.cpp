#include "ControllerTable.h"
#include "Tolvar.h"
#include <cstdio>
#include <netinet/in.h>

namespace tolvar {
namespace {

struct HostType {
    int type, typeIndex;
    const char *name, *fileFormat;
};
constexpr HostType kHostTypes[] = {{kTypeController, kAscDevice, "ASC", "ASC%04i.dat"},
                                   {kTypeStation, kSsmDevice, "FMS", "FMS%04i.dat"},
                                   {kTypeNull, kNullDevice, "NULL", "NULL%04i.dat"}};

uint32_t DefaultAddress(int id) {
    char text[40];
    std::snprintf(text, sizeof text, "192.168.%d.%d", id / 256, id % 256);
    return AddressOfText(text);
}

} // namespace

void ControllerTable::AddConfigured(int id, const Device& device) {
    const std::lock_guard hold(lock);
    Insert(id, device, Origin::Configuration);
}

int ControllerTable::Remove(int id) {
    const std::lock_guard hold(lock);
    if (std::erase_if(entries, [id](const ControllerEntry& entry) { return entry.id == id; }))
        return 0;
    std::printf("Element %d not found", id);
    return -1;
}

int ControllerTable::InitControl(int id, int type, uint32_t address, int udpPort) {
    const std::lock_guard hold(lock);
    if (firstId == -1) firstId = id;
    if (ControllerEntry* known = Find(id)) {
        known->mNeedsReset = true;
        if (known->mConfigured) {
            known->mActive = known->mRunning = false;
            return 0;
        }
    }
    const HostType* kind = std::ranges::find(kHostTypes, type, &HostType::type);
    if (kind == std::end(kHostTypes)) return -1;

    char file[32];
    std::snprintf(file, sizeof file, kind->fileFormat, id);
    const Device device{kind->typeIndex, kind->name, file, address ? address : DefaultAddress(id),
                        udpPort};
    Insert(id, device, Origin::Host).mNeedsReset = true;
    return 0;
}

int ControllerTable::GetData(int id, const DataCall& call) {
    const std::lock_guard hold(lock);
    if (call.code == kCodeNextId) return NextId(id);
    EmulatorHost* controller = Controller(id);
    if (!controller) return -1;
    return controller->TOLVARgetData(id, call.code, call.index, call.subIndex, call.spare1,
                                     call.spare2, call.value);
}

int ControllerTable::SetData(int id, const DataCall& call) {
    const std::lock_guard hold(lock);
    ControllerEntry* entry = Find(id);
    if (!entry || !entry->wrapper.mController) return -1;
    if (id == firstId && (call.code == kCodeRunTenths || call.code == kCodeSystemTime))
        Broadcast(*entry, call);
    if (call.code >= kFirstConfigurationCode && !entry->mRunning) return -1;
    if (entry->mNeedsReset && !entry->mActive) {
        entry->wrapper.mController->vcReset();
        entry->mNeedsReset = false;
    }
    return Write(*entry, call);
}

int ControllerTable::GetStruct(int id, int code, void* buffer, int length) {
    const std::lock_guard hold(lock);
    EmulatorHost* controller = Controller(id);
    if (!controller || !buffer) return -1;
    if (code == kCodeScreen) {
        BRENIX_SCREEN screen{};
        controller->vcGetScreen(&screen);
        std::memcpy(buffer, &screen, std::clamp<int>(length, 0, sizeof screen));
        return 0;
    }
    if (code != kCodeDatagram) return -1;
    controller->vcGetUdpioTx(static_cast<BRENIX_UDPIO*>(buffer));
    return 0;
}

int ControllerTable::SetStruct(int id, int code, void* buffer) {
    const std::lock_guard hold(lock);
    EmulatorHost* controller = Controller(id);
    if (!controller || !buffer || code != kCodeDatagram) return -1;
    controller->vcSetUdpioRx(static_cast<BRENIX_UDPIO*>(buffer));
    return 0;
}

uint32_t ControllerTable::Address(int id) const {
    const std::lock_guard hold(lock);
    const auto entry = std::ranges::find(entries, id, &ControllerEntry::id);
    return entry == entries.end() ? kNoAddress : entry->wrapper.mAddress;
}

std::vector<std::pair<int, Device>> ControllerTable::Devices() const {
    const std::lock_guard hold(lock);
    std::vector<std::pair<int, Device>> devices;
    for (const ControllerEntry& entry : entries) devices.emplace_back(entry.id, entry.wrapper);
    return devices;
}

ControllerTable::ControllerEntry& ControllerTable::Insert(int id, const Device& device,
                                                          Origin origin) {
    ControllerEntry* entry = Find(id);
    if (entry) {
        entry->wrapper.mController.reset(); // the new one may want its file or its socket
        entry->wrapper = ControllerWrapper(device, make);
        entry->mRunning = false;
    } else {
        entry = &entries.emplace_back(ControllerEntry{ControllerWrapper(device, make), id});
    }
    entry->mActive = entry->mConfigured = origin == Origin::Configuration;
    return *entry;
}

ControllerTable::ControllerEntry* ControllerTable::Find(int id) {
    const auto entry = std::ranges::find(entries, id, &ControllerEntry::id);
    return entry == entries.end() ? nullptr : &*entry;
}

EmulatorHost* ControllerTable::Controller(int id) {
    const ControllerEntry* entry = Find(id);
    return entry ? entry->wrapper.mController.get() : nullptr;
}

ControllerTable::ControllerEntry& ControllerTable::After(const ControllerEntry& entry) {
    return entries[size_t(&entry - entries.data() + 1) % entries.size()];
}

int ControllerTable::NextId(int id) {
    if (entries.empty()) return -1;
    const ControllerEntry* entry = Find(id);
    return entry ? After(*entry).id : entries.front().id;
}

// When the host has just made its first controller anew, all others start again with it.
void ControllerTable::Broadcast(const ControllerEntry& first, const DataCall& call) {
    for (const ControllerEntry* other = &After(first); other != &first; other = &After(*other)) {
        if (!other->mActive || !other->wrapper.mController) continue;
        if (first.mNeedsReset) other->wrapper.mController->vcReset();
        Write(*other, call);
    }
}

int ControllerTable::Write(const ControllerEntry& entry, const DataCall& call) {
    EmulatorHost& controller = *entry.wrapper.mController;
    const int answer = controller.TOLVARsetData(entry.id, call.code, call.index, call.subIndex,
                                                call.spare1, call.spare2, call.value);
    if (call.code == kCodeRunTenths) RouteDatagram(entry);
    return answer;
}

void ControllerTable::RouteDatagram(const ControllerEntry& sender) {
    BRENIX_UDPIO datagram{};
    sender.wrapper.mController->vcGetUdpioTx(&datagram);
    if (!datagram.valid) return;

    uint8_t* const peerAddress = datagram.peer + offsetof(sockaddr_in, sin_addr);
    uint32_t destination;
    std::memcpy(&destination, peerAddress, sizeof destination);
    const ControllerEntry* receiver = &After(sender);
    while (receiver->wrapper.mAddress != destination) {
        if (receiver == &sender) return;
        receiver = &After(*receiver);
    }
    std::memcpy(peerAddress, &sender.wrapper.mAddress, sizeof destination);
    if (receiver->wrapper.mController) receiver->wrapper.mController->vcSetUdpioRx(&datagram);
}

} // namespace tolvar
