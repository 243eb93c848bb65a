#pragma once
#include "EmulatedUnit.h"
#include "snmp/SnmpMessage.h"
#include "snmp/SnmpObject.h"

namespace firmware {

class SnmpAgent;

enum class SetPass { Check, Store };

struct AgentState {
    uint32_t snmpInASNParseErrs, snmpInTotalSetVars;
};

// What one kind of unit adds to the agent. Answers are SnmpStatus values.
class AgentHost {
public:
    // true: the unit has taken the buffer for itself
    virtual bool Arrived(MessageBuffer&) { return false; }
    // asked of sparse rows
    virtual bool Present(const SnmpObject&, const ObjectIndexes&) { return true; }
    // asked of rows with a handler; may place or compute the value
    virtual int Guard(SnmpAgent&, SnmpResolution&) = 0;
    // comes with the request's value
    virtual int GetSpecial(SnmpAgent&, const SnmpResolution&, SnmpValue& value) = 0;
    virtual int SetSpecial(SnmpAgent&, const SnmpResolution&, const SnmpValue&, SetPass) = 0;
    // beyond type and range
    virtual int Check(const SnmpResolution&, const SnmpValue&) { return kNoError; }
    // side effects and the change note
    virtual void Stored(const SnmpResolution&, const SnmpValue&) = 0;

protected:
    ~AgentHost() = default;
};

struct AgentSetup {
    const ObjectTable& objects;
    Oid dynamicData; // the object that STMP addresses
    const Communities& communities;
    const CommunityLengths& communityLengths;
    DynamicObjects& dynamicObjects;
    const PortSettings& ports;
    bool lenientScalars; // all scalars answer without their .0
};

// Serves SNMPv1 and STMP requests from a unit's object table. It keeps nothing between requests.
class SnmpAgent {
public:
    SnmpAgent(EmulatedUnit& unit, AgentState& state, const AgentSetup& setup, AgentHost& host)
        : unit(unit), state(state), setup(setup), host(host) {}

    void Step(); // answers, forwards or drops the next message of SNMPQUEUE

    // From now on it serves the unit's own manager: in the working database, and read-only objects
    // can be stored.
    void ActAsManager() { manager = true; }

    bool AdminRequest() const { return adminRequest; }
    bool Setting() const { return setting; }

    const ObjectTable& Objects() const { return setup.objects; }
    // No object is no such name, here and in a block.
    int SnmpResolveObject(SnmpResolution& resolution, const SnmpObject* object,
                          const ObjectIndexes& index);
    int SnmpResolveName(SnmpResolution& resolution, const Oid& name);
    int SnmpResolveNext(SnmpResolution& resolution, const Oid& name);

    int SnmpGetValue(const SnmpResolution& resolution, SnmpValue& value);
    int SnmpValidateSet(const SnmpResolution& resolution, const SnmpValue& value);
    // of a value that passed the check
    int SnmpSetValue(const SnmpResolution& resolution, const SnmpValue& value);

    // One value of a block, in the compact encoding.
    int AppendToBlock(const SnmpObject* object, const ObjectIndexes& index, SnmpValue& block);
    int TakeFromBlock(const SnmpObject* object, const ObjectIndexes& index, ConstBytes& block,
                      SetPass pass);
    int GetDynamicObject(int number, SnmpValue& block);
    int SetDynamicObject(int number, ConstBytes block, SetPass pass);
    int SetDynamicStatus(int number, uint32_t status, int whenDefinedTwice);
    // the unit verifies, and then moves the mode on to done
    int SetTransactionMode(uint32_t wanted, bool verified);

    // A field of the state as requests see it: in the transaction copy while a transaction is open.
    template <class T> T& Field(T& field) {
        const DatabaseCopy copy = manager ? DatabaseCopy::Working : DatabaseCopy::ByTransaction;
        return *reinterpret_cast<T*>(unit.database.Redirected(BytesOf(field).data(), copy));
    }

private:
    bool SnmpSourceAllowed(const MessageBuffer& buffer) const;
    int SnmpCheckCommunity(const SnmpMessage& message);
    int Admit(const MessageBuffer& buffer, SnmpMessage& message);
    int Read(SnmpMessage& message);
    int Write(SnmpMessage& message);
    int CheckText(const SnmpObject& object, ConstBytes text) const;
    int SnmpOidToObjectRef(const SnmpValue& value, ObjectReference& reference);
    uint8_t* At(Place place) { return &Field(unit.State()[place]); }
    uint8_t& LengthOf(const SnmpResolution& resolution);

    EmulatedUnit& unit;
    AgentState& state;
    const AgentSetup setup;
    AgentHost& host;
    bool adminRequest = false, mayWrite = false, setting = false, inBlock = false, manager = false;
};

// A day plan's action travels as the identifier of the action table with the action's number
// behind it; no action as the identifier 0. What is set may also name the action as the standard
// does, by the table's first column: 5.3.1.1.N for 5.3.1.N.
void GetDayPlanAction(uint8_t action, SnmpValue& value);
int SetDayPlanAction(uint8_t& action, const SnmpValue& value);

} // namespace firmware
