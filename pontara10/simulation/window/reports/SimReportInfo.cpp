#include "SimReportInfo.h"
#include "Folders.h"
#include "PonNetworkUnit.h"

namespace quillon {

static std::string ArterialKey(std::size_t index) {
    return "Arterial" + std::to_string(index);
}

TReportInfo::TReportInfo(const TCNetwork& net)
    : TReportFormat(net.CreateNetIniFileObject(), TCNetwork::NetDefaultsIniFile(), "ReportQL50") {
    TReportInfo::clear();
}

void TReportInfo::clear() {
    TReportFormat::clear();
    header = {"%report_title%", "",          "%alternative%", "%date%", "%description%",
              "Quillon Report", "%analyst%", "Page %page%"};
    Options = {};
    section = sctMove;
    arts.clear();
    IntSel = 0;
    curZone = kAnyZone;
}

void TReportInfo::ReadFromIni(Source source) {
    TReportFormat::ReadFromIni(source);
    const IniFile& file = FileOf(source);
    Options = sReportOptions::FromBits(static_cast<uint32_t>(file.ReadInteger(sect, "Options")));
    if (const int stored = file.ReadInteger(sect, "section", sctMove);
        stored >= sctApp && stored <= sctTotal)
        section = static_cast<eReportSection>(stored);
    if (UsesDefaults(source)) return;
    IntSel = file.ReadInteger(sect, "IntSel");
    curZone = file.ReadString(sect, "Zone", kAnyZone);
    for (std::string name; arts.size() < kMostArterials &&
                           !(name = file.ReadString(sect, ArterialKey(arts.size()))).empty();)
        arts.push_back(name);
}

void TReportInfo::WriteKeys(IniFile& file) const {
    TReportFormat::WriteKeys(file);
    for (IniFile* settings : {&Settings(), &file}) {
        settings->WriteInteger(sect, "Options", static_cast<int32_t>(Options.ToBits()));
        settings->WriteInteger(sect, "section", section);
    }
    file.WriteInteger(sect, "IntSel", IntSel);
    file.WriteString(sect, "Zone", curZone);
    for (std::size_t j = 0; j <= arts.size() && j < kMostArterials; ++j)
        file.WriteString(sect, ArterialKey(j), j < arts.size() ? arts[j] : "");
}

} // namespace quillon
