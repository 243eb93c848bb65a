#include "EditorServices.h"
#include "PonMainFrm.h"

void EditorServices::ShowTimingExchange(TimingExchange way, const std::string& /*caller*/) {
    main.Item(way == TimingExchange::Import ? "actionATMSImport" : "actionATMSExport")->trigger();
}
