#pragma once
#include "PonDirections.h"
#include "PonReportRows.h"
#include "PrintContext.h"

// What a data column is about. Approach 10 stands for a phase that has no lane group.
struct ReportColumn {
    int mReportColumnNodeId = 0;
    int mReportColumnAppId = 0;
    DirectionEnum mReportColumnDir = LN_NONE;
    int mReportColumnParam = 0; // the section's own; mostly a phase
};

// One table of a report, and how it gets onto pages. A table that is too long goes on below the
// repeated heading of its broken block; one that is too wide prints its first section once for each
// group of columns.
class TReportImage : public SIM_ReportRows {
public:
    TReportImage() { TReportImage::clear(); }

    virtual void clear(); // the first row is a heading, unless NoColumnHeader follows
    void NoColumnHeader() override;
    void StartNewSection() override;
    void AddCol(int i, int d, DirectionEnum lg, int p) { columns.push_back({i, d, lg, p}); }
    // a row of its own, after the last one
    void AddLine(std::string_view text, TLineFormat format = lfNone);

    void Render(TPrintContext& pc, const ReportLook& a_rf);

    std::vector<ReportColumn> columns;

protected:
    virtual int ReportHeightInLines(const TPrintContext& pc) const;
    virtual void PicHeadings(TPrintContext& /*pc*/, int /*leftCol*/) {} // above the heading row
    virtual void PrintReportLine(TPrintContext& pc, eRptAlign alignment, int r, int leftCol);

    const ReportLook* rf = nullptr; // while rendering

private:
    int HeadingAbove(int r) const;
    int PrintPass(TPrintContext& pc, int start, int leftCol);
    void PrintTitle(TPrintContext& pc) const;
    void PrintRule(TPrintContext& pc, int percentBelow) const;
    bool HasHeaderRow() const { return SectionTop(1) == 0 && SectionBottom(1) > 0; }
};
