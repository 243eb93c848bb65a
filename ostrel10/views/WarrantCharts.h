#pragma once
#include "Chart.h"
#include "PedestrianCriteria.h"

// The counted hours against a warrant's curves, from the criterion's last evaluation. They need no
// window.
namespace ostrel {

// With the curves of all four lane configurations, the intersection's own in front.
ChartContent FourHourChart(VolumeCurveCriterion& criterion, const Intersection& intersection);
ChartContent PeakHourChart(VolumeCurveCriterion& criterion, const Intersection& intersection);

ChartContent HoursAgainstCurve(VolumeCurveCriterion& criterion); // with the criterion's own curve
ChartContent PedestrianPeakChart(VolumeCurveCriterion& peakPart);

} // namespace ostrel
