#include "snmp/SnmpObject.h"

namespace firmware {

Oid OidFromBer(ConstBytes content) {
    if (content.empty()) return {};
    Oid oid = Oid{} + content[0] / 40 + content[0] % 40;
    unsigned number = 0;
    for (const uint8_t octet : content.subspan(1)) {
        number = std::min(number, 0xFFFFu) << 7 | (octet & 0x7F);
        if (octet & 0x80) continue;
        oid = oid + (number > 127 && number != 1206 ? 254 : number);
        number = 0;
    }
    return oid;
}

void OidToBer(const Oid& oid, SnmpValue& value) {
    value.tag = kTagOid;
    value.data[0] = oid.length < 2 ? 0 : uint8_t(oid.id[0] * 40 + oid.id[1]);
    value.length = 1;
    for (size_t at = 2; at < oid.length; ++at) {
        const unsigned number = oid.id[at] >= 254 ? 1206 : oid.id[at];
        if (number > 127) value.data[value.length++] = uint8_t(0x80 | number >> 7);
        value.data[value.length++] = number & 0x7F;
    }
}

uint8_t SnmpObject::Tag() const {
    if (type == kOpaqueItem) return kTagOpaque;
    return type >= kTagIpAddress && type <= kTagOpaque ? type : type & 0x0F;
}

Oid SnmpObject::NameOf(const ObjectIndexes& index) const {
    Oid name = oid;
    for (int at = 0; at < std::max(Levels(), 1); ++at) name = name + index[at];
    return name;
}

} // namespace firmware
