#include "Tolvar.h"
#include "Configuration.h"
#include "PanelServer.h"
#include <optional>

namespace {

// Lives from the loading of the library to its unloading.
struct Library {
    tolvar::ControllerTable table;
    std::optional<tolvar::PanelServer> panel;

    Library() {
        tolvar::XMP_Parse("vc.xml", table);
        panel.emplace(table);
    }
    ~Library() {
        panel.reset();
        tolvar::ExportConfiguration("export.vc.xml", table);
    }
} library;

} // namespace

int TOLVARinitControl(int id, int type, unsigned address, int udpPort) {
    try {
        return library.table.InitControl(id, type, address, udpPort);
    } catch (const std::bad_alloc&) { return -1; }
}

int TOLVARgetData(int id, int code, int index, int subIndex, int spare1, int spare2,
                  unsigned value) {
    return library.table.GetData(id, {code, index, subIndex, spare1, spare2, value});
}

int TOLVARsetData(int id, int code, int index, int subIndex, int spare1, int spare2,
                  unsigned value) {
    return library.table.SetData(id, {code, index, subIndex, spare1, spare2, value});
}

int TOLVARgetStruct(int id, int code, void* buffer, int length) {
    return library.table.GetStruct(id, code, buffer, length);
}

int TOLVARsetStruct(int id, int code, void* buffer, int) {
    return library.table.SetStruct(id, code, buffer);
}

void TOLVARterminateThread() {
    if (library.panel) library.panel->Stop();
}
