#include "WorkingWindows.h"
#include "AllWaySheet.h"
#include "PonDetectFrm.h"
#include "PonMapFrm.h"
#include "PonNodeEditFrm.h"
#include "PonOverlapFrm.h"
#include "PonPhaseWindFrm.h"
#include "PonPropLaneFrm.h"
#include "PonSimulateFrm.h"
#include "PonTimeSpaceDiagramFrm.h"
#include "PonTimingFrm.h"
#include "PonVirtualControllerFrm.h"
#include "PonVolumeFrm.h"
#include "RoundaboutSheet.h"
#include "SidewalkSheets.h"
#include "SignalSettingsSheet.h"
#include "TwoWaySheet.h"
#include "viewHCM6th.h"

namespace {

template <class Window> TChildForm* New(IMainWindow& main) {
    return new Window(main);
}

using enum Shows;
using enum Needs;
constexpr TReportSet kChosenLast; // no report of its own
constexpr const char *kHcm2010 = "dxbHCM2010Edition", *kHcm6th = "dxbHCM6thEdition";

constexpr WorkingWindow kWindows[] = {
    {cwMap, New<TMapWnd>, Itself, Nothing, "dxbMapView"},
    {cwLane, New<TPropLaneWnd>, Approaches, Nothing, "dxbLane", rptInt2},
    {cwVolume, New<TVolumeWnd>, Approaches, Intersection, "dxbVolume", rptInt3},
    {cwTiming, New<TTimingWnd>, Approaches, Intersection, "dxbTiming", rptInt4},
    {cwPhase, New<TPhaseWnd>, Approaches, Signal, "dxbPhase", rptInt5},
    {cwSimulate, New<TSimulateWnd>, Approaches, Nothing, "dxbSimulate", rptInt7},
    {cwDetector, New<TDetectorWnd>, Approaches, Signal, "dxbDetector", rptInt7},
    {cwTimeSpace, New<TTimeSpaceWnd>, Itself, Nothing, "dxbTimeSpace"},
    {cwNodeEdit, New<TNodeEditWnd>, Node, Nothing},
    {cwOverlaps, New<TOverlapWnd>, Node, Nothing},
    {cwVirtualController, New<TmVirtControllerForm>, Approaches, Signal, "", kChosenLast},

    {cwHCM2010AutoForm, New<SignalSettingsSheet<Hcm2010>>, Approaches, Signal, kHcm2010,
     rptHCM2010SignalizedDetail},
    {cwHCM2010NodeForm, New<SignalNodeSheet<Hcm2010>>, Node, Nothing},
    {cwHCM2010PedForm, New<PedSheet<Hcm2010>>, Approaches, Nothing, kHcm2010,
     rptHCM2010SignalizedPedestrians},
    {cwHCM2010PedNodeForm, New<PedNodeSheet<Hcm2010>>},
    {cwHCM2010BicycleForm, New<BicycleSheet<Hcm2010>>, Itself, Nothing, kHcm2010},
    {cwHCM2010BicycleNodeForm, New<BicycleNodeSheet<Hcm2010>>},
    {cwHCM2010RoundaboutPropertyForm, New<RoundaboutSheet<Hcm2010>>, Approaches, Roundabout,
     kHcm2010, rptHCM2010RoundaboutDetail},
    {cwHCM2010RoundaboutNodeForm, New<RoundaboutNodeSheet<Hcm2010>>, Node, Nothing},
    {cwHCM2010AWSCForm, New<AllWaySheet<Hcm2010>>, Approaches, StopControlled},
    {cwHCM2010AWSCNodeForm, New<StopNodeSheet<Hcm2010>>},
    {cwHCM2010TWSCForm, New<TwoWaySheet<Hcm2010>>, Approaches, StopControlled},
    {cwHCM2010TWSCPedForm, New<TwoWayPedSheet<Hcm2010>>, Approaches, StopControlled},

    {cwDXHCM6thAuto, New<TviewHCM6thForm>, Approaches, Signal, kHcm6th},
    {cwHCM6thAutoForm, New<SignalSettingsSheet<Hcm6th>>, Approaches, Signal, kHcm6th,
     rptHCM6thSignalizedDetail},
    {cwHCM6thNodeForm, New<SignalNodeSheet<Hcm6th>>, Node, Nothing},
    {cwHCM6thPedForm, New<PedSheet<Hcm6th>>, Approaches, Nothing, kHcm6th,
     rptHCM6thSignalizedPedestrians},
    {cwHCM6thPedNodeForm, New<PedNodeSheet<Hcm6th>>},
    {cwHCM6thBicycleForm, New<BicycleSheet<Hcm6th>>, Itself, Nothing, kHcm6th},
    {cwHCM6thBicycleNodeForm, New<BicycleNodeSheet<Hcm6th>>},
    {cwHCM6thRoundaboutPropertyForm, New<RoundaboutSheet<Hcm6th>>, Approaches, Roundabout, kHcm6th,
     rptHCM6thRoundaboutDetail},
    {cwHCM6thRoundaboutNodeForm, New<RoundaboutNodeSheet<Hcm6th>>, Node, Nothing},
    {cwHCM6thAWSCForm, New<AllWaySheet<Hcm6th>>, Approaches, StopControlled},
    {cwHCM6thAWSCNodeForm, New<StopNodeSheet<Hcm6th>>},
    {cwHCM6thTWSCForm, New<TwoWaySheet<Hcm6th>>, Approaches, StopControlled},
    {cwHCM6thTWSCPedForm, New<TwoWayPedSheet<Hcm6th>>, Approaches, StopControlled},
};

} // namespace

std::span<const WorkingWindow> WorkingWindows() {
    return kWindows;
}

const WorkingWindow* WorkingWindowOf(eChildWindow kind) {
    const auto found = std::ranges::find(kWindows, kind, &WorkingWindow::kind);
    return found == std::end(kWindows) ? nullptr : &*found;
}
