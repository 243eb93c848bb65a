#pragma once
#include "PonBaseUnit.h"
#include "PonTimingBlocks.h"

// A named layout of up to five detectors that users give to lane groups.
class TCDetectTemplate : public TBaseClass, public DetectTemplateBlock {
public:
    eObjType objectType() const override { return OT_DETECT_TEMPLATE; }
    std::span<std::byte> Block() override { return BytesOf<DetectTemplateBlock>(*this); }
    void CreateB(TBaseClass* owner, int id, TCNetwork& net) override;
    void CreateFromFile(RecordReader& reader, int size) override;
    void Install(std::unique_ptr<TBaseClass> self, RecordReader& reader) override;
    void clear() override;
    std::unique_ptr<TCDetectTemplate> Duplicate(TCNetwork& owner) const;

    std::string GetName() const { return name; }
    void SetDefault(int movement);
    void SetnumDetects(int count);
    void MakeNameUnique();
    int GetDetectLast() const;
    int GetDetectMax() const;

private:
    TCNetwork* mOwner = nullptr;
};
