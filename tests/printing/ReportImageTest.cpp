#include "PonReportImgUnit.h"
#include "PrintContext.h"
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// Pages of a few lines, as texts.
struct LowPages : TPrintContext {
    bool TextOnly() const override { return true; }
    bool NeedNewPage() const override { return pages.back().size() >= lines; }
    void NewPageForLines(int) override {}
    void StartNewPage() override { pages.emplace_back(); }
    void PrintLine(std::string_view text, eRptAlign, int) override {
        if (!text.empty()) pages.back().emplace_back(text);
    }

    std::size_t lines = 2;
    std::vector<std::vector<std::string>> pages{1};
};

TEST(ReportImage, ABrokenBlockGoesOnBelowItsOwnHeading) {
    TReportImage image;
    image.AddRowString("Intersection");
    image.AddRowString("Int Delay 7.2");
    image.AddCurRowFormat(lfNewSection);
    image.AddRowString("Approach NB");
    image.AddRowString("Delay 45.9");
    image.AddRowString("LOS E");
    image.SetSectionBottom();
    LowPages paper;
    image.Render(paper, {});
    EXPECT_THAT(paper.pages, ElementsAre(ElementsAre("Intersection", "Int Delay 7.2"),
                                         ElementsAre("Intersection", "Approach NB"),
                                         ElementsAre("Approach NB", "Delay 45.9"),
                                         ElementsAre("Approach NB", "LOS E")));
}

TEST(ReportImage, AHeadingOfTwoLinesIsRepeatedWhole) {
    TReportImage image;
    for (const auto& [row, format] : {std::pair{"Run 1", lfNewSection1},
                                      {"Delay", lfNewSection2},
                                      {"26.1", lfNone},
                                      {"31.4", lfNone}}) {
        image.AddCurRowFormat(format);
        image.AddRowString(row);
    }
    image.SetSectionBottom();
    LowPages paper;
    paper.lines = 3;
    image.Render(paper, {});
    EXPECT_THAT(paper.pages, ElementsAre(ElementsAre("Run 1", "Delay", "26.1"),
                                         ElementsAre("Run 1", "Delay", "31.4")));
}

} // namespace
