// The outline of a link: twelve points counter-clockwise, up the right edge, across the stop bar,
// down the left edge.
//
//                     9-----------8
//     11-----------10             |
//      |             traffic -->  |  stop bar
//     0..2----------3             |
//                     4----------5..7
//
// The left edge has a storage bay from 9 to 8 with its taper from 10 to 9, the right edge one from
// 4 to 5 with its taper from 3 to 4. Where a channelised right turn leaves or joins, the points 5,
// 6 and 1, 2 are its ends.
#include "PonNodestUnit.h"

void TLink::CalcOutlinePts() {
    const TLink* reverse = GetReverseLink();
    if (!reverse) return;
    auto& points = mOutlinePnts;
    const TCApproach& approach = *mLinkApproach;
    // One line for a straight street; on a curve the tangents at its two ends
    const LineInfo entryDraft = GetLinkDraftEntryLine(), draft = GetLinkDraftExitLine();
    const LineInfo reverseBar = LineBetween(reverse->mStopL, reverse->mStopR);
    const bool hasLanes = mLinkLanesNumberAtExit > 0, twoWayLeft = approach.TWLTL > 0;
    const auto moved = [](LineInfo line, int offset) {
        OffsetLine(line, offset);
        return line;
    };

    // The entry
    points[7] = mStopR;
    points[0] = reverse->mStopL;
    points[11] = hasLanes ? reverse->mStopR : points[0];
    mLeftSidePnts[3] = points[11];
    if (hasLanes && reverseBar.length != 0) {
        LineIntersection(reverseBar, moved(entryDraft, mLeftPocketWidth), mLeftSidePnts[3]);
        points[11] = mLeftSidePnts[3];
        if (twoWayLeft)
            LineIntersection(reverseBar,
                             moved(entryDraft, mLeftPocketWidth - mMedianWidthUp / 2 - 1),
                             points[11]);
    }
    points[1] = points[2] = points[0];
    if (reverse->mReverseLinkHasIncomingRTI) {
        points[1] = reverse->mRTInLeftPoint;
        points[2] = reverse->mRTInRightPoint;
    }
    const LineInfo entry = GetLinkEntryLine(), exit = GetLinkExitLine();
    const auto placeOn = [](const LineInfo& line, PointInfo& point) {
        point = StationToPoint(line, PointToStation(line, point));
    };
    for (const int i : {0, 1, 2, 11}) {
        mOutlineSIs[i] = PointToStation(entryDraft, points[i]);
        placeOn(entry, points[i]);
    }
    mLeftSideSIs[3] = PointToStation(entryDraft, mLeftSidePnts[3]);
    placeOn(entry, mLeftSidePnts[3]);

    // The stop bar
    const LineInfo bar = LineBetween(mStopL, mStopR);
    points[8] = points[7];
    if (hasLanes && bar.length >= Terrain().GetNet().DefWidth * 10 / 3)
        LineIntersection(bar, draft, points[8]);
    points[5] = points[6] = points[7];
    points[9] = points[10] = points[8];
    if (mBuiltOutgoingRTIsland) {
        points[5] = mRTOutStartRightPoint;
        if (PointToStation(draft, mRTOutStartRightPoint).offset -
                PointToStation(draft, mRTOutStartLeftPoint).offset >
            4)
            points[6] = mRTOutStartLeftPoint;
        if (mNotRTOnlyLanesNumber == 0) points[7] = points[8] = points[9] = points[10] = points[6];
    }
    points[3] = points[4] = points[5];

    // Storage bays with their tapers
    int first = 3, last = 10;
    const int barStation = draft.length - mLinkExitToNode;
    const auto addBay = [&](int side, int taperPoint, int bayPoint, int taperOffset, int bayOffset,
                            int entryPoint, int& limit, int step) {
        const int length = approach.mStorageLength[side] * 10,
                  taper = MulChk(approach.mTaper[side], 10);
        if (length + taper < mLinkLength) {
            points[taperPoint] = StationToPoint(draft, {barStation - length - taper, taperOffset});
        } else {
            points[taperPoint] = points[entryPoint];
            mOutlineSIs[taperPoint] = mOutlineSIs[entryPoint];
            limit += step;
        }
        const int bayStart =
            length < mLinkLength ? barStation - length : barStation - mLinkLength + taper / 4;
        points[bayPoint] = StationToPoint(draft, {bayStart, bayOffset});
    };
    if (mRightStorageLanesNum >= 1)
        addBay(1, 3, 4, mTotalLanesWidth - mRightPocketWidth, mTotalLanesWidth, 2, first, +1);
    if (mLeftStorageLanesNum >= 1) addBay(0, 10, 9, mLeftPocketWidth, 0, 11, last, -1);
    for (const int i : {0, 1, 2}) mLeftSidePnts[i] = points[8 + i];
    if (twoWayLeft) {
        PointInfo middle = points[8];
        LineIntersection(bar, moved(draft, mLeftLanesWidth - mMedianWidth / 2 - 1), middle);
        points[8] = points[9] = points[10] = middle;
    }

    // Heights from the link line, and on a curve the stations along the arc
    const int arc = AddChk(mLinkLength, mLinkExitToNode + mNodeToLinkEntry) - draft.length;
    const auto station = [&](const PointInfo& point) {
        StationInfo at = PointToStation(draft, point);
        at.station = AddChk(at.station, arc);
        return at;
    };
    for (int i = first; i <= last; ++i) {
        mOutlineSIs[i] = station(points[i]);
        placeOn(exit, points[i]);
        if (i < 8) continue;
        mLeftSideSIs[i - 8] = station(mLeftSidePnts[i - 8]);
        placeOn(exit, mLeftSidePnts[i - 8]);
    }
}
