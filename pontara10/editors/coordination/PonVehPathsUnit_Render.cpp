#include "Arithmetic.h"
#include "PonVehPathsUnit.h"
#include <QPainter>

void TPathList::Render(QPainter& canvas, LinkExtent extent, StopRows rows,
                       const QColor& colour) const {
    // a longer one would be drawn for thousands of cycles, and only fill the link
    constexpr int kLongestWay100 = 3600 * 100;
    const bool downward = extent.upstreamY < extent.stopLineY;
    int& lowerEnd = downward ? extent.stopLineY : extent.upstreamY;
    lowerEnd -= rows == StopRows::Any ? 1 : 2;
    const int repeat = RepeatCycle10 / 10;
    const double secondsAcross = extent.width / extent.pixelsPerSecond;
    canvas.setPen(QPen(colour, 1));

    for (auto index = static_cast<size_t>(FirstIn); index < PathList.size();
         index += static_cast<size_t>(VehsPerLine)) {
        const TVehPath& path = PathList[index];
        const int last = path.numPoints - 1;
        if (last < 1 || path.LastTime() - path.Times100[0] > kLongestWay100) continue;
        int firstShift = 0, lastShift = 0; // seconds
        while (repeat > 0 && path.LastTime() / 100 + firstShift >= repeat) firstShift -= repeat;
        while (repeat > 0 && path.Times100[0] / 100 + lastShift < secondsAcross)
            lastShift += repeat;

        std::array<QPointF, TVehPath::kMostPoints> points;
        for (int i = 0; i <= last; ++i) {
            int y = extent.stopLineY +
                    MulDiv(path.Posits[i], extent.upstreamY - extent.stopLineY, dist);
            if (rows != StopRows::Any && i > 0 && i < last)
                y = rows == StopRows::Odd ? y | 1 : ((y + 1) | 1) - 1;
            if (rows != StopRows::Any && i == (downward ? last : 0)) y |= 1;
            const double x = extent.left +
                             (path.Times100[i] / 100.0 + firstShift) * extent.pixelsPerSecond +
                             path.xadj;
            points[static_cast<size_t>(i)] = {x, y + 0.5};
        }
        for (int shift = firstShift; shift <= lastShift; shift += std::max(repeat, 1)) {
            canvas.drawPolyline(points.data(), path.numPoints);
            for (QPointF& point : points) point.rx() += repeat * extent.pixelsPerSecond;
        }
    }
}
