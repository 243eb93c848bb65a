#pragma once
#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

class SIM_Scene;

namespace quillon {

enum eObType : uint8_t { otNone, otVeh, otSig, otAct, otToll }; // what an information box shows

// How much of the world a map shows, and how finely. As it is made: all, in every detail.
struct MapSight {
    int32_t left = INT32_MIN, top = INT32_MAX, right = INT32_MAX, bottom = INT32_MIN;
    double unitsAPixel = 0;

    bool Holds(double x, double y, int margin) const {
        return x + margin >= left && x - margin <= right && y + margin >= bottom &&
               y - margin <= top;
    }
};

// All that the engine asks of its window and of the devices around it. Left alone, it is a
// simulation without a window.
class ISimWindow {
public:
    virtual ~ISimWindow() = default;

    // The map. A window that shows none is spared the scenes.
    virtual bool ShowsMap() const { return false; }
    virtual MapSight Sight() const { return {}; } // the scenes are good for it alone
    virtual void UpdatePaintMap(std::unique_ptr<SIM_Scene> traffic);
    virtual void DisplayPlayTime(int32_t /*time*/) {}
    virtual void DisplaySpeed() {} // by TScheduler::GetSpd
    virtual void doMapDisplay() {} // a recording has ended whose measures were asked for
    // A viewer of earlier times, if one is open, lets go of the file that is about to be written.
    virtual void StopDazUzor() {}

    // Information boxes
    virtual void UpdateChildren() {}
    virtual bool IsChild(eObType, int /*id*/, bool /*del*/) { return false; }
    virtual void AddInfoLine(eObType, int /*id*/) {}

    // The progress of seeding and recording
    virtual void ShowStatus(const std::string& /*caption*/, int32_t /*endTime*/) {}
    virtual void UpdateStatus() {}
    virtual void CloseStatus() {}

    // Runs and what follows them
    virtual void FillRunCombo() {}
    virtual void ShowReportSetup() {}
    enum class OldRuns { Keep, Delete, RecordNothing };
    virtual OldRuns AskToDeleteRuns(const std::vector<std::filesystem::path>& /*names*/) {
        return OldRuns::Keep;
    }
    // Before a recording that the user has asked for: reads the network again if it has been saved
    // anew. False when there is none left.
    virtual bool TakeSavedNetwork() { return true; }
    virtual bool MayStoreSettings() { return true; } // beside the network, for all who simulate it
    virtual void ReleaseTrajectoryButton() {}
    virtual bool ContinuousPlay() const { return false; }

    // While a video is recorded, playback advances one frame a step instead of following the clock.
    virtual bool VideoIsRecording() const { return false; }
    virtual int VideoFramePeriodMillis() const { return 0; }
    virtual double VideoRecordSpeed() const { return 1; }
    virtual void StopVideoRecord() {}
    int32_t mCurVideoFrameTick = 0; // milliseconds of network time since the video began

    virtual bool TestBoxReady(int32_t time); // with a controller interface: the next tick is due
    virtual uint32_t TickCount() const;      // milliseconds; wraps round
    virtual void Sleep(int milliseconds);
};

} // namespace quillon
