#include "EditorServices.h"
#include "PonMainFrm.h"
#include "ReportCommands.h"

bool EditorServices::ShowCoordinatability(LinkPlace link, bool naturalCycles) {
    PreviewCoordinatability(main, link, naturalCycles);
    return true;
}

void EditorServices::ShowTimingExchange(TimingExchange way, const std::string& caller) {
    main.Exchange().Open(way, caller);
}
