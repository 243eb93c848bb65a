#include "TileCredit.h"
#include "Folders.h"
#include "PonBackObj.h"
#include "StoredText.h"

namespace {

QImage ProvidersPicture(const char* name) {
    return QImage(QString::fromStdString((ProgramFolder() / name).string()));
}

void DrawCredit(QPainter& canvas, QPoint bottomLeft, const QImage& picture, QSize size,
                int fontHeight, const QColor& ink) {
    QFont font("Arial");
    font.setPixelSize(fontHeight);
    canvas.save();
    if (!picture.isNull())
        canvas.drawImage(QRect(bottomLeft - QPoint(0, size.height()), size), picture);
    canvas.setFont(font);
    canvas.setPen(ink);
    canvas.drawText(
        bottomLeft + QPoint(size.width() + fontHeight / 6, -QFontMetrics(font).descent()),
        ShownText(Settings().ReadString("MapService", "Credit",
                                        "Imagery \xA9 the providers of the map tile service")));
    canvas.restore();
}

} // namespace

bool IsUsingBing(const SIM_BackObjList& backgrounds) {
    for (int i = 0; i < backgrounds.Count(); ++i)
        if (backgrounds.GetBackObj(i).IsBing() && !backgrounds.GetBackObj(i).mBackObjHide)
            return true;
    return false;
}

void DrawTileLabel(QPainter& screen, QPoint bottomLeft, double pixelRatio) {
    static const QImage mBingLabelPicture = ProvidersPicture("bing.bmp");
    DrawCredit(screen, bottomLeft, mBingLabelPicture, mBingLabelPicture.size() * pixelRatio,
               qRound(11 * pixelRatio), Qt::blue);
}

void DrawTileCredit(QPainter& paper, QPoint bottomLeft, int dotsPerInch) {
    const QImage mBingLogoPicture = ProvidersPicture("bing_logo.bmp");
    const int width = mBingLogoPicture.isNull() ? 0 : dotsPerInch / 2;
    const QSize size(width,
                     mBingLogoPicture.height() * width / std::max(mBingLogoPicture.width(), 1));
    DrawCredit(paper, bottomLeft + QPoint(2, -2), mBingLogoPicture, size, dotsPerInch / 10,
               Qt::black);
}
