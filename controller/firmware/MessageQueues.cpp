#include "MessageQueues.h"
#include "PlatformHooks.h"
#include <algorithm>

namespace firmware {

void MessageBuffer::SetContent(ConstBytes content) {
    dataLength = uint16_t(std::min(content.size(), sizeof data));
    std::copy_n(content.begin(), dataLength, data);
}

void MessageBuffer::SetText(std::string_view text) {
    SetContent({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}

std::span<const QueueDefinition> StandardQueues() {
    static constexpr QueueDefinition kQueues[] = {
        {AB3418QUEUE, "AB3418QUEUE"},
        {SNMPQUEUE, "SNMPQUEUE"},
        {UDPQUEUE, "UDPQUEUE"},
        {INPUTQUEUE, "INPUTQUEUE"},
        {TS2INPUTQUEUE, "TS2INPUTQUEUE"},
        {TRANSQUEUE, "TRANSQUEUE"},
        {BELLWEIRQUEUE, "BELLWEIRQUEUE"},
        {ASYNC1, "ASYNC1"},
        {ASYNC2, "ASYNC2"},
        {ASYNC3, "ASYNC3"},
        {ASYNC4, "ASYNC4"},
        {MASTERQUEUE, "MASTERQUEUE"},
    };
    return kQueues;
}

void MessageQueues::InitQueues(std::span<const QueueDefinition> named) {
    InitFreePool();
    InitSysFreePool();
    for (const QueueDefinition& definition : named) QueueInit(definition);
    QueueSetMode(MASTERQUEUE, 0);
}

void MessageQueues::QueueInit(const QueueDefinition& definition) {
    QueueRecord& record = queues[definition.queue] = {.limit = definition.limit, .mode = 1};
    QueueSetName(record.queueName, definition.name);
}

void MessageQueues::FillPool(QueueId queue, std::string_view name, std::span<MessageBuffer> pool) {
    QueueInit({queue, name, uint16_t(pool.size())});
    for (MessageBuffer& buffer : pool) QueuePut(queue, &buffer);
}

MessageBuffer* MessageQueues::QueueGet(QueueId queue) {
    MessageBuffer* buffer = QueueGetLocked(queue);
    if (buffer) QueueUnlock(queue);
    return buffer;
}

bool MessageQueues::QueuePut(QueueId queue, MessageBuffer* buffer) {
    QueueLock(queue);
    return QueuePutLocked(queue, buffer);
}

bool MessageQueues::QueuePutLocked(QueueId queue, MessageBuffer* buffer) {
    const bool taken = Link(queue, buffer);
    QueueUnlock(queue);
    return taken;
}

MessageBuffer* MessageQueues::QueueGetLocked(QueueId queue) {
    if (!Exists(queue) || queues[queue].head == 0) return nullptr;
    QueueLock(queue);
    QueueRecord& record = queues[queue];
    MessageBuffer& buffer = buffers[record.head - 1];
    --record.count;
    record.head = buffer.next;
    if (record.head == 0) record.tail = 0;
    return &buffer;
}

bool MessageQueues::Link(QueueId queue, MessageBuffer* buffer) {
    if (!buffer || !Exists(queue)) return false;
    QueueRecord& record = queues[queue];
    if (rule == PutRule::RefuseAboveLimit && record.count > record.limit) return false;
    if (rule == PutRule::RefuseAboveLimit &&
        queue == FreeQueue) // a header that is used after its release shows
        std::memset(BytesOf(*buffer).data() + offsetof(MessageBuffer, peer), 0xCD,
                    offsetof(MessageBuffer, fromOwnUnit) - offsetof(MessageBuffer, peer));
    const auto number = uint16_t(buffer - buffers.data() + 1);
    ++record.count;
    (record.tail ? buffers[record.tail - 1].next : record.head) = number;
    buffer->next = 0;
    record.tail = number;
    return true;
}

void MessageQueues::QueueMoveAll(QueueId from, QueueId to) {
    while (MessageBuffer* buffer = QueueGet(from))
        if (!QueuePut(to, buffer)) Free(buffer);
}

MessageBuffer* MessageQueues::Take() {
    MessageBuffer* buffer = QueueGet(FreeQueue);
    if (buffer) std::memset(static_cast<void*>(buffer), 0, offsetof(MessageBuffer, data));
    return buffer;
}

bool MessageQueues::Send(QueueId queue, MessageBuffer* buffer) {
    if (HasRoom(queue)) return QueuePut(queue, buffer);
    Free(buffer);
    return false;
}

bool MessageQueues::SendOnLine(int asyncLine, MessageBuffer* buffer) {
    return Send(LineOpen(asyncLine) ? AsyncLineQueue(asyncLine) : NoQueue, buffer);
}

} // namespace firmware
