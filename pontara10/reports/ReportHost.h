#pragma once
#include "PonReportFormat.h"

class SIM_ReportRows;

// What reports ask of the main program. Left alone, the reports that others write stay empty.
class IReportHost {
public:
    enum class StudyReport { DrivewayDistribution, ImpactedIntersections };
    enum class Output { Print, Preview };

    virtual ~IReportHost() = default;
    virtual void ShowProgress(const std::string& /*text*/) {} // empty: the work has ended
    virtual void DoReportTimeTracker(SIM_ReportRows& /*rows*/) {}
    virtual void ReportTrafficImpact(StudyReport, Output, const PageTexts& /*withMacros*/) {}
};
