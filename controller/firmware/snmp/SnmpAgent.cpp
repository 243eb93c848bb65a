#include "snmp/SnmpAgent.h"

namespace firmware {

void SnmpAgent::Step() {
    MessageBuffer* buffer = unit.queues.QueueGet(SNMPQUEUE);
    if (!buffer || host.Arrived(*buffer)) return;
    SnmpMessage message;
    int status = Admit(*buffer, message);
    if (status >= kUnanswered) ++state.snmpInASNParseErrs;
    if (status >= kUnanswered || message.pdu == kGetResponse) return unit.queues.Free(buffer);

    message.errorIndex = 0;
    setting = message.pdu == kSetRequest;
    if (status == kNoError) status = setting ? Write(message) : Read(message);
    message.errorStatus = status;
    if (status == kNoError) {
        message.errorIndex = 0;
    } else {
        message.bindingCount = message.errorIndex;
        for (VariableBinding& binding : message.bindings) binding.value.SetOctets(kTagNull, {});
    }
    if (!message.dynamicObjectNumber) message.pdu = kGetResponse;
    buffer->messageKind = kOutputMessage;
    unit.queues.Send(SnmpEncodeResponse(message, *buffer) ? buffer->replyQueue : NoQueue, buffer);
}

bool SnmpAgent::SnmpSourceAllowed(const MessageBuffer& buffer) const {
    const Ipv4Address first = setup.ports.ip[1].address, second = setup.ports.ip[2].address;
    return buffer.fromOwnUnit || (!first && !second) || buffer.peer.address == first ||
           buffer.peer.address == second;
}

int SnmpAgent::SnmpCheckCommunity(const SnmpMessage& message) {
    const auto matches = [&](ConstBytes name, size_t length) {
        return length > 0 && length <= name.size() &&
               std::ranges::equal(name.first(length), message.community.Octets());
    };
    adminRequest = mayWrite =
        matches(setup.communities.communityNameAdmin, setup.communityLengths.admin);
    if (adminRequest) return kNoError;
    for (int row = 0; row < 4; ++row) {
        const UserCommunity& user = setup.communities.user[row];
        if (!matches(user.communityNameUser, setup.communityLengths.user[row])) continue;
        mayWrite = user.communityNameAccessMask != 0;
        return kNoError;
    }
    return kCommunityRefused;
}

// STMP has no community: it reaches what was put into a dynamic object, and never what only the
// admin may see.
int SnmpAgent::Admit(const MessageBuffer& buffer, SnmpMessage& message) {
    adminRequest = mayWrite = false;
    if (!SnmpSourceAllowed(buffer)) return kUnanswered;
    const int status = SnmpDecodeRequest(message, buffer.Content());
    if (status >= kUnanswered) return status;
    if (message.dynamicObjectNumber)
        OidToBer(setup.dynamicData + message.dynamicObjectNumber, message.bindings[0].name);
    else if (const int refusal = SnmpCheckCommunity(message))
        return refusal;
    mayWrite |= message.dynamicObjectNumber || buffer.fromOwnUnit;
    return status;
}

int SnmpAgent::Read(SnmpMessage& message) {
    for (VariableBinding& binding : std::span(message.bindings, message.bindingCount)) {
        ++message.errorIndex;
        SnmpResolution resolution;
        const Oid name = OidFromBer(binding.name.Octets());
        int status = kNoSuchName;
        if (message.pdu == kGetRequest)
            status = SnmpResolveName(resolution, name);
        else if (!message.dynamicObjectNumber)
            status = SnmpResolveNext(resolution, name);
        else if (message.dynamicObjectNumber < kDynamicObjects)
            status = SnmpResolveName(resolution, setup.dynamicData + ++message.dynamicObjectNumber);
        if (status == kNoError) status = SnmpGetValue(resolution, binding.value);
        if (status) return status;
        OidToBer(resolution.object->NameOf(resolution.index), binding.name);
    }
    return kNoError;
}

int SnmpAgent::Write(SnmpMessage& message) {
    SnmpResolution resolutions[SnmpMessage::kMostBindings];
    for (size_t at = 0; at < message.bindingCount; ++at) {
        message.errorIndex = uint32_t(at + 1);
        if (!mayWrite) return kNoSuchName;
        if (const int status =
                SnmpResolveName(resolutions[at], OidFromBer(message.bindings[at].name.Octets())))
            return status;
        if (const int status = SnmpValidateSet(resolutions[at], message.bindings[at].value))
            return status;
    }
    for (size_t at = 0; at < message.bindingCount; ++at) {
        message.errorIndex = uint32_t(at + 1);
        if (const int status = SnmpSetValue(resolutions[at], message.bindings[at].value))
            return status;
    }
    return kNoError;
}

int SnmpAgent::SnmpResolveObject(SnmpResolution& resolution, const SnmpObject* named,
                                 const ObjectIndexes& index) {
    if (!named || (named->flags & kAdminOnly && !adminRequest)) return kNoSuchName;
    const SnmpObject& object = *named;
    resolution = {&object, index, object.at,
                  object.indexColumn ? index[object.indexColumn - 1] : uint32_t(object.maximum)};
    for (size_t at = 0; at < index.size(); ++at) {
        if (index[at] > object.level[at].limit || (index[at] == 0 && object.level[at].limit))
            return kNoSuchName;
        if (index[at]) resolution.valueLocation += (index[at] - 1) * object.level[at].stride;
    }
    return object.handler ? host.Guard(*this, resolution) : kNoError;
}

int SnmpAgent::SnmpResolveName(SnmpResolution& resolution, const Oid& name) {
    const SnmpObject* object = setup.objects.Holding(name);
    if (!object) return kNoSuchName;
    const ConstBytes instance = name.Ids().subspan(object->oid.length);
    const bool bare = instance.empty() && object->Levels() == 0 &&
                      (object->flags & kBareScalar || setup.lenientScalars);
    if (!bare && int(instance.size()) != std::max(object->Levels(), 1)) return kNoSuchName;
    ObjectIndexes index{};
    std::ranges::copy(instance, index.begin());
    return SnmpResolveObject(resolution, object, index);
}

int SnmpAgent::SnmpResolveNext(SnmpResolution& resolution, const Oid& name) {
    const SnmpObject* before = setup.objects.SnmpFindObject(name);
    for (const SnmpObject& object :
         std::span(before ? before : setup.objects.begin(), setup.objects.end())) {
        if (object.flags & kHidden || (object.flags & kAdminOnly && !adminRequest)) continue;
        const int levels = object.Levels();
        ObjectIndexes index{};
        std::fill_n(index.begin(), levels, 1);
        if (levels && name.length > object.oid.length && name.StartsWith(object.oid))
            index[0] = std::max<uint8_t>(name.id[object.oid.length], 1);
        for (int carry = 0; carry >= 0 && index[0] <= object.level[0].limit;) {
            if (name < object.NameOf(index) &&
                (!(object.flags & kSparse) || host.Present(object, index)))
                return SnmpResolveObject(resolution, &object, index);
            for (carry = levels - 1; carry >= 0 && index[carry]++ == object.level[carry].limit;
                 --carry)
                index[carry] = 1;
        }
    }
    return kNoSuchName;
}

} // namespace firmware
