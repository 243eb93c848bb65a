#pragma once
#include "StoredRecords.h"

// Tasks exchange fixed buffers through named first-in-first-out queues. A buffer comes from a pool
// and must go back there.
namespace firmware {

enum QueueId : uint8_t {
    NoQueue,
    FreeQueue,
    SysFreeQueue,
    SNMPQUEUE,
    AB3418QUEUE,
    INPUTQUEUE,
    TS2INPUTQUEUE,
    TRANSQUEUE,
    MASTERQUEUE,
    BELLWEIRQUEUE,
    FirstPortQueue, // the transmit queues of ports 0-9
    UDPQUEUE = FirstPortQueue + 4,
    ASYNC1 = FirstPortQueue + 5,
    ASYNC2 = FirstPortQueue + 2,
    ASYNC3 = FirstPortQueue + 8,
    ASYNC4 = FirstPortQueue + 9,
    FirstOwnQueue = FirstPortQueue + 10, // a unit numbers further queues from here
};

enum PortNumber : uint8_t {
    kLogPort = 0,
    kParallelIoPort = 1,
    kFilePort = 3,
    kUdpPort = 4,
    kMainProcessPort = 6
};
constexpr int kPorts = 10;
constexpr uint8_t kAsyncPort[4] = {5, 2, 8, 9}; // of async lines 1-4

constexpr QueueId PortQueue(int port) {
    return QueueId(FirstPortQueue + port);
}
constexpr QueueId AsyncLineQueue(int line) {
    return line >= 1 && line <= 4 ? PortQueue(kAsyncPort[line - 1]) : NoQueue;
}

enum MessageKind : uint8_t {
    kRequestMessage = 0,
    kFlashNoticeMessage = 2,
    kOutputMessage = 3,
    kTransparentMessage = 4,
    kPortRequestMessage = 5, // ends a transparent exchange
    kReconfigureMessage = 6,
    kLogLineMessage = 'L',
};

struct PeerAddress { // a sockaddr_in
    Le16 family;
    uint8_t udpPort[2]; // highest byte first
    Ipv4Address address;
    uint8_t zero[8];
};

constexpr uint8_t kParallelInputMark = 20;

struct MessageBuffer {
    uint16_t next; // the queues' own
    QueueId replyQueue;
    uint8_t messageKind;
    PeerAddress peer;           // of a datagram
    uint16_t stationAddress;    // of a frame on a serial line
    uint8_t protocolIdentifier; // of such a frame
    uint8_t individual;         // a field station's message to one intersection, not to a section
    uint8_t intersection;       // from 0, whose answer it is
    uint8_t inputMark, ioType;  // of a parallel input message
    uint32_t savedChanges;      // of a file-write request
    uint8_t firstOctet;         // as received; 0xC0 has been taken off the data
    bool fromOwnUnit; // a request of this unit's own manager, which no outside sender can claim to
                      // be
    uint16_t dataLength;
    uint8_t data[1024];

    ConstBytes Content() const {
        return {data, dataLength < sizeof data ? dataLength : sizeof data};
    }
    void SetContent(ConstBytes content); // cut to the data area
    void SetText(std::string_view text);
};

struct QueueRecord {
    char queueName[16];
    uint16_t head, tail; // buffer numbers from 1; 0: empty
    uint16_t count, limit, mode;
};

struct PortRecord {
    uint8_t id;
    bool present;
    uint32_t process;
};

struct QueueDefinition {
    QueueId queue;
    std::string_view name;
    uint16_t limit = 10;
};
std::span<const QueueDefinition> StandardQueues();

enum class PutRule { NeverRefuse, RefuseAboveLimit };

// A view of queues that lie in the unit's state.
class MessageQueues {
public:
    static constexpr int kSystemPoolSize = 8; // the last of the buffers

    MessageQueues(std::span<QueueRecord> queues, std::span<MessageBuffer> buffers,
                  std::span<PortRecord> ports, PutRule rule)
        : queues(queues), buffers(buffers), ports(ports), rule(rule) {}

    // fills both pools and empties these queues
    void InitQueues(std::span<const QueueDefinition> named);
    void QueueInit(const QueueDefinition& definition);

    MessageBuffer* QueueGet(QueueId queue); // null: empty
    // false: none, or refused and still the caller's
    bool QueuePut(QueueId queue, MessageBuffer* buffer);
    // these two change a waiting buffer as one operation
    MessageBuffer* QueueGetLocked(QueueId queue);
    bool QueuePutLocked(QueueId queue, MessageBuffer* buffer);
    void QueueMoveAll(QueueId from, QueueId to);
    void QueueSetMode(QueueId queue, uint16_t mode) { queues[queue].mode = mode; }
    const QueueRecord& operator[](QueueId queue) const { return queues[queue]; }

    MessageBuffer* Take(); // a free buffer with an empty header; null when the pool is exhausted
    void Free(MessageBuffer* buffer) { QueuePut(FreeQueue, buffer); }
    bool HasRoom(QueueId queue) const {
        return Exists(queue) && queues[queue].count < queues[queue].limit;
    }
    // a queue without room: the buffer is freed, and false
    bool Send(QueueId queue, MessageBuffer* buffer);

    PortRecord& Port(int port) { return ports[port]; }
    void OpenPort(int port, uint32_t process = 1) { ports[port] = {uint8_t(port), true, process}; }
    bool LineOpen(int asyncLine) const {
        return asyncLine >= 1 && asyncLine <= 4 && ports[kAsyncPort[asyncLine - 1]].present;
    }
    bool SendOnLine(int asyncLine, MessageBuffer* buffer); // as Send; a closed line has no room

private:
    bool Exists(QueueId queue) const { return queue != NoQueue && queue < queues.size(); }
    bool Link(QueueId queue, MessageBuffer* buffer);
    void InitFreePool() {
        FillPool(FreeQueue, "FreeQueue", buffers.first(buffers.size() - kSystemPoolSize));
    }
    void InitSysFreePool() {
        FillPool(SysFreeQueue, "SysFreeQueue", buffers.last(kSystemPoolSize));
    }
    void FillPool(QueueId queue, std::string_view name, std::span<MessageBuffer> pool);

    std::span<QueueRecord> queues;
    std::span<MessageBuffer> buffers;
    std::span<PortRecord> ports;
    PutRule rule;
};

} // namespace firmware
