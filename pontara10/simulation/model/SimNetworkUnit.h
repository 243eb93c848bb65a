#pragma once
#include "PonNodeUnit.h"
#include "SimLog.h"
#include "SimTimePlanUnit.h"

// The simulation's own network, read from the same file as the editor's and made of the stored
// classes, with four of its own. Never take one of its objects for an editor's calculation class.
namespace quillon {

class TQuillonSLaneGroup : public TCLaneGroup {
public:
    // A peak hour factor, or a count: to this come the trips of the traffic-impact study, and all
    // of it grows to the study's year.
    void SetData(int value, eLGItem item) override;
    void Assign(TCApproach& owner, const TCLaneGroup& source) override;
    bool AddStudy(); // to the stored volume; whether that changes it

private:
    int studyTrips = 0; // vehicles per hour; the volume holds them
};

class TQuillonSSignal : public TCSignal {
public:
    TQuillonSTimePlan* GetSignalPlan() const {
        return static_cast<TQuillonSTimePlan*>(mSignalTimePlan.get());
    }
    DataSum CheckSum() const override;
};

// Of any node of the simulation's network; null where it is no signal.
inline TQuillonSTimePlan* SignalPlan(const TCNode& node) {
    return static_cast<TQuillonSTimePlan*>(node.Plan());
}

// What an intersection has as it was loaded, for each interval to begin with; other nodes have
// nothing.
enum class Restore { Volumes, VolumesAndTimings };
void BackStoreNode(TCNode& node);
void RestoreNodeBack(TCNode& node, Restore what);

// The movement by which an arterial goes on from a leg, whether it has volume or not; 0 for none.
int GetArterialDirection(const TCNode& node, int approach, const std::string& arterial);
int GetAdjSpeed(const TCApproach& approach); // feet or decimetres a second

// What a run has beside its network. The scheduler gives it, and takes itself out of the network
// before it ends.
class ISimInputs {
public:
    virtual ~ISimInputs() = default;
    // of intervals, vehicles, fuel tables and the dates of data files
    virtual DataSum CheckSum() const = 0;
    virtual void LoadMapSettings() = 0;              // after every load, a failed one too
    virtual void FlushHistory(const TSNetwork&) = 0; // before a network is cleared; it may be
                                                     // another than the scheduler's
};

class TSNetwork : public TCNetwork {
public:
    static constexpr int kLoaded = 72;

    explicit TSNetwork(ISimHost& host = SilentSimHost()); // which outlives it
    ~TSNetwork() override;

    ISimHost& SimHost() const { return static_cast<ISimHost&>(Host()); }
    bool IsQuillon() const override { return true; }
    void ReadTail(DBufferedFile&) override {} // nothing behind the records concerns the simulation
    void clear() override;                    // keeps the window's view in the settings file first

    // kLoaded, or 0. Afterwards the lane groups hold their future volumes.
    int LoadSNetworkFile(const std::filesystem::path& name);
    void CopyFrom(const TSNetwork& loaded); // that stands as it was loaded
    // At the start of an interval: volumes as they were loaded, and for the first one timings and
    // checksum too.
    void RestoreBack(bool first);
    // Whether a run can go on in the other network without a new seeding.
    bool AllowQuick(const TSNetwork& other) const;

    // A recorded run belongs to the network and the inputs whose checksum it carries.
    void SetCheckSum();
    const DataSum& GetCheckSum() const { return storedChkSum; }

    DataSum storedChkSum;
    DataSum seedChkSum; // of what the run was seeded with; differs after a quick update
    ISimInputs* inputs = nullptr;
    bool hasStudy = false; // a traffic-impact study that changes volumes

private:
    void BackStoreAll();
    void SaveView() const;
};

} // namespace quillon
