#include "MVVMControllerUnit.h"
#include "viewBase.h"
#include "viewFrameDrawerPanel.h"
#include "viewModelBaseGrid.h"
#include <gtest/gtest.h>
#include <QHBoxLayout>
#include <QLabel>
#include <QPointer>

namespace {

struct Exchange : TModelBase {
    explicit Exchange(bool works) : works(works) {}
    bool Init(bool) override { return works; }
    bool works;
};
struct Wizard : TViewModelBase {
    void Init() override { UpdateView(); }
    void NodeIDChanged() override { ++moves; }
    int moves = 0;
};
struct WizardView : TViewFormBase {
    void NotifyEvent() override { show(); }
};

TEST(OverlayViews, AViewComesWithItsModelsAndDisplacesTheOneBefore) {
    TMVVMController& controller = TMVVMController::GetInstance();
    TModelBase network;
    bool works = true;
    controller.RegisterModels(
        {{mdlATMSIntegration, [&] { return std::make_unique<Exchange>(works); }, {}, mdlNetwork},
         {mdlNetwork, {}, [&]() -> TModelBase& { return network; }}});
    controller.RegisterViewModels(
        {{vmATMSImport, [] { return std::make_unique<Wizard>(); }, mdlATMSIntegration}});
    controller.RegisterViews(
        {{vATMSImport, [] { return std::make_unique<WizardView>(); }, vmATMSImport, "ATMS Int."}});
    QWidget panel;

    const QPointer<TViewFormBase> first =
        controller.CreateFormView(vATMSImport, &panel, "Ribbon Bar", {});
    ASSERT_TRUE(first);
    EXPECT_FALSE(first->isHidden());
    auto& wizard = static_cast<Wizard&>(*first->GetViewModel());
    EXPECT_EQ(wizard.GetModels().at(0)->GetRequiredModels(), std::vector{&network});
    for (const ViewParameter& node : {ViewParameter(7), ViewParameter(7), ViewParameter("8")})
        wizard.ChangeNodeIDRequest(node);
    EXPECT_EQ(wizard.moves, 1);

    const QPointer<TViewFormBase> second =
        controller.CreateFormView(vATMSImport, &panel, "Node Settings", {});
    // still there: the request may have come from one of its handlers
    EXPECT_TRUE(first->isHidden());
    EXPECT_EQ(controller.GetFormAtPosition(vpRight), second);
    controller.FreeViews();
    EXPECT_FALSE(second);

    works = false;
    EXPECT_EQ(controller.CreateFormView(vATMSImport, &panel, {}, {}), nullptr);
    EXPECT_EQ(controller.FFailedToLoadID, mdlATMSIntegration);
    EXPECT_FALSE(controller.IsFormOccupyingPosition(vpRight));
}

TEST(OverlayViews, TheDrawerSlidesShutAndOpenAgainstTheRightEdge) {
    QWidget panel;
    auto* view = new QWidget(&panel);
    auto* drawer = new TframeDrawerPanel(view);
    auto* row = new QHBoxLayout(view);
    row->addWidget(drawer);
    row->addWidget(new QLabel("A text that wants its room"));
    view->setGeometry(300, 23, 465, 400);
    panel.show();
    const auto slide = [&] {
        for (drawer->imgExpandClick(); drawer->IsSliding();) drawer->animationTimerTimer();
        return view->geometry();
    };
    EXPECT_EQ(slide(), QRect(754, 23, 11, 400));
    EXPECT_EQ(slide(), QRect(300, 23, 465, 400));
}

struct Movements : TviewModelBaseGrid {
    Movements() : TviewModelBaseGrid("Movements") {
        fGridController.fRowList = {{0, 4, LN_LEFT_TURN, "EBL", 0, true},
                                    {1, 6, LN_U_TURN, "WBU"},
                                    {2, 6, LN_THRU, "WBT", 0, true}};
        fGridController.fColumnList = {{.fName = "Label", .fClass = tStringColumn{}},
                                       {.fName = "Volume",
                                        .fClass = tNumberColumn{},
                                        .OnGetData = [](TGridColumn&, const TGridRow& row, bool&) {
                                            return GridValue(int64_t{100} + row.fRowID);
                                        }}};
        DoBuildGridCells();
        DoRecreateTable();
        DoFillTable();
    }
};

TEST(GridViewModel, HiddenRowsAreNoRecords) {
    Movements grid;
    grid.DoApplyFilterToGridDataset();
    EXPECT_EQ(grid.fGridDataset.Filter(), "(Label <> 'WBU')");
    EXPECT_EQ(grid.fGridDataset.Records().at(1).Int("Volume"), 102);
    EXPECT_EQ(grid.fGridController.DoGetGridVisibileRowIndexForRecord(1), 2);
    EXPECT_EQ(grid.fGridController.DoGetGridFilteredRecordIndexFromRowList(2), 1);

    for (int twice = 0; twice < 2; ++twice) grid.AddDatasetFilter("Volume", 100, foNotEqual);
    EXPECT_EQ(grid.fGridDataset.Filter(), "(Label <> 'WBU') and VOLUME<>100");
    EXPECT_EQ(grid.fGridDataset.Records().size(), 1u);
    grid.RemoveDatasetFilter("Volume", 100, foNotEqual);
    EXPECT_EQ(grid.fGridDataset.Records().size(), 2u);
}

TEST(GridViewModel, AValueIsMadeOneOfItsColumn) {
    const struct {
        GridColumnClass holds;
        GridValue given, made;
        std::string message;
    } cases[] = {
        {tFloatColumn{}, {}, int64_t{0}, ""},
        {tFloatColumn{}, "12", int64_t{0}, "Invalid Floating Point assignment in data field "},
        {tNumberColumn{}, 7.9, int64_t{7}, ""},
        {tStringColumn{}, 2.0, "", "Invalid String assignment in data field "},
        {tBooleanColumn{}, {}, {}, "Invalid Boolean  assignment in data field "}};
    for (auto [holds, value, made, message] : cases) {
        std::string answer;
        EXPECT_EQ(TviewModelBaseGrid::DoValidateInputValue({.fClass = holds}, value, answer),
                  message.empty());
        EXPECT_EQ(value, made);
        EXPECT_EQ(answer, message);
    }
}

} // namespace
