#include "PonReportImgUnit.h"
#include "PrintContext.h"
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// Pages of two lines, as texts.
struct LowPages : TPrintContext {
    bool TextOnly() const override { return true; }
    bool NeedNewPage() const override { return pages.back().size() >= 2; }
    void NewPageForLines(int) override {}
    void StartNewPage() override { pages.emplace_back(); }
    void PrintLine(std::string_view text, eRptAlign, int) override {
        if (!text.empty()) pages.back().emplace_back(text);
    }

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

} // namespace
