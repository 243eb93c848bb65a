#include "BackgroundPlacing.h"
#include "Geography.h"
#include "NumberTexts.h"
#include "SafeFileWriter.h"
#include "SpreadsheetCells.h"
#include "StoredPaths.h"
#include <QImageReader>

namespace {

enum WorldFileLine {
    PixelWidth,
    PixelHeight = 3,
    Left,
    Top,
    Latitude1,
    Longitude1,
    Latitude2,
    Longitude2,
    LineCount
};
using WorldFile = std::array<double, LineCount>;

WorldFile ReadWorldFile(std::filesystem::path picture) {
    WorldFile numbers{};
    std::fill(numbers.begin() + Latitude1, numbers.end(), kNoDegrees);
    const std::filesystem::path file =
        ResolveStoredPath(picture.replace_extension(".jgw").string(), picture.parent_path());
    if (std::error_code ignored; !std::filesystem::is_regular_file(file, ignored)) return numbers;
    const QStringList lines = QString::fromLatin1(ReadWholeFile(file))
                                  .replace("\r\n", "\n")
                                  .replace('\r', '\n')
                                  .split('\n');
    for (qsizetype i = 0; i < std::min<qsizetype>(lines.size(), LineCount); ++i) {
        bool plain = false; // with an exponent, perhaps
        const double number = lines[i].toDouble(&plain);
        if (!lines[i].trimmed().isEmpty())
            numbers[i] = plain && std::isfinite(number)
                             ? number
                             : StrToFloatLoose(NumberInCell(lines[i].toStdString(), ';'));
    }
    return numbers;
}

} // namespace

bool GeoReference::IsSet() const {
    constexpr int32_t kNoPoint = std::numeric_limits<int32_t>::max();
    return std::abs(place.Latitude) <= 90 && std::abs(place.Longitude) <= 180 &&
           (place.Latitude != 0 || place.Longitude != 0) && point.x != kNoPoint &&
           point.y != kNoPoint;
}

QPointF GeoReference::Locate(const SIM_LatLon& other) const {
    const auto [north, west] = LatLonOffsetKm(other, place);
    return {point.x - west * UnitsPerKm(), point.y + north * UnitsPerKm()};
}

QSize PictureSize(const std::filesystem::path& file) {
    QImageReader reader(QString::fromStdString(file.string()));
    reader.setDecideFormatFromContent(true);
    return reader.size();
}

void PlaceTile(TBackObj& tile, QSize pixels, const SIM_LatLon& northWest,
               const SIM_LatLon& southEast, const GeoReference& reference) {
    const QPointF corner = reference.Locate(northWest);
    const double width = LongitudeDistanceKm(northWest, southEast) * reference.UnitsPerKm();
    const double height =
        LatitudeDistanceKm(northWest, southEast.Latitude) * reference.UnitsPerKm();
    tile.SetBackObjBitmap(corner.x(), corner.y(), corner.x() + width, corner.y() - height,
                          width / pixels.width(), height / pixels.height(), northWest, southEast);
}

bool GetBackObjBitmapLocation(TBackObj& picture, const GeoReference& reference) {
    const WorldFile file = ReadWorldFile(picture.mBackObjFilename);
    const SIM_LatLon first{file[Latitude1], file[Longitude1]},
        second{file[Latitude2], file[Longitude2]};
    if (!reference.IsSet() ||
        std::ranges::count(std::span(file).subspan(Latitude1), kNoDegrees) > 0) {
        const double unit = reference.metric ? 10 : 1; // surveyors count in metres
        picture.SetBackObjBitmap(file[Left] * unit, file[Top] * unit, 0, 0, file[PixelWidth] * unit,
                                 file[PixelHeight] * unit, first, second);
        return false;
    }
    const SIM_LatLon northWest = MergeLatLonBounds(&first, &second);
    const SIM_LatLon southEast{std::min(first.Latitude, second.Latitude),
                               northWest.Longitude == first.Longitude ? second.Longitude
                                                                      : first.Longitude};
    const QPointF topLeft = reference.Locate(northWest), bottomRight = reference.Locate(southEast);
    picture.SetBackObjBitmap(topLeft.x(), topLeft.y(), bottomRight.x(), bottomRight.y(),
                             file[PixelWidth], file[PixelHeight], first, second);
    return true;
}
