#pragma once
#include "HeaderMacros.h"
#include "IniFile.h"
#include "PaintDevice.h"
#include <array>
#include <filesystem>
#include <QPainter>

// What a window prints: its picture in a frame, with eight texts around it. Its code is divided by
// topic:
//   PonPrintConUnit.cpp           the printer's page, and what is drawn on it
//   PonPrintConUnit_Settings.cpp  the user's settings and their files

enum eMapScale { msFixed, msFitHorz, msFitVert };

struct TPrintInfo {
    std::string sect = "Printing60"; // of the settings files
    // Lines above the picture, then below it; left and right in turn. %date% and the like stand for
    // values.
    std::array<std::string, 8> Header{
        "%title%",    "",          "%view%", "%date%", "%description% %alternative%",
        "%filename%", "%analyst%", ""};
    std::string FontName = "Arial";
    int32_t FontSize = 10;
    int32_t FontStyle = 1; // bits: bold, italic, underlined, struck out
    int32_t FixedScale = 0;
    eMapScale mMapScale = msFixed, mTimeSpaceMapScale = msFixed;
    int32_t mPagesFitOn = 1;
    int32_t mPageToShow = 1;

    void Assign(const TPrintInfo& print_info); // all but the page to show and FixedScale
    QFont Font() const;                        // in points
    void SetFont(const QFont& font);

    // A network may have settings of its own in the file beside it; all others use those that were
    // stored last.
    void ReadFromIni(const IniFile& network);
    void WriteToIni(IniFile& network) const;

private:
    void Read(const IniFile& file);
    bool Write(IniFile& file, bool ofNetwork) const;
};

// A printer's sheet, in its dots.
struct PrinterPage {
    DevicePoint pixelsPerInch, size;
    // of the place where the printer counts from, beyond the edge that it can't print
    DevicePoint offset;
};

// The page of a printout. All positions are dots of the printer, on paper as in a preview.
class TPrinterObject {
public:
    TPrinterObject();
    virtual ~TPrinterObject() = default;

    void SetPrintLayout(const QPaintDevice& screen); // on the printer that is chosen
    void SetPrintLayout(DevicePoint screenPixelsPerInch, const PrinterPage& page);

    // From the screen's pixels to the printer's dots
    int XScreenToOutput(int x) const;
    int YScreenToOutput(int y) const;

    // The frame and the texts around it
    void PrintPageDecoration(QPainter& canvas, const QString& caption,
                             const QString& formDesc) const;
    QString ExpandHeader(int header, const QString& caption, const QString& formDesc) const;

    TPrintInfo mPrintInfo;
    HeaderVariables variables;
    bool mIsBlackWhite;
    int32_t mPageToUse = 100; // percent of the height

    DevicePoint mScreenPixelsPerLogInch, mPrinterPixelsPerLogInch;
    DevicePoint mPrinterPixelsSize; // of the sheet
    DeviceRect mImagePrintRect;     // half an inch from the sides, an inch from top and bottom
    DevicePoint mImagePrintPixelSize, mImagePrintScreenSize;
};
