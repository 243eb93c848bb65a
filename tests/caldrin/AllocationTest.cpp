#include "ControllerRig.h"
#include "snmp/ObjectTable.h"
#include <gtest/gtest.h>
#include <random>

#if __has_feature(address_sanitizer)
extern "C" int __sanitizer_install_malloc_and_free_hooks(void (*)(const volatile void*, size_t),
                                                         void (*)(const volatile void*));

namespace caldrin {
namespace {

thread_local int allocations = 0;

struct Allocation : testing::Test, ControllerRig {};

// Signals, a preempt, the master, keys on the panel, and requests for every object.
TEST_F(Allocation, NothingIsAllocatedAfterTheStart) {
    __sanitizer_install_malloc_and_free_hooks([](const volatile void*, size_t) { ++allocations; },
                                              [](const volatile void*) {});
    Start([](ControllerDatabase& stored) {
        stored.coordModes.coordOperationalMode = kPatternFree;
        stored.unit.systemMasterMode = 0;
        stored.master.masterEnable = stored.comm.controllerAddress =
            stored.master.localTable[0].address = 1;
        stored.ports.portFunction[kMasterPort].asyncLine = 1;
        stored.preemptOptions[0].preemptOptions = kPreemptEnabled;
        stored.preemptDwell[0].preemptDwellPhase[0] = 2;
        std::ranges::fill(stored.eventLogEnableMask, 255);
    });
    ASSERT_GT(std::exchange(allocations, 0), 0) << "the count works: reading the file allocates";
    c.fileOutputEnabled = false;
    std::mt19937 random(28);
    const ObjectTable& objects = ControllerObjects();
    int answers = 0;
    for (size_t tick = 0; tick < 3000; ++tick) {
        VariableBinding binding{.value = {.tag = kTagNull}};
        OidToBer(objects.begin()[tick % objects.size()].oid, binding.name);
        MessageBuffer request{};
        BuildManagerRequest(kGetNextRequest, c.communities.admin, binding, request);
        BRENIX_UDPIO datagram{.length = request.dataLength};
        std::ranges::copy(request.Content(), datagram.data);
        c.SetUdpRx(datagram);
        Detector(int(random() % kDetectors + 1), random() % 2);
        work.remote.controls.preemptControlState[0] = tick / 500 == 2;
        work.remote.backupCountdown = 9;
        if (tick % 8 == 0)
            c.SetData(kCodePanelKey, 0, 0, tick % 32 ? '1' + random() % 7 : +kKeyEscape);
        Ticks(1);
        c.GetUdpTx(datagram);
        answers += datagram.valid;
    }
    EXPECT_EQ(allocations, 0);
    EXPECT_EQ(answers, 3000);
}

} // namespace
} // namespace caldrin
#endif
