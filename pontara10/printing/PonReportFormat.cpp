#include "PonReportFormat.h"
#include "CodePageText.h"
#include "CommonExceptionsUnit.h"

namespace {
constexpr int kLargestFont = 200; // points

std::string Key(const char* name, std::size_t index) {
    return name + std::to_string(index);
}
} // namespace

TReportFormat::TReportFormat(IniFile ofNetwork, IniFile ofDefaults, std::string a_sect)
    : sect(std::move(a_sect)), networkFile(std::move(ofNetwork)),
      defaultsFile(std::move(ofDefaults)) {}

void TReportFormat::clear() {
    static_cast<ReportLook&>(*this) = {};
}

bool TReportFormat::UsesDefaults(Source source) const {
    return source == Source::Defaults || networkFile.ReadInteger(sect, "InUse") == 0;
}

void TReportFormat::ReadFromIni(Source source) {
    clear();
    const IniFile& file = FileOf(source);
    for (std::size_t i = 0; i < header.size(); ++i)
        header[i] = file.ReadString(sect, Key("Headers", i), header[i]);
    page1 = file.ReadInteger(sect, "Page1", page1);
    if (const int display = file.ReadInteger(sect, "Display", Display);
        display >= rptColor && display <= rptNoPic)
        Display = static_cast<eReportDisplay>(display);
    graphOptions = TGraphOptions::FromBits(file.ReadInteger(sect, "Lines", graphOptions.ToBits()));
    for (const ReportFont i : {kBodyFont, kTitleFont}) {
        shadeColors[i] = file.ReadInteger(sect, Key("Colors", i), shadeColors[i]);
        FontNames[i] = file.ReadString(sect, Key("FontName", i), FontNames[i]);
        if (const int size = file.ReadInteger(sect, Key("FontSize", i));
            size > 0 && size <= kLargestFont)
            FontSizes[i] = size;
        FontStyle[i] = file.ReadInteger(sect, Key("FontStyle", i), FontStyle[i]);
    }
}

void TReportFormat::WriteToIni() {
    try {
        IniFile::Batch batch(networkFile);
        networkFile.EraseSection(sect);
        WriteKeys(networkFile);
        if (!batch.Finish()) throw EInOutError(FromDisplay(networkFile.Error()));
    } catch (std::exception& e) { RaisePreparedException(e, WriteLabel()); }
}

void TReportFormat::WriteKeys(IniFile& file) const {
    file.WriteInteger(sect, "InUse", 1);
    for (std::size_t i = 0; i < header.size(); ++i)
        file.WriteString(sect, Key("Headers", i), header[i]);
    file.WriteInteger(sect, "Page1", page1);
    file.WriteInteger(sect, "Display", Display);
    file.WriteInteger(sect, "Lines", graphOptions.ToBits());
    for (const ReportFont i : {kBodyFont, kTitleFont}) {
        file.WriteInteger(sect, Key("Colors", i), shadeColors[i]);
        file.WriteString(sect, Key("FontName", i), FontNames[i]);
        file.WriteInteger(sect, Key("FontSize", i), FontSizes[i]);
        file.WriteInteger(sect, Key("FontStyle", i), FontStyle[i]);
    }
}
