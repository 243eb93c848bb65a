#include "OlderScenes.h"
#include "IniFile.h"
#include "PonNetworkUnit.h"

void quillon::KeepUnitsOfOlderScenes(const TCNetwork& net) {
    constexpr const char *kViewer = "Orvik10", *kUnits = "OlderFilesMetric";
    IniFile settings = net.CreateNetIniFileObject();
    if (settings.ReadString(kViewer, kUnits).empty())
        settings.WriteBool(kViewer, kUnits, net.mIsMetric);
}
