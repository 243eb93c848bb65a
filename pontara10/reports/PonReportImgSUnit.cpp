#include "PonReportImgSUnit.h"
#include "PonNodeUnit.h"
#include "ReportPictures.h"

void TSReportImage::clear() {
    TReportImage::clear();
    bPhaseReport = bDoColumnPic = false;
    nSplitPicRow = laneConfigRow = -1;
    bColor = true;
    node = nullptr;
    tp = nullptr;
}

void TSReportImage::SetReportImageNode(TCNode& a_int, TCTimePlan* a_tp, bool a_bColor) {
    node = &a_int;
    tp = a_tp;
    bColor = a_bColor;
}

int TSReportImage::ReportHeightInLines(const TPrintContext& pc) const {
    const int pictures = (nSplitPicRow >= 0 ? 6 : 0) + (bDoColumnPic ? 3 : 0);
    return TReportImage::ReportHeightInLines(pc) + (pc.DoesBitmaps() ? pictures : 0);
}

int TSReportImage::ColumnsEnd(const TPrintContext& pc, int leftCol) const {
    return std::min(static_cast<int>(columns.size()), leftCol + pc.NumbColumns());
}

void TSReportImage::PicHeadings(TPrintContext& pc, int leftCol) {
    if (!pc.DoesBitmaps() || !bDoColumnPic) return;
    using enum TPrintContext::AfterPicture;
    const int end = ColumnsEnd(pc, leftCol);
    for (int c = leftCol; c < end; ++c) {
        const auto [nodeId, approach, movement, phase] = columns[c];
        const ReportPicture icon = bPhaseReport
                                       ? PhasePicture(*tp, approach)
                                       : MovementPicture(*net.NetNode(nodeId), approach, movement);
        pc.PrintContextBitmap(c - leftCol + 1, icon, c == end - 1 ? NextLine : SameLine);
    }
}

void TSReportImage::PrintReportLine(TPrintContext& pc, eRptAlign alignment, int r, int leftCol) {
    if (r == laneConfigRow && pc.DoesBitmaps()) return PrintLanePictures(pc, leftCol);
    TReportImage::PrintReportLine(pc, alignment, r, leftCol);
    if (nSplitPicRow == r + 1 && leftCol == 0 && tp && pc.DoesBitmaps()) PrintSplitDiagram(pc);
}

void TSReportImage::PrintLanePictures(TPrintContext& pc, int leftCol) {
    for (int c = leftCol; c < ColumnsEnd(pc, leftCol); ++c) {
        const auto [nodeId, approach, movement, phase] = columns[c];
        if (const TCLaneGroup* group = net.NetNode(nodeId)->GetLG(approach, movement))
            pc.PrintContextBitmap(c - leftCol + 1, LanesPicture(*group),
                                  TPrintContext::AfterPicture::SameLine);
    }
    pc.PrintLine("Lane Configurations", eRptAlign::left);
}

void TSReportImage::PrintSplitDiagram(TPrintContext& pc) {
    const int width =
        MulDiv(pc.mPrintContextWidth, pc.mScreenPixelsPerLogInch.x, pc.mPrinterPixelsPerLogInch.x);
    const ReportPicture diagram = SplitsPicture(*tp, width, bColor ? rptColor : rptBW);
    pc.PrintLine("", eRptAlign::bottom);
    pc.SelectFont(*rf, kBodyFont);
    const int height = pc.mPrintContextTextHeight + pc.YScreenToOutput(diagram.size.height());
    if (pc.mPageCurY + height > pc.mPrintContextHeight) pc.StartNewPage();
    pc.PrintLine("Splits and Phases:     " + node->GetIntNameEx(true), eRptAlign::left);
    pc.PrintContextBitmap(0, diagram, TPrintContext::AfterPicture::NextLine);
    pc.PrintLine("", eRptAlign::bottom);
}
