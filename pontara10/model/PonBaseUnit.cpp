#include "PonBaseUnit.h"
#include "PonBufferedFile.h"
#include "PonDetectTemplUnit.h"
#include "PonNodeUnit.h"
#include <algorithm>
#include <cstring>

namespace {

template <typename Class> std::unique_ptr<TBaseClass> MakeObject() {
    return std::make_unique<Class>();
}

ObjClasses MakeStoredClasses() {
    ObjClasses classes{};
    classes.make[OT_NET] = nullptr; // a network is never made from a record
    classes.make[OT_NODE] = MakeObject<TCNode>;
    classes.make[OT_INT] = MakeObject<TCIntersection>;
    classes.make[OT_APP] = MakeObject<TCApproach>;
    classes.make[OT_LG] = MakeObject<TCLaneGroup>;
    classes.make[OT_BEND] = MakeObject<TCBend>;
    classes.make[OT_SIGNAL] = MakeObject<TCSignal>;
    classes.make[OT_UNSIG] = MakeObject<TCUnsig>;
    classes.make[OT_PHASE] = MakeObject<TCPhase>;
    classes.make[OT_TIME_PLAN] = MakeObject<TCTimePlan>;
    classes.make[OT_DETECT_TEMPLATE] = MakeObject<TCDetectTemplate>;
    const ObjClasses::ByteRange link{offsetof(ApproachBlock, mAppDestinNodeId),
                                     offsetof(ApproachBlock, pntVolDiag)};
    classes.approachCheckSum[0] = classes.approachQuick[0] = link;
    classes.approachCheckSum[1] = {offsetof(ApproachBlock, appHeadway), sizeof(ApproachBlock)};
    classes.approachQuick[1] = {offsetof(ApproachBlock, mStorageLength),
                                offsetof(ApproachBlock, futureUse)};
    return classes;
}

} // namespace

const ObjClasses& StoredClasses() {
    static const ObjClasses classes = MakeStoredClasses();
    return classes;
}

void RecordReader::Drop(const std::string& why) {
    constexpr int kMostLines = 50; // a file may be damaged everywhere
    if (++dropped <= kMostLines) net.Host().Log("Load", "Left out: " + why);
}

void TBaseClass::CreateB(TBaseClass* /*owner*/, int /*id*/, TCNetwork& /*net*/) {}

void TBaseClass::CreateFromFile(RecordReader& reader, int size) {
    clear();
    const std::span<std::byte> block = Block();
    const int own = static_cast<int>(block.size());
    reader.file.Read(block.data(), std::clamp(size, 0, own));
    if (size > own) reader.file.Seek(reader.file.Tell() + size - own);
}

void TBaseClass::Install(std::unique_ptr<TBaseClass> /*self*/, RecordReader& /*reader*/) {}

void TBaseClass::clear() {
    std::ranges::fill(Block(), std::byte{});
}

void TBaseClass::assign(const TBaseClass& source) {
    clear();
    std::ranges::copy(source.Bytes(), Block().begin());
}

void TBaseClass::writeChildren(DBufferedFile& /*file*/) {}

void TBaseClass::WriteToFile(DBufferedFile& file) {
    const std::span<const std::byte> block = Bytes();
    const RecordHeader header{objectType(), Narrow<int16_t>(block.size()),
                              Narrow<int16_t>(StringSizeOf())};
    file.Write(&header, sizeof header);
    file.Write(block.data(), static_cast<int>(block.size()));
    writeChildren(file);
}
