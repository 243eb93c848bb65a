#pragma once
#include "state/ControllerState.h"

namespace caldrin {

struct OwnedState { // a base, so that the state is there before the frame that refers to it
    ControllerState state{};
};

// One emulated controller. Every firmware routine takes it: `work` and `db` for data, the frame's
// members for the rest.
class ControllerInstance final : public OwnedState, public EmulatedUnit {
public:
    explicit ControllerInstance(std::string_view instanceName, uint8_t ioType = 2);

    void Run() override; // the first step after creation or a reset starts the firmware up
    void Reset() override;
    int GetData(int code, int index) override;
    int SetData(int code, int index1, int index2, uint32_t value) override;
    Bytes State() override { return BytesOf(state); }

    void StartUp();
    void RunTask(uint8_t body) override;
    using EmulatedUnit::RequestSave;

    Working& work = state.work;
    ControllerDatabase& db = state.database;
    const BuiltInPanelCodes panelCodes = BuiltInPanelCodes::Read();

private:
    void ClearState();
    void OpenDataModule();
    void SetStartupDefaults();
    void WatchOverrun();
    void SignalTick();

    bool started = false;
};

using Controller = ControllerInstance;

} // namespace caldrin
