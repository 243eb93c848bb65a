#include "ReportPictures.h"
#include "IconStrip.h"
#include "LaneArrows.h"
#include "PonSplitPicUnit.h"
#include "ReportTable.h"

ReportPicture MovementPicture(const TCNode& node, int approach, int movement) {
    constexpr int kPhaseWithoutMovement = 35;
    const TCLaneGroup* group = node.GetLG(approach, movement);
    if (!group && approach != kPhaseOnlyColumn) return {{kStripIconSize, kStripIconSize}};
    const int icon =
        group ? TurnPictureId(approach, group->mDestinationApproachId) : kPhaseWithoutMovement;
    return {{kStripIconSize, kStripIconSize}, [icon](QPainter& canvas) {
                DrawStripIcon(canvas, {0, 0, kStripIconSize, kStripIconSize}, icon, false,
                              QPainter::CompositionMode_SourceOver, Qt::black);
            }};
}

ReportPicture LanesPicture(const TCLaneGroup& group) {
    constexpr int kWidth = 32;
    return {{kWidth, kLaneSymbolHeight}, [&group](QPainter& canvas) {
                const SharedSides shared = SharedSidesOf(group);
                DrawLaneArrows(canvas, {kWidth, 0},
                               {group.mLaneGroupDirection, group.mLaneGroupLanesNumber,
                                shared.right, shared.left});
            }};
}

ReportPicture PhasePicture(TCTimePlan& plan, int phase) {
    return {{kStripIconSize, kStripIconSize}, [&plan, phase](QPainter& canvas) {
                DrawPhaseIcon(plan, 0, phase, canvas, {0, 0}, PedAndHold::Draw);
            }};
}

ReportPicture SplitsPicture(TCTimePlan& plan, int width, eReportDisplay display) {
    QFont font("Arial");
    font.setPixelSize(11);
    font.setHintingPreference(QFont::PreferNoHinting);
    TSplitPic diagram(font);
    diagram.SetTimePlan(static_cast<TSTimePlan*>(&plan));
    return {{width, diagram.Height()}, [=](QPainter& canvas) {
                diagram.PaintSplitPic(canvas, width,
                                      display == rptColor ? TSplitPic::Greens::Coloured
                                                          : TSplitPic::Greens::White,
                                      TSplitPic::Medium::Paper);
                canvas.setPen(QPen(Qt::black, 1));
                canvas.setBrush(Qt::NoBrush);
                canvas.drawRect(0, 0, width, diagram.Height());
            }};
}
