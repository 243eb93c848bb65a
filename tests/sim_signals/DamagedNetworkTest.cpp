#include "SignalTest.h"
#include "SimErrchkUnit.h"
#include <random>

namespace quillon {
namespace {

// Valid records with hostile values, on the user's whole way: open, check, and where nothing is
// fatal, record and seek.
class DamagedNetwork : public SignalTest, public testing::WithParamInterface<int> {
protected:
    void Spoil(TBaseClass& object, int reach) {
        constexpr int32_t kValues[] = {0,   -1,    1,      2,          5,         33,
                                       100, 32767, -32768, 0x7FFFFFFF, INT32_MIN, 0x04000000};
        const int32_t value = kValues[dice() % std::size(kValues)];
        const std::size_t width = std::size_t{1} << dice() % 3;
        std::memcpy(object.Block().data() + (4 + dice() % (reach - 8)) / width * width, &value,
                    width);
    }
    void SpoilSomething(TCNetwork& stored) {
        const std::vector<int> ids = [&] {
            std::vector<int> present;
            for (TCNode* node : stored.Nodes())
                if (node->IsIntersectionOrBend() || dice() % 4 == 0)
                    present.push_back(node->mNodeId);
            return present;
        }();
        TCNode& node = *stored.NetNode(ids[dice() % ids.size()]);
        TCApproach* leg = node.GetApproach(2 + 2 * static_cast<int>(dice() % 4));
        TCLaneGroup* group =
            leg ? leg->GetLaneGroup(LN_LEFT_TURN + static_cast<int>(dice() % 3)) : nullptr;
        TCPhase* phase =
            node.Plan() ? node.Plan()->GetCPhaseObject(1 + static_cast<int>(dice() % 8)) : nullptr;
        const int kind = static_cast<int>(dice() % 9);
        if (kind == 0) Spoil(stored, 880);
        if (kind == 1)
            std::memset(node.Block().data() + 24 + dice() % 36, static_cast<int>(dice() % 2 * 255),
                        1);
        if (kind == 2 && leg) Spoil(*leg, 200);
        if ((kind == 3 || kind == 4) && group) Spoil(*group, 410);
        if ((kind == 5 || kind == 6) && phase) Spoil(*phase, 54);
        if (kind == 7 && node.Plan())
            node.Plan()
                ->mTimePlaneBarRingPosPhases[1 + dice() % 3][1 + dice() % 3][1 + dice() % 3] =
                dice() % 10;
        if (kind == 8 && node.Plan())
            std::memset(node.Plan()->Block().data() + 558 + dice() % 12,
                        static_cast<int>(dice() % 3 * 4), 1);
    }

    std::mt19937 dice{static_cast<unsigned>(GetParam())};
};

TEST_P(DamagedNetwork, NeverCrashesOrHangs) {
    if (GetParam() % 4 == 3)
        std::filesystem::copy_file(SampleFile("Harbor Boulevard.pon"), File(".pon"));
    else
        BuildSignal(static_cast<SIM_ControlTypeEnum>(
            GetParam() % 4 == 2 ? ACT_COORDINATED_CONTROLLER_TYPE : GetParam() % 4));
    TCNetwork stored;
    stored.LoadFile(File(".pon"));
    for (int i = 0; i < (GetParam() % 4 == 3 ? 30 : 14); ++i) SpoilSomething(stored);
    stored.SaveFile(File(".pon"), TCNetwork::SaveMode::Copy);

    scheduler.ClearTerrain(0);
    if (net.LoadSNetworkFile(File(".pon")) == 0 ||
        !TQuillonErrorCheck(*this, "", Sorting::Disabled).CheckQuillonForErrors(net))
        return;
    scheduler.MakeNetwork();
    scheduler.mFileIsReady = true;
    Schedule(30, 60);
    Record();
    scheduler.SeekSchedulerTime(OFFSET_FROM_START_TIME, 200);
    for (const TSignalized* signal : scheduler.Signals()) {
        TActStat state;
        signal->GetSigStat(state);
    }
}

INSTANTIATE_TEST_SUITE_P(Seeds, DamagedNetwork, testing::Range(0, 8));

} // namespace
} // namespace quillon
