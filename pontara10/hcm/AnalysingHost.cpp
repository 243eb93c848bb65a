#include "AnalysingHost.h"
#include "UnsigAnalysis.h"

bool AnalysingHost::PerformUnsigCalc(TCUnsig& intersection) {
    ::PerformUnsigCalc(intersection);
    return true;
}
