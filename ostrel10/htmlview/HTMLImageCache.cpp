#include "HTMLImageCache.h"
#include <QPainter>

namespace ostrel {

constexpr int kMostFetches = 11;

static QImage Placeholder() {
    QImage image(60, 40, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.drawRect(0, 0, 59, 39);
    painter.drawLine(0, 0, 59, 39);
    painter.drawLine(59, 0, 0, 39);
    return image;
}

int HTMLImageCache::Add(const std::string& url, bool isBackground) {
    for (int index = 0; index < Count(); ++index)
        if (imageList[index].url == url && imageList[index].isBackground == isBackground)
            return index;
    imageList.push_back({url, isBackground});
    StartLoaders();
    return Count() - 1;
}

void HTMLImageCache::StartLoaders() {
    while (started < Count() && activeFetches < kMostFetches) {
        ++activeFetches;
        HTMLImage& image = imageList[started++];
        fetch(image.url, [this, &image](const PageFetcher::Reply& reply) {
            image.imageData = reply.body.value_or(QByteArray());
            image.loaderFinished = true;
            CountFinished();
        });
    }
}

void HTMLImageCache::CountFinished() {
    --activeFetches;
    progress(started - activeFetches, Count());
    StartLoaders();
}

const QImage& HTMLImageCache::Decode(int index) {
    HTMLImage& image = imageList.at(index);
    if (image.loaderFinished && image.bitmap.isNull() &&
        !image.bitmap.loadFromData(image.imageData))
        image.bitmap = Placeholder();
    return image.bitmap;
}

} // namespace ostrel
