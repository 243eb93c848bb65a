#pragma once
#include "DataSum.h"
#include "PonModelTypes.h"
#include <cstddef>
#include <memory>
#include <span>
#include <string>

class DBufferedFile;
class TBaseClass;
class TCIntersection;
class TCNetwork;
class TCTimePlan;

#pragma pack(push, 1)
// In front of every object of the file. Readers go by the block's size; the size of the strings is
// for orientation.
struct RecordHeader {
    uint8_t type;
    int16_t size, stringSize;
};
static_assert(sizeof(RecordHeader) == 5);
#pragma pack(pop)

// What a network is made of: the editor's calculation classes, the simulation's, or the plain
// stored ones. One constant table for each kind of network; every object of a network comes from
// its own table.
struct ObjClasses {
    using Factory = std::unique_ptr<TBaseClass> (*)();
    IndexedArray<Factory, OT_NET, OT_DETECT_TEMPLATE> make;

    struct ByteRange {
        int from, to; // of a stored block, the end excluded
    };
    // Where two copies of an approach are compared, see TCApproach::CheckSum and AllowQuick.
    ByteRange approachCheckSum[2], approachQuick[2];

    // The flows of an intersection without a timing plan, where the network's objects calculate.
    void (*CalcIntersectionAdjustedFlows)(TCIntersection& node) = nullptr;
};

// The classes of this library alone: for a network that is only read, copied or converted.
const ObjClasses& StoredClasses();

// One pass over a file's records. Phase records bind to the plan that was read last.
struct RecordReader {
    TCNetwork& net;
    DBufferedFile& file;
    std::shared_ptr<TCTimePlan> plan;
    int dropped = 0; // damaged records that were left out, each with a line in the activity log

    void Drop(const std::string& why);
};

// An object whose fields lie in one stored block.
//
// Its record: type (1 byte), block size and string size (int16 each), the block, then strings and
// child records. Blocks grow only at their end: a shorter one leaves the class's defaults, of a
// longer one the rest is skipped.
class TBaseClass {
public:
    TBaseClass() = default;
    virtual ~TBaseClass() = default;
    TBaseClass(const TBaseClass&) = delete;
    TBaseClass& operator=(const TBaseClass&) = delete;

    virtual eObjType objectType() const { return OT_BASE; }
    virtual std::span<std::byte> Block() { return {}; }
    std::span<const std::byte> Bytes() const { return const_cast<TBaseClass*>(this)->Block(); }

    // Two-phase creation: the object exists, then takes its place. `owner` is a network, node,
    // approach or plan.
    virtual void CreateB(TBaseClass* owner, int id, TCNetwork& net);
    // Reads the rest of the record whose header has just been read.
    virtual void CreateFromFile(RecordReader& reader, int size);
    // Puts a freshly read object into its network after checking every id that it brings. A damaged
    // one is dropped.
    virtual void Install(std::unique_ptr<TBaseClass> self, RecordReader& reader);

    virtual int StringSizeOf() const { return 0; }
    virtual void clear();
    virtual void writeChildren(DBufferedFile& file);
    virtual void WriteToFile(DBufferedFile& file);
    void assign(const TBaseClass& source); // clear, then the block

protected:
    template <typename Stored> static std::span<std::byte> BytesOf(Stored& block) {
        static_assert(std::is_trivially_copyable_v<Stored>);
        return std::as_writable_bytes(std::span(&block, 1));
    }
};
