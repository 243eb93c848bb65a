#include "RegisterHcmSheets.h"
#include "AllWaySheet.h"
#include "RoundaboutSheet.h"
#include "SidewalkSheets.h"
#include "SignalSettingsSheet.h"
#include "TwoWaySheet.h"
#include "viewHCM6th.h"

namespace {

// The sheets of lanes exist only below those of movements.
template <class E> void RegisterEdition() {
    RegisterChildWindow<SignalSettingsSheet<E>>(KindIn<E>(cwHCM2010AutoForm));
    RegisterChildWindow<SignalNodeSheet<E>>(KindIn<E>(cwHCM2010NodeForm));
    RegisterChildWindow<PedSheet<E>>(KindIn<E>(cwHCM2010PedForm));
    RegisterChildWindow<PedNodeSheet<E>>(KindIn<E>(cwHCM2010PedNodeForm));
    RegisterChildWindow<BicycleSheet<E>>(KindIn<E>(cwHCM2010BicycleForm));
    RegisterChildWindow<BicycleNodeSheet<E>>(KindIn<E>(cwHCM2010BicycleNodeForm));
    RegisterChildWindow<RoundaboutSheet<E>>(KindIn<E>(cwHCM2010RoundaboutPropertyForm));
    RegisterChildWindow<RoundaboutNodeSheet<E>>(KindIn<E>(cwHCM2010RoundaboutNodeForm));
    RegisterChildWindow<AllWaySheet<E>>(KindIn<E>(cwHCM2010AWSCForm));
    RegisterChildWindow<StopNodeSheet<E>>(KindIn<E>(cwHCM2010AWSCNodeForm));
    RegisterChildWindow<TwoWaySheet<E>>(KindIn<E>(cwHCM2010TWSCForm));
    RegisterChildWindow<TwoWayPedSheet<E>>(KindIn<E>(cwHCM2010TWSCPedForm));
}

} // namespace

void RegisterHcmSheets() {
    RegisterEdition<Hcm2010>();
    RegisterEdition<Hcm6th>();
    RegisterChildWindow<TviewHCM6thForm>(cwDXHCM6thAuto);
}
