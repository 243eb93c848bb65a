#pragma once
#include "PonPhaseUnit.h"
#include <vector>

class TCLaneGroup;
class TCNode;

// The ring-and-barrier walk of a cycle, for the editor and the simulation: see LayOutRings.
struct RingPhase {
    int split = 0; // tenths of a second, 0 for a phase that does not run
    bool exists = false;
    int start = 0;  // answer: within the cycle, from the first phase's start
    int length = 0; // answer: the split with what its ring waits at the barrier
};
using RingPhases = IndexedArray<RingPhase, 1, kMaxPhaseId>;
enum class EmptyRings { Stay, WaitAtBarrier }; // those whose splits within a barrier are all 0
// Answers the cycle, which may be 0. Steps over the gaps of the table.
int LayOutRings(const BarRingPosPhases& table, RingPhases& phases,
                EmptyRings emptyRings = EmptyRings::Stay);

// The timing of up to eight signals that run on one controller. Times are tenths of a second.
//
// Each listed signal holds the plan; with the last of them it ends. The node list is in ascending
// order.
class TCTimePlan : public TBaseClass,
                   public TimePlanBlock,
                   public std::enable_shared_from_this<TCTimePlan> {
public:
    ~TCTimePlan() override;

    eObjType objectType() const override { return OT_TIME_PLAN; }
    std::span<std::byte> Block() override { return BytesOf<TimePlanBlock>(*this); }
    void CreateB(TBaseClass* owner, int node, TCNetwork& net) override;
    void CreateFromFile(RecordReader& reader, int size) override;
    void Install(std::unique_ptr<TBaseClass> self, RecordReader& reader) override;
    void clear() override;
    void writeChildren(DBufferedFile& file) override;
    void WriteToFile(DBufferedFile& file) override;

    std::shared_ptr<TCTimePlan> Duplicate(TCNetwork& owner) const;
    virtual void Assign(TCNetwork& owner, const TCTimePlan& source);
    void LeaveNetwork(); // of a copy for keeping, which may outlive the network that it is from
    void saveForUndo();
    void AddToTimePlanChanges(ChangeEnumsSet changes);
    TCNetwork& GetTimePlanNet() const { return *mTimePlanNet; }

    // The signals that share it
    void AddRef(int node); // a full list stays as it is: ask iSNodePart
    void RemoveRef(int node);
    std::shared_ptr<TCTimePlan> MakeUnique(int node);
    void ChangeNodeNumber(int newId, int oldId);
    bool iSNodePart(int node) const;
    std::span<const int32_t> NodeIds() const;

    // Phases
    TCPhase* GetCPhaseObject(int phase) const { return mTimePlanPhases[phase].get(); }
    void SetPhase(int phase, std::unique_ptr<TCPhase> object);
    void CreateNewPhase(int phase);
    int GetMaxRing() const;
    bool IsRefPhase(int phase) const;
    int GetFirstPhase() const; // in the order of the rings
    int GetFirstPhaseOffset() const;
    void SetPedHoldPhases(int list, const SIM_PhaseIdsBlock& phases); // list 0 pedestrian, 1 hold

    // Control
    bool TimePlanControlTypeIsActuated() const;
    bool IsIntCompatCycle(int cycle) const;
    SIM_ControlTypeEnum ScanControlType() const;
    void SetPhaseControls(bool soft);
    int GetRecall(int phase) const;
    static bool FlashingYellowArrowAllowed(int movement);
    bool GetFlashingYellowArrow(int slot, int movement) const;
    static void SetFlashingYellowArrow(int slot, int movement, int32_t& bits, bool on);
    void UpdatetoVer6();
    bool AllowQuick(const TCTimePlan& other) const;
    virtual void SetTimePlan(const struct TimePlanInput&) {} // the calculation side's

    // Rings and barriers
    // entry b: barrier b in one ring
    void setPhaseSeq(std::span<const bool> exceptions, bool automatic);
    void UpdRingBarrs();
    void SetRefPhases(std::span<const int> phases);
    static sSequencePlan ClassifyPhaseSequence(const BarRingPosPhases& table);
    virtual int SwappedPositionPhaseId(int phase) const; // the lead/lag partner
    virtual bool GetLagging(int phase) const;
    void SwapPhasePosition(int phase);
    int GetOffsetRefPhase() const;
    int GetTimePlanOffset() const;
    // From the point that the offset is measured to until the end of the split, where that point
    // lies at the end of green
    static int ClearanceFrom(eRefPos point, const TCPhase& phase);
    int GetReferenceClearance() const; // of the phase that gives the offset
    // With which the split of `phase`, or 0 for the one that gives the offset, ends at `end`
    int OffsetForEnd(int phase, int end) const;
    eCoordinationMode GetCoordinationMode() const;
    void SetCoordinationMode(eCoordinationMode mode);

    // Who is served
    std::vector<TCLaneGroup*> GetLGList(int phase, sPhaseType options) const;
    // "EBTL"; node 0 takes the first that the phase serves
    std::string PhaseStr(int phase, int& node) const;
    bool PedPhaseConflict(int phase, int node, bool rightConflicts, int linkSlot) const;

protected:
    friend class NodeImage;
    std::unique_ptr<TCPhase> DuplicatePhase(const TCPhase& phase);
    void SetPhaseNodeIds();
    void PrunePedHoldPhases();
    void FindPhasePlaces(); // in the rings, by the table of the barriers

    TCNetwork* mTimePlanNet = nullptr;
    IndexedArray<std::unique_ptr<TCPhase>, 1, kMaxPhaseId> mTimePlanPhases;
};
