#include "PonPrintConUnit.h"
#include "Arithmetic.h"
#include "Folders.h"
#include "Printer.h"
#include "StoredText.h"
#include <QLabel>

TPrinterObject::TPrinterObject()
    : mIsBlackWhite(Settings().ReadInteger("report70", "Display", 1) != 0) {}

// ---- layout ----

static DevicePoint Resolution(const QPaintDevice& device) {
    return {device.logicalDpiX(), device.logicalDpiY()};
}

void TPrinterObject::SetPrintLayout(const QPaintDevice& screen) {
    const QSize sheet = ChosenPrinter().Dots();
    constexpr int dots = PrinterChoice::dotsPerInch;
    SetPrintLayout(Resolution(screen), {{dots, dots}, {sheet.width(), sheet.height()}, {0, 0}});
}

void TPrinterObject::SetPrintLayout(DevicePoint screenPixelsPerInch, const PrinterPage& page) {
    const DevicePoint perInch = page.pixelsPerInch;
    mScreenPixelsPerLogInch = screenPixelsPerInch;
    mPrinterPixelsPerLogInch = perInch;
    mPrinterPixelsSize = {page.size.x, MulDiv(page.size.y, mPageToUse, 100)};

    const int side = perInch.x / 2;
    mImagePrintRect = {side - page.offset.x, perInch.y - page.offset.y,
                       mPrinterPixelsSize.x - side - page.offset.x,
                       mPrinterPixelsSize.y - perInch.y - page.offset.y};
    mImagePrintPixelSize = {mPrinterPixelsSize.x - 2 * side, mImagePrintRect.Height()};
    if (perInch.x != perInch.y)
        mImagePrintPixelSize.x = MulDiv(mImagePrintPixelSize.x, perInch.y, perInch.x);
    mImagePrintScreenSize = {MulDiv(mImagePrintRect.Width(), screenPixelsPerInch.x, perInch.x),
                             MulDiv(mImagePrintRect.Height(), screenPixelsPerInch.y, perInch.y)};
}

int TPrinterObject::XScreenToOutput(int x) const {
    return MulDiv(x, mPrinterPixelsPerLogInch.x, mScreenPixelsPerLogInch.x);
}
int TPrinterObject::YScreenToOutput(int y) const {
    return MulDiv(y, mPrinterPixelsPerLogInch.y, mScreenPixelsPerLogInch.y);
}

// ---- texts around the picture ----

QString TPrinterObject::ExpandHeader(int header, const QString& caption,
                                     const QString& formDesc) const {
    HeaderMacros macros = NetworkMacros(variables);
    macros.insert(macros.begin() + 1, {{"%title%", caption}, {"%view%", formDesc}});
    return ExpandMacros(ShownText(mPrintInfo.Header.at(static_cast<std::size_t>(header))), macros,
                        Qt::CaseSensitive);
}

// Two texts at the ends of one line. Where they would run into one another they are printed
// smaller, and what is too long even so is cut in its middle.
static void PrintLine(QPainter& canvas, const QRect& place, std::array<QString, 2> texts) {
    constexpr double smallest = 0.7;
    QFont font = canvas.font();
    const auto lengths = [&] {
        const QFontMetrics metrics(font);
        const int between =
            texts[0].isEmpty() || texts[1].isEmpty() ? 0 : 3 * metrics.averageCharWidth();
        return std::array{metrics.horizontalAdvance(texts[0]), metrics.horizontalAdvance(texts[1]),
                          between};
    };
    auto [left, right, between] = lengths();
    if (left + right + between > place.width()) {
        const double factor = std::max(double(place.width()) / (left + right + between), smallest);
        font.setPixelSize(std::max(static_cast<int>(font.pixelSize() * factor), 1));
        const auto smaller = lengths();
        left = smaller[0], right = smaller[1], between = smaller[2];
    }
    if (const int room = place.width() - between; left + right > room) {
        const QFontMetrics metrics(font);
        const int shorter = std::min({left, right, room / 2});
        texts[0] =
            metrics.elidedText(texts[0], Qt::ElideMiddle, left > right ? room - shorter : shorter);
        texts[1] =
            metrics.elidedText(texts[1], Qt::ElideMiddle, left > right ? shorter : room - shorter);
    }
    const QFont usual = canvas.font();
    canvas.setFont(font);
    constexpr int flags = Qt::AlignTop | Qt::TextSingleLine | Qt::TextDontClip;
    canvas.drawText(place, flags | Qt::AlignLeft, texts[0]);
    canvas.drawText(place, flags | Qt::AlignRight, texts[1]);
    canvas.setFont(usual);
}

void TPrinterObject::PrintPageDecoration(QPainter& canvas, const QString& caption,
                                         const QString& formDesc) const {
    constexpr int dotsPerPoint = 8, outside = 2, gap = 4;
    QFont font = mPrintInfo.Font();
    font.setPixelSize(std::max(mPrintInfo.FontSize, 1) * dotsPerPoint);
    const DeviceRect& image = mImagePrintRect;
    canvas.save();
    canvas.setFont(font);
    canvas.setBrush(Qt::NoBrush);
    canvas.setPen(QPen(Qt::black, 3, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
    canvas.drawRect(image.left - outside, image.top - outside, image.Width() + 2 * outside,
                    image.Height() + 2 * outside);

    const int line = QFontMetrics(font).height(), left = image.left + gap,
              width = image.Width() - 2 * gap;
    const int tops[] = {image.top - 2 * line - 4, image.top - line - 2, image.bottom + 4,
                        image.bottom + line + 6};
    for (int i = 0; i < 4; ++i)
        PrintLine(canvas, {left, tops[i], width, line},
                  {ExpandHeader(2 * i, caption, formDesc).trimmed(),
                   ExpandHeader(2 * i + 1, caption, formDesc).trimmed()});
    canvas.restore();
}
