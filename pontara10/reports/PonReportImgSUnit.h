#pragma once
#include "PonReportImgUnit.h"

class TCNetwork;
class TCNode;
class TCTimePlan;

// A table of an intersection with its pictures: arrows above the columns, lanes in place of one
// row, the split diagram. Where the output has no pictures, the rows print as texts.
class TSReportImage : public TReportImage {
public:
    explicit TSReportImage(TCNetwork& a_net) : net(a_net) {}

    void clear() override;
    // both must live until it is rendered
    void SetReportImageNode(TCNode& a_int, TCTimePlan* a_tp, bool a_bColor);

    int laneConfigRow = -1;    // printed as lanes
    int nSplitPicRow = -1;     // the split diagram stands before this row
    bool bDoColumnPic = false; // arrows above the columns
    bool bPhaseReport = false; // the columns are phases

protected:
    int ReportHeightInLines(const TPrintContext& pc) const override;
    void PicHeadings(TPrintContext& pc, int leftCol) override;
    void PrintReportLine(TPrintContext& pc, eRptAlign alignment, int r, int leftCol) override;

private:
    int ColumnsEnd(const TPrintContext& pc, int leftCol) const;
    void PrintLanePictures(TPrintContext& pc, int leftCol);
    void PrintSplitDiagram(TPrintContext& pc);

    TCNetwork& net;
    TCNode* node = nullptr;
    TCTimePlan* tp = nullptr;
    bool bColor = true;
};
