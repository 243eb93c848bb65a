#include "snmp/SnmpAgent.h"

namespace firmware {
namespace {

constexpr size_t kLongestUncountedText = 64, kLongestOpaqueContent = 9;
constexpr Oid kActionOid = NemaOid("4.2.1.5.3.1");
constexpr uint8_t kActions = 100;

bool InScratch(const SnmpObject& object) {
    return object.indexColumn || object.flags & (kConstant | kComputed);
}

size_t SizeInBlock(const SnmpObject& object) {
    return object.blockSize ? object.blockSize : object.size;
}

struct Raised { // a flag, for as long as this lives
    explicit Raised(bool& flag) : flag(flag) { flag = true; }
    ~Raised() { flag = false; }
    bool& flag;
};

} // namespace

uint8_t& SnmpAgent::LengthOf(const SnmpResolution& resolution) {
    const auto [first, second, third, fourth] = resolution.index;
    const int linearIndex = second ? (first - 1) * resolution.object->level[1].limit + second - 1
                                   : std::max(first - 1, 0);
    return *At(resolution.object->lengths + linearIndex);
}

int SnmpAgent::SnmpGetValue(const SnmpResolution& resolution, SnmpValue& value) {
    const SnmpObject& object = *resolution.object;
    if (object.access == kSpecial) return host.GetSpecial(*this, resolution, value);
    const uint8_t* field = At(resolution.valueLocation);
    if (IsIntegerTag(object.Tag())) {
        uint32_t number = InScratch(object) ? resolution.scratchValue : 0;
        if (!InScratch(object)) std::memcpy(&number, field, object.size);
        value.SetInteger(object.Tag(), number + (object.type == kFromZero));
        value.signedValue = object.type == kSigned;
    } else if (object.type == kReference) {
        const auto& reference = *reinterpret_cast<const ObjectReference*>(field);
        const SnmpObject* named = setup.objects.Numbered(reference.objectNumber);
        OidToBer(named ? named->NameOf({reference.firstIndex, reference.secondIndex}) : Oid{},
                 value);
    } else if (object.type == kCountedText) {
        if (field[0] > object.size) return kBadValue;
        value.SetOctets(kTagOctets, {field + 1, field[0]});
    } else if (object.type == kOpaqueItem) {
        if (field[1] > kLongestOpaqueContent) return kBadValue;
        value.SetOctets(kTagOpaque, {field, field[1] + 2u});
    } else {
        size_t length = object.size;
        if (object.lengths)
            length = std::min<size_t>(length, LengthOf(resolution));
        else if (object.type != kFixedText)
            length = strnlen(reinterpret_cast<const char*>(field),
                             std::min(length, kLongestUncountedText));
        value.SetOctets(object.Tag(), {field, length});
    }
    return kNoError;
}

int SnmpAgent::CheckText(const SnmpObject& object, ConstBytes text) const {
    if (text.size() > object.size || text.size() < object.shortest) return kBadValue;
    for (size_t at = 0; at < text.size(); ++at) {
        if (text[at] < object.minimum || text[at] > object.maximum) return kBadValue;
        if (object.type != kDisplayText || text[at] != '\r') continue;
        const int next = at + 1 < text.size() ? text[at + 1] : -1;
        if (next != '\n' && !(next == 0 && object.flags & kZeroAfterReturn)) return kBadValue;
    }
    return kNoError;
}

int SnmpAgent::SnmpOidToObjectRef(const SnmpValue& value, ObjectReference& reference) {
    reference = {};
    if (value.length == 1 && value.data[0] == 0) return kNoError;
    SnmpResolution named;
    if (SnmpResolveName(named, OidFromBer(value.Octets())) || named.object->type == kReference ||
        named.index[2])
        return kBadValue;
    reference = {named.object->number, named.index[0], named.index[1]};
    return kNoError;
}

int SnmpAgent::SnmpValidateSet(const SnmpResolution& resolution, const SnmpValue& value) {
    const SnmpObject& object = *resolution.object;
    if (object.access == kReadOnly && !manager) return kNoSuchName;
    if (object.flags & kTransactionOnly &&
        unit.database.state.dbCreateTransaction != kTransactionOpen)
        return kGenErr;
    if (value.tag != object.Tag()) return kBadValue;
    if (object.access == kSpecial) return host.SetSpecial(*this, resolution, value, SetPass::Check);
    if (IsIntegerTag(value.tag)) {
        const bool isSigned =
            (value.signedValue || object.type == kSigned) && value.tag != kTagIpAddress;
        const int64_t number = isSigned ? int64_t(int32_t(value.integer)) : int64_t(value.integer);
        if (number < object.minimum || number > object.maximum) return kBadValue;
    } else if (ObjectReference reference;
               const int status = object.type == kReference ? SnmpOidToObjectRef(value, reference)
                                                            : CheckText(object, value.Octets())) {
        return status;
    }
    return host.Check(resolution, value);
}

int SnmpAgent::SnmpSetValue(const SnmpResolution& resolution, const SnmpValue& value) {
    const SnmpObject& object = *resolution.object;
    if (object.flags & kTransactionOnly &&
        unit.database.state.dbCreateTransaction != kTransactionOpen)
        return kGenErr;
    uint8_t* field = At(resolution.valueLocation);
    if (object.access == kSpecial || object.access == kSpecialStore) {
        if (const int status = host.SetSpecial(*this, resolution, value, SetPass::Store))
            return status;
    } else if (IsIntegerTag(object.Tag())) {
        const uint32_t number = value.integer - (object.type == kFromZero);
        if (!InScratch(object)) std::memcpy(field, &number, object.size);
    } else if (object.type == kReference) {
        if (const int status =
                SnmpOidToObjectRef(value, *reinterpret_cast<ObjectReference*>(field)))
            return status;
    } else {
        if (value.length > object.size) return kBadValue;
        if (object.type == kCountedText) *field++ = uint8_t(value.length);
        if (object.lengths) LengthOf(resolution) = uint8_t(value.length);
        std::fill(std::ranges::copy(value.Octets(), field).out, field + object.size, 0);
    }
    ++state.snmpInTotalSetVars;
    host.Stored(resolution, value);
    return kNoError;
}

int SnmpAgent::AppendToBlock(const SnmpObject* named, const ObjectIndexes& index,
                             SnmpValue& block) {
    if (inBlock) return kGenErr; // a block in a block might never end
    const Raised within(inBlock);
    SnmpResolution resolution;
    SnmpValue value{};
    if (const int status = SnmpResolveObject(resolution, named, index)) return status;
    if (const int status = SnmpGetValue(resolution, value)) return status;
    if (IsIntegerTag(value.tag)) {
        value.length = uint32_t(SizeInBlock(*resolution.object));
        if (value.length == 1) value.integer = std::min(value.integer, 255u);
    }
    return BerEncodeVariable(value, block);
}

int SnmpAgent::TakeFromBlock(const SnmpObject* named, const ObjectIndexes& index, ConstBytes& block,
                             SetPass pass) {
    if (inBlock) return kGenErr;
    const Raised within(inBlock);
    SnmpResolution resolution;
    SnmpValue value{};
    if (const int status = SnmpResolveObject(resolution, named, index)) return status;
    const SnmpObject& object = *resolution.object;
    if (const int status = BerDecodeVariable(
            value, block, object.Tag() == kTagOid ? SnmpValue::kNameLimit : SizeInBlock(object),
            object.Tag()))
        return status;
    // in both passes: storing one value may redefine what the next is
    const int status = SnmpValidateSet(resolution, value);
    return status || pass == SetPass::Check ? status : SnmpSetValue(resolution, value);
}

int SnmpAgent::GetDynamicObject(int number, SnmpValue& block) {
    block.SetOctets(kTagOctets, {});
    for (const ObjectReference& entry : Field(setup.dynamicObjects.dynObjVariable[number - 1])) {
        if (entry.objectNumber == 0) break;
        if (const int status = AppendToBlock(setup.objects.Numbered(entry.objectNumber),
                                             {entry.firstIndex, entry.secondIndex}, block))
            return status;
    }
    return kNoError;
}

int SnmpAgent::SetDynamicObject(int number, ConstBytes block, SetPass pass) {
    for (const ObjectReference& entry : Field(setup.dynamicObjects.dynObjVariable[number - 1])) {
        if (entry.objectNumber == 0) break;
        if (const int status = TakeFromBlock(setup.objects.Numbered(entry.objectNumber),
                                             {entry.firstIndex, entry.secondIndex}, block, pass))
            return status;
    }
    return kNoError;
}

int SnmpAgent::SetDynamicStatus(int number, uint32_t status, int whenDefinedTwice) {
    uint8_t& now = Field(setup.dynamicObjects.config[number - 1].dynObjConfigStatus);
    if (status < kDynamicInUse || status > kDynamicEmpty) return kBadValue;
    if (status == kDynamicEmpty) {
        Clear(Field(setup.dynamicObjects.dynObjVariable[number - 1]));
    } else if (now < kDynamicInUse || now > kDynamicEmpty) {
        return kGenErr;
    } else if ((status == kDynamicBeingDefined) != (now == kDynamicEmpty)) {
        return now == kDynamicBeingDefined ? whenDefinedTwice : kBadValue;
    }
    now = uint8_t(status);
    return kNoError;
}

int SnmpAgent::SetTransactionMode(uint32_t wanted, bool verified) {
    uint8_t& mode = unit.database.state.dbCreateTransaction;
    const auto moves = [&](TransactionMode from, TransactionMode to) {
        return mode == from && wanted == to;
    };
    if (moves(kNoTransaction, kTransactionOpen) || moves(kTransactionOpen, kNoTransaction)) {
        unit.database.BeginTransaction();
    } else if (moves(kTransactionDone, kNoTransaction)) {
        if (verified) unit.database.CommitTransaction();
    } else if (!moves(kTransactionOpen, kTransactionVerifying) &&
               !moves(kTransactionDone, kTransactionOpen)) {
        return kBadValue;
    }
    mode = uint8_t(wanted);
    return kNoError;
}

void GetDayPlanAction(uint8_t action, SnmpValue& value) {
    OidToBer(action ? kActionOid + action : Oid{}, value);
}

int SetDayPlanAction(uint8_t& action, const SnmpValue& value) {
    const Oid named = OidFromBer(value.Octets());
    if (named == ParseOid("0.0")) return action = 0, kNoError;
    const Oid table = named.length == kActionOid.length + 2 ? kActionOid + 1 : kActionOid;
    if (named.length != table.length + 1 || !named.StartsWith(table) ||
        named.Ids().back() > kActions)
        return kBadValue;
    action = named.Ids().back();
    return kNoError;
}

} // namespace firmware
