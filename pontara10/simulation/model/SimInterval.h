#pragma once
#include "DataFilePlaces.h"
#include "SimNames.h"
#include <string>

namespace quillon {

enum eStartCond : uint8_t { stContinue, stQuick, stClear };

// One stretch of a run. Times are tenths of a second after midnight.
struct TInterval {
    sVolAdjusts mIntervalVolAdjusts{vaGrowth};
    std::string mIntvlComment;
    int32_t mIntervalStartTime = 252000;
    int32_t mIntvlDuration = 9000;
    bool mIsRecordIntvl = true;
    int32_t mIntervalPercentile = 50;
    std::string PlanID;    // of the timing file; empty for the run's own
    int32_t dataTime = -1; // of the counts that it uses; below 0 for its own start
    eStartCond mIntervalStartCondition = stContinue;
    int32_t randomSeed = 1; // of interval 0 alone; 0 takes the clock
};

inline void SetIntervalDefaults(TInterval& interval) {
    interval = {};
}

// Which data files take the place of the network's own volumes and timings. Paths are as the
// settings file holds them: in the files' code page, and where they are relative, to the network's
// folder (see DataFilePath).
struct SimDataSettings {
    bool bVolData = false, bTimeData = false;
    std::string dataFile; // one file, or the pattern of a set in its folder
    std::string dataTimeFile = "Timing.csv";
    int32_t dataDate = 0; // of the counts, days since 30 December 1899
    TVolumeStyle volStyle = vsCSV;
    std::string defPlanID = "AMPEAK"; // of intervals that name none

    const std::string& PlanOf(const TInterval& interval) const {
        return interval.PlanID.empty() ? defPlanID : interval.PlanID;
    }
};

} // namespace quillon
