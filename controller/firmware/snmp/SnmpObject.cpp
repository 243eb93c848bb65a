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

ObjectTable::ObjectTable(std::vector<SnmpObject> all) : objects(std::move(all)) {
    std::ranges::sort(objects, std::less(), &SnmpObject::oid);
    uint16_t next = 1;
    for (SnmpObject& object : objects) {
        if (!object.number) object.number = std::exchange(next, next + object.Numbers());
        byNumber.resize(std::max<size_t>(byNumber.size(), object.number + object.Numbers()));
        std::fill_n(byNumber.begin() + object.number, object.Numbers(), &object);
    }
}

const SnmpObject* ObjectTable::Numbered(unsigned number) const {
    return number < byNumber.size() ? byNumber[number] : nullptr;
}

const SnmpObject* ObjectTable::SnmpFindObject(const Oid& name) const {
    const auto above = std::ranges::upper_bound(objects, name, std::less(), &SnmpObject::oid);
    return above == objects.begin() ? nullptr : &above[-1];
}

const SnmpObject* ObjectTable::Holding(const Oid& name) const {
    const SnmpObject* object = SnmpFindObject(name);
    return object && name.StartsWith(object->oid) ? object : nullptr;
}

} // namespace firmware
