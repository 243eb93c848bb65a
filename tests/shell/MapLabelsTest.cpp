#include "LabelRows.h"
#include "MapFigures.h"
#include "PonDXFEntsUnit.h"
#include "PonMainFrm.h"
#include "PonMapFrm.h"
#include "PonPropForm.h"
#include "TestFolders.h"
#include <gtest/gtest.h>
#include <QApplication>
#include <QTest>

namespace {

// A figure as the user finds it on the map.
struct Written {
    int approach, movement; // 0: the node's, the link's
    PointInfo at;           // in network units
    std::string text;
};

// The program as it runs, with a sample that has every kind of intersection.
class MapLabels : public testing::Test {
protected:
    MapLabels() {
        window.Start();
        EXPECT_EQ(net.OpenFile(SampleFile("Harbor Boulevard.pon"), true),
                  TSNetwork::OpenResult::Opened);
        Map().MapPanel1->DoZoomScale(8); // near enough for diagrams to show
        window.activateWindow();
        QApplication::processEvents();
    }
    TMapWnd& Map() const { return dynamic_cast<TMapWnd&>(*window.ChildForm(cwMap)); }
    QPoint Pixel(const PointInfo& at) const {
        const TMapPanel6& panel = *Map().MapPanel1;
        return {MulDiv(at.x - panel.GetPoint().x, 4, panel.GetScle()),
                MulDiv(panel.GetPoint().y - at.y, 4, panel.GetScle())};
    }
    void Click(const PointInfo& at) const {
        QTest::mouseClick(Map().MapPanel1, Qt::LeftButton, {}, Pixel(at));
    }
    void DoubleClick(const PointInfo& at) const {
        Click(at);
        QTest::mouseDClick(Map().MapPanel1, Qt::LeftButton, {}, Pixel(at));
        QTest::mouseRelease(Map().MapPanel1, Qt::LeftButton, {}, Pixel(at));
    }
    TPropSheet& Sheet() const {
        return dynamic_cast<TPropForm&>(*window.GetCurrentChildForm()).GetPropSheet();
    }

    std::vector<Written> LabelsOf(int node) const {
        std::vector<Written> labels;
        for (const SIM_ListItem* item = net.mDiagramScene->FirstSceneItem(); item;
             item = item->GetNext()) {
            const auto* text =
                dynamic_cast<const DText*>(static_cast<const SIM_SceneListItem*>(item));
            if (!text) continue;
            const PointInfo at{text->ptStart.x / 10, text->ptStart.y / 10, 0};
            const TSNetwork::InfoLabel* top = net.LabelAt(at);
            if (top && top->node == node && top->middle == at)
                labels.push_back({top->approach, LN_NONE, at, std::string(text->strText.view())});
        }
        return labels;
    }
    std::vector<Written> DiagramsOf(int node) const {
        std::vector<Written> rows;
        ForEachApproach(*net.NetNode(node), [&](const TSApproach& approach) {
            const auto* diagram =
                static_cast<const TVolDiagram*>(approach.mApproachVolDiagram.get());
            if (!diagram || !diagram->IsShown()) return;
            const auto corners = diagram->GetVolDiagramPolygon(diagram->mVolDiagramLineInfo,
                                                               diagram->mVolDiagramOffsetDr);
            const auto& tops = diagram->mDirVolDiagramHeight;
            for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
                if (tops[movement] == TVolDiagram::kNoRow) continue;
                const std::string text =
                    net.mMapDiagramType == ttLanes ? "lanes" : diagram->RowText(movement);
                if (text.empty()) continue;
                // a little within the row, in the middle of its length
                const int down = tops[movement] + 100, height = diagram->mMapDiagramHeight;
                const auto along = [&](int32_t PointInfo::*axis) {
                    return ((corners[0].*axis + corners[1].*axis) / 2 +
                            MulDiv(corners[3].*axis - corners[0].*axis, down, height)) /
                           10;
                };
                const PointInfo at{along(&PointInfo::x), along(&PointInfo::y), 0};
                TVolDiagram* top = nullptr;
                DirectionEnum found{};
                if (net.IsPointOnDiagram(at, top, found) && top == diagram && !net.LabelAt(at))
                    rows.push_back({approach.mApproachId, movement, at, text});
            }
        });
        return rows;
    }

    TfrmPontaraMain window;
    TSNetwork& net = *window.FLoadedNetwork;
};

// "1201'" and "1201", "70.2%" and "0.70", "30" and "30.1", "3,(8)" and "3", "U" and "Unsig"
bool Agree(const std::string& label, const std::string& cell) {
    const double shown = std::strtod(label.c_str(), nullptr),
                 held = std::strtod(cell.c_str(), nullptr);
    if (label.ends_with('%')) return std::abs(shown / 100 - held) < 0.0051;
    if (std::isdigit(label.front()) && label.find('(') == std::string::npos)
        return std::abs(shown - held) < 0.51;
    if (label == "Un" || label == "Lk") return cell == (label == "Lk" ? "1" : "0");
    const std::string bare = label.substr(label.front() == '(');
    return bare.starts_with(cell) || cell.starts_with(bare);
}

// A renamed row of a sheet is missed here.
TEST_F(MapLabels, ADoubleClickOpensTheCellWithTheFigure) {
    enum { Signal = 1, TwoWayStop = 2, Bend = 7, Roundabout = 9, AllWayStop = 11, Actuated = 12 };
    net.NetNode(Signal)->mNodeZone = std::string("Quay");
    const auto open = [this](const auto& row, auto labelsOf, bool isInSheets) {
        if (row.cell.sheet == cwNone || row.figure == 0) return;
        SCOPED_TRACE(row.command);
        window.Item(row.command)->trigger();
        int opened = 0;
        for (const int node : {Signal, TwoWayStop, Bend, Roundabout, AllWayStop, Actuated}) {
            std::vector<Written> labels = labelsOf(node);
            // each takes its time
            labels.resize(std::min<std::size_t>(labels.size(), node == Signal ? 3 : 1));
            for (const Written& label : labels) {
                window.DoOpenPropertyForm(cwMap, node, 0, true, fvSidePanel);
                DoubleClick(label.at);
                ASSERT_NE(window.DoGetCurFormType(), cwMap) << node << ": " << label.text;
                const TPropSheet& sheet = Sheet();
                const int col = sheet.Col(), row_ = sheet.Row();
                const std::string setting = sheet.RowInfo(row_).RowLabel;
                const std::string said = "node " + std::to_string(node) + ", " + label.text + ": " +
                                         setting + " " + sheet.GetCells(col, row_);
                EXPECT_EQ(window.DoGetCurrentI(), node) << said;
                EXPECT_EQ(window.DoGetCurrentD(), label.approach) << said;
                EXPECT_TRUE(std::ranges::any_of(row.cell.settings, [&](const auto& name) {
                    return setting.starts_with(name);
                })) << said;
                const bool isHeld = isInSheets && node != Roundabout && label.text != "U";
                if (isHeld) EXPECT_TRUE(Agree(label.text, sheet.GetCells(col, row_))) << said;
                ++opened;
            }
        }
        EXPECT_GT(opened, 0);
    };
    for (const auto& row : LabelRows())
        open(
            row, [this](int node) { return LabelsOf(node); },
            row.figure != giVolBal && row.figure != giScore && !IsEditionLabel(row.figure));
    for (const auto& row : DiagramRows())
        open(
            row, [this](int node) { return DiagramsOf(node); },
            row.figure != ttGreen && row.figure != ttYellow && row.figure != ttSplit &&
                row.figure != ttLanes);
}

TEST_F(MapLabels, WhatIsTypedAfterAClickGoesIntoItsCellButDelDoesNot) {
    constexpr int kNode = 3, kStemInNorth = 2, kNorth = 2, kEast = 4, kWest = 6;
    // where the keyboard is at each of them
    const auto press = [this](Qt::Key key) { QTest::keyClick(window.windowHandle(), key); };
    const auto type = [&](std::initializer_list<Qt::Key> keys) {
        std::ranges::for_each(keys, press);
    };
    const auto volume = [this](int approach) {
        return net.NetNode(kNode)->GetLG(approach, LN_LEFT_TURN)->mLaneGroupVolume;
    };
    const auto leftTurn = [&](int approach) {
        const auto rows = DiagramsOf(kNode);
        return std::ranges::find_if(rows,
                                    [=](const Written& row) {
                                        return row.approach == approach &&
                                               row.movement == LN_LEFT_TURN;
                                    })
            ->at;
    };
    const PointInfo eastward = leftTurn(kEast), westward = leftTurn(kWest);
    const PointInfo street = SApproach(*net.NetNode(kNode), kWest)->GetPointOnLink(30, 0).point;
    DoubleClick(eastward);
    type({Qt::Key_7, Qt::Key_1, Qt::Key_Return});
    Click(westward); // beside a sheet one click is enough
    type({Qt::Key_8, Qt::Key_2, Qt::Key_Return});
    EXPECT_EQ(volume(kEast), 71);
    EXPECT_EQ(volume(kWest), 82);

    // Beside the sheet of an intersection without such a leg, too
    const PointInfo northward = leftTurn(kNorth);
    DoubleClick(DiagramsOf(kStemInNorth).front().at);
    Click(northward);
    type({Qt::Key_9, Qt::Key_3, Qt::Key_Return});
    ASSERT_TRUE(net.NetNode(kNode));
    EXPECT_EQ(volume(kNorth), 93);

    // Whether the sheet was there before or came with the click
    for (const PointInfo& at : {westward, street, net.NetNode(kNode)->mCNodePoint, street}) {
        Click(at);
        press(Qt::Key_Delete);
        press(Qt::Key_Return);
        EXPECT_EQ(volume(kWest), 82);
        EXPECT_TRUE(net.NetNode(kNode));
    }

    // Without a sheet the map has all keys.
    DoubleClick(eastward);
    window.DoOpenPropertyForm(cwMap, -1, 0, true, fvSidePanel);
    QTest::keyClick(window.windowHandle(), Qt::Key_Return, Qt::ShiftModifier); // of no intersection
    int saves = 0;
    QObject::connect(window.Item("dxbSaveAs"), &QAction::triggered, &window, [&] { ++saves; });
    QTest::keyClick(window.windowHandle(), Qt::Key_A, Qt::ControlModifier);
    EXPECT_EQ(saves, 1);
}

} // namespace
