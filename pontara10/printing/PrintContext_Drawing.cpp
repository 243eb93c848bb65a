#include "Arithmetic.h"
#include "PrintContext_Lettering.h"
#include "PrintFonts.h"
#include "QPainterDevice.h"
#include "StoredText.h"
#include <QGlyphRun>
#include <QTextLayout>

namespace {
constexpr int kPointsPerInch = 72, kTwipsPerInch = 1440;
constexpr double kLineSpacing = 1.2;
constexpr double kSmallest = 0.7; // of its size, to which a text shrinks for lack of room
} // namespace

// ---- letters ----

// Some narrow fonts leave no room for accents, and their letters would stand in the line above.
static double LowerToLine(double ascent, double size) {
    constexpr double kLeast = 0.8, kUsual = 0.92; // of the size
    return ascent < kLeast * size ? kUsual * size - ascent : 0;
}

TPrintContext::Lettering::Lettering(const QFont& f)
    : font(f), metrics(f), lowered(LowerToLine(metrics.ascent(), f.pixelSize())) {}

const TPrintContext::Lettering::Shaped& TPrintContext::Lettering::Shape(std::string_view text) {
    if (const auto known = shaped.find(text); known != shaped.end()) return known->second;
    QTextLayout layout(ShownText(text), font);
    layout.beginLayout();
    QTextLine line = layout.createLine();
    line.setNumColumns(static_cast<int>(text.size()));
    layout.endLayout();
    return shaped.emplace(text, Shaped{layout.glyphRuns(), line.horizontalAdvance()}).first->second;
}

static double LeftOfAnchor(int anchor, double width) {
    return width * anchor / 2;
}

void TPrintContext::Lettering::Write(QPainter& canvas, QPointF top, Anchor anchor,
                                     std::string_view text) {
    if (text.empty()) return;
    const Shaped& letters = Shape(text);
    top += QPointF(-LeftOfAnchor(static_cast<int>(anchor), letters.width), lowered);
    for (const QGlyphRun& run : letters.runs) canvas.drawGlyphRun(top, run);
}

void TPrintContext::Lettering::WriteCondensed(QPainter& canvas, QPointF top, std::string_view text,
                                              double room) {
    if (text.empty() || Width(text) <= room) return Write(canvas, top, Anchor::Right, text);
    canvas.save();
    canvas.translate(top);
    canvas.scale(std::max(room / Width(text), kSmallest), 1);
    Write(canvas, {}, Anchor::Right, text);
    canvas.restore();
}

void TPrintContext::Lettering::WriteWithin(QPainter& canvas, QPointF top, Anchor anchor,
                                           const QString& text, double room) const {
    if (text.isEmpty()) return;
    QFont fitting = font;
    if (Width(text) > room)
        fitting.setPixelSize(std::max(
            static_cast<int>(font.pixelSize() * std::max(room / Width(text), kSmallest)), 1));
    const QFontMetricsF sizes(fitting);
    const QString shown = sizes.elidedText(text, Qt::ElideMiddle, room + 1);
    canvas.setFont(fitting);
    canvas.drawText(
        top + QPointF(-LeftOfAnchor(static_cast<int>(anchor), sizes.horizontalAdvance(shown)),
                      metrics.ascent() + lowered),
        shown);
}

std::vector<std::string> TPrintContext::Lettering::LinesWithin(const QString& text,
                                                               double width) const {
    std::vector<std::string> lines;
    QTextLayout layout(text, font);
    QTextOption breaks;
    breaks.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    layout.setTextOption(breaks);
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLineWidth(width);
        std::string& words =
            lines.emplace_back(StoredText(text.mid(line.textStart(), line.textLength())));
        words.erase(words.find_last_not_of(' ') + 1);
    }
    layout.endLayout();
    return lines;
}

void TPrintContext::SelectFont(const ReportLook& look, ReportFont n) {
    SetCharFormat(look.FontNames[n], -20 * look.FontSizes[n], look.FontStyle[n]);
}

std::vector<std::string> TPrintContext::LinesWithin(int width, std::string_view txt) {
    return CurrentLettering().LinesWithin(ShownText(txt), width);
}

void TPrintContext::SetCharFormat(const std::string& name, int pts, int style) {
    curName = name;
    cursize = pts;
    curstyle = style;
    const double dots = static_cast<double>(pts) * mOutputPixelsPerLogInch.y / kTwipsPerInch;
    mPrintContextTextHeight = std::max(Round(pts <= 0 ? -dots * kLineSpacing : dots), 1);
}

TPrintContext::Lettering& TPrintContext::CurrentLettering() {
    std::unique_ptr<Lettering>& lettering = letterings[{curName, cursize, curstyle}];
    if (!lettering) {
        QFont font = StoredFont(curName, 1, curstyle);
        const int dots = MulDiv(cursize, mOutputPixelsPerLogInch.y, kTwipsPerInch);
        font.setPixelSize(std::max(dots < 0 ? -dots : Round(dots / kLineSpacing), 1));
        // the same widths on paper and in a preview
        font.setHintingPreference(QFont::PreferNoHinting);
        lettering = std::make_unique<Lettering>(font);
    }
    return *lettering;
}

// ---- rules, bars, pictures ----

void TPrintContext::DrawLine(int y, int l, int r, int wid, int hei) {
    if (QPainter* canvas = Canvas()) {
        const double thickness = MulDiv(wid, mOutputPixelsPerLogInch.y, kPointsPerInch);
        canvas->fillRect(QRectF(l + leftMargin, y + topMargin - thickness / 2, r - l, thickness),
                         Qt::black);
    }
    mPageCurY += hei * mPrintContextTextHeight / 100;
}

void TPrintContext::ShadeLine(Colour col, int wid) {
    if (NeedNewPage()) StartNewPage(); // with its line
    if (QPainter* canvas = Canvas())
        canvas->fillRect(leftMargin, mPageCurY + topMargin, wid == 0 ? mPrintContextWidth : wid,
                         mPrintContextTextHeight, QPainterDevice::ToColor(col));
}

void TPrintContext::DrawRect(int x1, int x2, int wid, Colour clr, Band yPos) {
    QPainter* canvas = Canvas();
    if (!canvas) return;
    if (x1 == x2) x2 = x1 + 2;
    const int left = MulDiv(x1, mOutputPixelsPerLogInch.x, 100),
              right = MulDiv(x2, mOutputPixelsPerLogInch.x, 100);
    int top = mPageCurY + topMargin - wid, bottom = mPageCurY + topMargin;
    if (yPos == Band::Upper) bottom = top + wid / 2;
    if (yPos == Band::Lower) top = bottom - wid / 2;
    canvas->save();
    canvas->setPen(QPen(Qt::black, MulDiv(1, mOutputPixelsPerLogInch.y, kPointsPerInch),
                        Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin));
    canvas->setBrush(QPainterDevice::ToColor(clr));
    canvas->drawRect(left + leftMargin, top, right - left, bottom - top);
    canvas->restore();
}

void TPrintContext::DrawScale(int sclLeft, int sclWidth, int sclTime) {
    const int density = MulDiv(sclTime, 10, sclWidth);
    const int closeLabels = density > 40 ? 200 : 100;
    const int labelStep = density > 100 ? 500 : closeLabels, tickStep = density > 30 ? 20 : 10;
    const int tick = MulDiv(2, mOutputPixelsPerLogInch.y, kPointsPerInch);
    const int y = mPageCurY + mPrintContextTextHeight + topMargin - tick;
    const auto xOf = [this](int hundredths) {
        return MulDiv(hundredths, mOutputPixelsPerLogInch.x, 100) + leftMargin;
    };

    const int formerSize = cursize;
    SetCharFormat("Arial", -160, 0);
    if (QPainter* canvas = Canvas()) {
        canvas->setPen(QPen(Qt::black, tick / 4.0));
        canvas->drawLine(xOf(sclLeft), y, xOf(sclLeft + sclWidth), y);
        for (int time = 0; time < sclTime; time += tickStep) {
            const int x = xOf(MulDiv(time, sclWidth, sclTime) + sclLeft);
            canvas->drawLine(x, y - 2 * tick, x, y);
            if (time % labelStep == 0 && time > 0 && time < sclTime - labelStep / 2)
                CurrentLettering().Write(*canvas,
                                         QPointF(x, y - 2 * tick - mPrintContextTextHeight),
                                         Lettering::Anchor::Centre, std::to_string(time / 10));
        }
    }
    SetCharFormat("Arial", formerSize, 0);
}

void TPrintContext::PrintContextBitmap(int col, const ReportPicture& bmp, AfterPicture after) {
    if (!DoesBitmaps()) return;
    QPainter* canvas = Canvas();
    if (canvas && bmp.draw && col >= 0 && col <= std::max(NumbColumns(), 0)) {
        const int x = col == 0 ? 0 : tabPos[col] - XScreenToOutput(bmp.size.width());
        canvas->save();
        canvas->translate(leftMargin + x, mPageCurY + topMargin);
        canvas->scale(static_cast<double>(mPrinterPixelsPerLogInch.x) / mScreenPixelsPerLogInch.x,
                      static_cast<double>(mPrinterPixelsPerLogInch.y) / mScreenPixelsPerLogInch.y);
        bmp.draw(*canvas);
        canvas->restore();
    }
    if (after == AfterPicture::NextLine) mPageCurY += YScreenToOutput(bmp.size.height() + 2);
}
