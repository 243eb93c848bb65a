#pragma once
#include "EnumSet.h"
#include "IniFile.h"
#include "PaintDevice.h"
#include <array>

enum eReportDisplay : uint8_t { rptColor, rptBW, rptNoPic };
enum eGraphOption { goShading, goHLines, goVLines };
using TGraphOptions = EnumSet<eGraphOption>;
enum ReportFont { kBodyFont, kTitleFont };

// Two lines above a page, then two below it; left and right in turn.
using PageTexts = std::array<std::string, 8>;

// How reports look.
struct ReportLook {
    PageTexts header{"%report_title%",
                     "",
                     "%report_title2%",
                     "%date%",
                     "%description% %data_date% %data_time% %alternative%",
                     "Pontara 10 Report",
                     "%analyst%",
                     "Page %page%"};
    int32_t page1 = 1; // the number on the first page
    eReportDisplay Display = rptColor;
    TGraphOptions graphOptions{goShading, goHLines};
    std::array<Colour, 2> shadeColors{0xC9B380, 0xE5D5B1}; // of headings, and of every second row
    std::array<std::string, 2> FontNames{"Arial Narrow", "Arial"}; // by ReportFont
    std::array<int32_t, 2> FontSizes{10, 12};                      // points
    std::array<int32_t, 2> FontStyle{0, 0};                        // FontStyleBits
};

// The look as a network keeps it in the settings file beside its own. A network that has none yet
// takes the defaults file's.
class TReportFormat : public ReportLook {
public:
    enum class Source { Network, Defaults };

    TReportFormat(IniFile ofNetwork, IniFile ofDefaults, std::string a_sect);
    virtual ~TReportFormat() = default;

    virtual void clear();
    virtual void ReadFromIni(Source source);
    void WriteToIni(); // the whole section at once; a file that can't be written is an exception

protected:
    bool UsesDefaults(Source source) const;
    const IniFile& FileOf(Source source) const {
        return UsesDefaults(source) ? defaultsFile : networkFile;
    }
    virtual void WriteKeys(IniFile& file) const;
    // for the error log
    virtual const char* WriteLabel() const { return "TReportFormat.WriteToIni"; }

    const std::string sect;

private:
    IniFile networkFile, defaultsFile;
};
