#include "EditorServices.h"
#include "PonMainFrm.h"
#include "ReportCommands.h"

bool EditorServices::ShowCoordinatability(LinkPlace link, bool naturalCycles) {
    PreviewCoordinatability(main, link, naturalCycles);
    return true;
}

void EditorServices::ShowTimingExchange(TimingExchange way, const std::string& /*caller*/) {
    main.Item(way == TimingExchange::Import ? "actionATMSImport" : "actionATMSExport")->trigger();
}
