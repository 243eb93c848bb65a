#include "Backgrounds.h"
#include "ActivityLog.h"
#include "CodePageText.h"
#include "FileNames.h"
#include "PonBackObj.h"
#include "PonDXFUnit.h"
#include "QPainterDevice.h"
#include "StoredPaths.h"
#include <algorithm>
#include <QImageReader>

namespace {

namespace fs = std::filesystem;

constexpr uint64_t kLargestFile = 250'000'000, kLargestTotal = 500'000'000; // bytes
constexpr int64_t kMostPixels = 300'000'000, kMostKept = 100'000'000;       // in a file, in memory

std::string Name(const fs::path& file) {
    return FromDisplay(file.string());
}

fs::file_time_type WrittenAt(const fs::path& file) {
    std::error_code ignored; // all that are missing have one time
    return fs::last_write_time(file, ignored);
}

bool IsInView(const TBackObj& object, const WorldInfo& world) {
    const RectInfo rect = object.GetBackObjRect();
    return !object.mBackObjHide && rect.r >= world.mWorldLeft && rect.L <= world.mWorldRight &&
           rect.t >= world.mWorldBottom && rect.b <= world.mWorldTop;
}

double UnitsPerDot(const WorldInfo& world) {
    return double(world.mWorldToOutputDiv) / std::max(world.mWorldToOutputMul, 1);
}

int ReductionFor(const TBackObj& object, const WorldInfo& world) {
    const double pixelsPerDot =
        object.mFeetPerPixelX > 0 ? UnitsPerDot(world) / object.mFeetPerPixelX : 0;
    for (const int reduction : {8, 4, 2})
        if (pixelsPerDot >= reduction) return reduction;
    return 1;
}

int64_t PixelsOf(QSize size) {
    return int64_t{size.width()} * size.height();
}

QSize Reduced(QSize size, int reduction) {
    return {std::max(size.width() / reduction, 1), std::max(size.height() / reduction, 1)};
}

// Qt reduces a picture of many colours while it reads it. One of few it would first blow up to many
// colours in full size, so that goes strip by strip.
QImage ReadReduced(QImageReader& reader, QSize size) {
    constexpr int kFewColours = 8, kStrip = 64; // bits a pixel, rows
    if (QImage::toPixelFormat(reader.imageFormat()).bitsPerPixel() > kFewColours) {
        reader.setScaledSize(size);
        return reader.read();
    }
    const QImage whole = reader.read();
    if (whole.isNull()) return whole;
    QImage reduced(size, QImage::Format_RGB32);
    QPainter painter(&reduced);
    const auto rowAt = [&](int row) {
        return static_cast<int>(int64_t{row} * whole.height() / size.height());
    };
    for (int top = 0; top < size.height(); top += kStrip) {
        const int bottom = std::min(top + kStrip, size.height());
        const QImage strip = whole.copy(0, rowAt(top), whole.width(), rowAt(bottom) - rowAt(top));
        painter.drawImage(0, top,
                          strip.convertToFormat(QImage::Format_RGB32)
                              .scaled(size.width(), bottom - top, Qt::IgnoreAspectRatio,
                                      Qt::SmoothTransformation));
    }
    return reduced;
}

void Hide(TBackObj& object, const char* category, const std::string& reason) {
    AddToActivityLog(category, reason);
    object.mBackObjHide = true;
}

// Pictures first: drawings lie above them.
template <typename List, typename Action> void ForEachInPaintingOrder(List& list, Action action) {
    for (const bool picture : {true, false})
        for (int i = 0; i < list.Count(); ++i)
            if (auto& object = list.GetBackObj(i); (object.mBackObjType == btJPEG) == picture)
                action(object);
}

} // namespace

// ---- reading ----

void Backgrounds::Prepare(SIM_BackObjList& list, const WorldInfo& world, const fs::path& folder,
                          bool metric, const std::function<void(const std::string&)>& status) {
    if (failed.exchange(false))
        AddToActivityLog("Back",
                         "A background drawing has numbers out of range and is not complete.");
    std::set<std::string_view> listed;
    for (int i = 0; i < list.Count(); ++i)
        listed.insert(list.GetBackObj(i).mBackObjFilename.native());
    std::erase_if(pictures,
                  [&](const auto& entry) { return !listed.contains(entry.first.native()); });
    HideBeyondLimit(list, folder);
    const auto reading = [&](const char* what, const fs::path& file, auto read) {
        status(what + Name(file));
        read();
        status({});
    };
    ForEachInPaintingOrder(list, [&](TBackObj& object) {
        if (!IsInView(object, world)) return;
        const fs::path& name = object.mBackObjFilename;
        if (object.mBackObjType == btJPEG) {
            const int reduction = ReductionFor(object, world);
            const fs::path found = ResolveStoredPath(name.string(), folder);
            if (pictures[name].reduction == reduction && pictures[name].written == WrittenAt(found))
                return;
            reading("Loading bitmap ", name,
                    [&] { ReadPicture(object, found.empty() ? name : found, reduction); });
            return;
        }
        if (!object.mBackObjScene && object.mBackObjType == btDXF)
            reading("Loading DXF ", name, [&] { object.ReadBackObjFromDXF(metric); });
        if (!object.mBackObjScene && object.mBackObjType == btSHP)
            reading("Loading Shape ", name, [&] { object.ReadBackObjFromSHP(metric, "GIS"); });
        // Painting measures items that it meets for the first time; from then on several threads
        // may paint them.
        QImage nothing(1, 1, QImage::Format_RGB32);
        QPainter painter(&nothing);
        QPainterDevice device(painter);
        constexpr int far = 2'000'000'000;
        object.mBackObjScene->PaintScene({far, far, far, far, 1, 1, &device, 0}, device,
                                         RasterOp::Copy, NoColour);
    });
}

void Backgrounds::HideBeyondLimit(SIM_BackObjList& list, const fs::path& folder) const {
    uint64_t total = 0;
    ForEachInPaintingOrder(list, [&](TBackObj& object) {
        if (object.mBackObjHide) return;
        if (total > kLargestTotal) {
            object.mBackObjHide = true;
            return;
        }
        total += GetFileSize64(ResolveStoredPath(object.mBackObjFilename.string(), folder));
        if (total > kLargestTotal)
            Hide(object, "Back",
                 "Total size of back files exceeds 500 MB, remaining files will be hidden.");
    });
}

void Backgrounds::ReadPicture(TBackObj& object, const fs::path& file, int reduction) {
    Picture& picture = pictures[object.mBackObjFilename];
    picture = {{}, {}, reduction, WrittenAt(file)};
    if (GetFileSize64(file) > kLargestFile) {
        AddToActivityLog("JPG", "File size limit is 250 MB. " + Name(file));
        return Hide(object, "JPG", "Image will be hidden. " + Name(file));
    }
    QImageReader::setAllocationLimit(0); // the limits are these
    QImageReader reader(QString::fromStdString(file.string()));
    reader.setDecideFormatFromContent(true);
    picture.fullSize = reader.size();
    if (PixelsOf(picture.fullSize) > kMostPixels) {
        AddToActivityLog("JPG", "Maximum image pixel size is 300000000");
        return Hide(object, "JPG", "Image will be hidden. " + Name(file));
    }
    while (PixelsOf(Reduced(picture.fullSize, reduction)) > kMostKept) reduction *= 2;
    const bool isReduced = reduction > 1 && picture.fullSize.isValid();
    const QImage image =
        isReduced ? ReadReduced(reader, Reduced(picture.fullSize, reduction)) : reader.read();
    picture.image = image.convertToFormat(QImage::Format_RGB32);
    if (picture.image.isNull())
        AddToActivityLog("Warning", "File " + Name(file) +
                                        (fs::exists(file) ? " is no picture." : " not found."));
    else if (!picture.fullSize.isValid())
        picture.fullSize = picture.image.size();
}

// ---- painting ----

namespace {

// The view in the drawing's own units, which needn't be the network's.
void PaintDrawing(const TBackObj& object, const WorldInfo& world, QPainter& painter) {
    constexpr double kFine = 1e8; // keeps the ratio exact in whole numbers
    const double unit = object.mSceneUnit, dots = 1 / UnitsPerDot(world);
    QPainterDevice device(painter);
    WorldInfo own = world;
    own.mWorldOutputHandle = &device;
    if (std::abs(unit - 1) > 1e-6) {
        for (int* edge : {&own.mWorldLeft, &own.mWorldTop, &own.mWorldRight, &own.mWorldBottom})
            *edge = Round(*edge / unit);
        own.mWorldToOutputMul = Round(kFine * std::min(unit * dots, 1.0));
        own.mWorldToOutputDiv = Round(own.mWorldToOutputMul / (unit * dots));
        // The corner was rounded to a whole unit, which may be many dots.
        painter.translate((own.mWorldLeft * unit - world.mWorldLeft) * dots,
                          (world.mWorldTop - own.mWorldTop * unit) * dots);
    }
    object.mBackObjScene->PaintScene(own, device, RasterOp::Copy, NoColour);
}

} // namespace

void Backgrounds::Paint(const SIM_BackObjList& list, const WorldInfo& world,
                        QPainter& painter) const {
    ForEachInPaintingOrder(list, [&](const TBackObj& object) {
        if (!IsInView(object, world)) return;
        if (object.mBackObjType == btJPEG) return PaintPicture(object, world, painter);
        if (!object.mBackObjScene) return;
        painter.save();
        try {
            PaintDrawing(object, world, painter);
        } catch (const ArithmeticError&) { failed = true; }
        painter.restore();
    });
}

// Only the part in view, since a page would take in the whole of a large picture.
void Backgrounds::PaintPicture(const TBackObj& object, const WorldInfo& world,
                               QPainter& painter) const {
    const auto found = pictures.find(object.mBackObjFilename);
    if (found == pictures.end() || found->second.image.isNull() || !(object.mFeetPerPixelX > 0))
        return;
    const auto& [image, fullSize, reduction, written] = found->second;
    // units of one pixel
    const double across = object.mFeetPerPixelX * fullSize.width() / image.width();
    const double down = object.mFeetPerPixelX * fullSize.height() / image.height();
    const double left = std::floor(object.mBackObjLeft), top = std::ceil(object.mBackObjTop);

    const QRectF view(
        QPointF((world.mWorldLeft - left) / across, (top - world.mWorldTop) / down),
        QPointF((world.mWorldRight - left) / across, (top - world.mWorldBottom) / down));
    const QRect source = view.toAlignedRect().adjusted(-1, -1, 1, 1) & image.rect();
    if (source.isEmpty()) return;
    const double dots = 1 / UnitsPerDot(world);
    const QRectF target((left + source.x() * across - world.mWorldLeft) * dots,
                        (world.mWorldTop - top + source.y() * down) * dots,
                        source.width() * across * dots, source.height() * down * dots);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(target, image, source);
}
