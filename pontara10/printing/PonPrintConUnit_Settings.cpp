#include "ActivityLog.h"
#include "Folders.h"
#include "PonPrintConUnit.h"
#include "PrintFonts.h"
#include "StoredText.h"
#include <algorithm>

void TPrintInfo::Assign(const TPrintInfo& print_info) {
    const int32_t page = mPageToShow, scale = FixedScale;
    *this = print_info;
    mPageToShow = page;
    FixedScale = scale;
}

QFont TPrintInfo::Font() const {
    return StoredFont(FontName, FontSize, FontStyle);
}

void TPrintInfo::SetFont(const QFont& font) {
    FontName = StoredText(font.family());
    FontSize = font.pointSize();
    FontStyle = StyleBitsOf(font);
}

void TPrintInfo::ReadFromIni(const IniFile& network) {
    Read(network.ReadInteger(sect, "InUse") != 0 ? network : Settings());
}

void TPrintInfo::WriteToIni(IniFile& network) const {
    IniFile& program = Settings();
    if (!Write(program, false)) AddToActivityLog("Print Settings", program.Error());
    if (!Write(network, true)) AddToActivityLog("Print Settings", network.Error());
}

static eMapScale ReadScale(const IniFile& file, const std::string& section, const char* key,
                           eMapScale otherwise) {
    const int32_t scale = file.ReadInteger(section, key, otherwise);
    return scale >= msFixed && scale <= msFitVert ? static_cast<eMapScale>(scale) : otherwise;
}

void TPrintInfo::Read(const IniFile& file) {
    for (std::size_t i = 0; i < Header.size(); ++i)
        Header[i] = file.ReadString(sect, "Header" + std::to_string(i), Header[i]);
    FontName = file.ReadString(sect, "FontName", FontName);
    FontSize = file.ReadInteger(sect, "FontSize", FontSize);
    FontStyle = file.ReadInteger(sect, "FontStyle", FontStyle);
    mMapScale = ReadScale(file, sect, "MapScale", mMapScale);
    mTimeSpaceMapScale = ReadScale(file, sect, "TSScale", mTimeSpaceMapScale);
    mPagesFitOn = file.ReadInteger(sect, "TSPages", mPagesFitOn);
}

bool TPrintInfo::Write(IniFile& file, bool ofNetwork) const {
    IniFile::Batch batch(file);
    file.EraseSection(sect);
    if (ofNetwork) file.WriteInteger(sect, "InUse", 1);
    for (std::size_t i = 0; i < Header.size(); ++i)
        file.WriteString(sect, "Header" + std::to_string(i), Header[i]);
    file.WriteString(sect, "FontName", FontName);
    file.WriteInteger(sect, "FontSize", FontSize);
    file.WriteInteger(sect, "FontStyle", FontStyle);
    file.WriteInteger(sect, "MapScale", mMapScale);
    file.WriteInteger(sect, "TSScale", mTimeSpaceMapScale);
    file.WriteInteger(sect, "TSPages", mPagesFitOn);
    return batch.Finish();
}
