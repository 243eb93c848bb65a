#include "MapService.h"
#include "Folders.h"
#include "StoredText.h"
#include <QImage>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QNetworkReply>
#include <QTimer>

namespace {

constexpr const char* kSection = "MapService";
constexpr int kUsualPatience = 20'000;     // milliseconds for an answer
constexpr qint64 kLargestAnswer = 8 << 20; // bytes

QString Setting(const char* key) {
    return ShownText(Trim(Settings().ReadString(kSection, key)));
}

QString InAddress(const QString& text) {
    return QString::fromLatin1(QUrl::toPercentEncoding(text));
}

std::string ErrorOf(const QNetworkReply& reply) {
    if (reply.error() == QNetworkReply::NoError) return "";
    const int status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    if (status >= 400)
        return "The map service refused the request (status " + std::to_string(status) + ").";
    if (reply.error() == QNetworkReply::OperationCanceledError)
        return "The map service did not answer in time.";
    return "The map service can't be reached.";
}

// The first of a list of places with "lat" and "lon", or of the "resources" with their "point".
std::optional<SIM_LatLon> FirstPlace(const QByteArray& answer) {
    const QJsonDocument document = QJsonDocument::fromJson(answer);
    const QJsonValue point = document["resourceSets"][0]["resources"][0]["point"]["coordinates"];
    bool hasLatitude = false, hasLongitude = false;
    const SIM_LatLon place{
        (point.isArray() ? point[0] : document[0]["lat"]).toVariant().toDouble(&hasLatitude),
        (point.isArray() ? point[1] : document[0]["lon"]).toVariant().toDouble(&hasLongitude)};
    return hasLatitude && hasLongitude ? std::optional(place) : std::nullopt;
}

} // namespace

bool MapService::HasTiles() {
    return !Setting("TileAddress").isEmpty();
}

void MapService::Get(QString address, std::function<void(const Answer&)> done) {
    const QUrl url(address.replace("{key}", InAddress(Setting("Key"))));
    if (url.scheme() != "http" && url.scheme() != "https") {
        QTimer::singleShot(0, &web, [done] {
            done({{}, "The map service's address must begin with https:// or http://."});
        });
        return;
    }
    QNetworkRequest request(url);
    request.setHeader(QNetworkRequest::UserAgentHeader, "Pontara/10");
    QNetworkReply* reply = web.get(request);
    QTimer::singleShot(Settings().ReadInteger(kSection, "Timeout", kUsualPatience), reply,
                       &QNetworkReply::abort);
    QObject::connect(reply, &QNetworkReply::downloadProgress, &web, [reply](qint64 bytes) {
        if (bytes > kLargestAnswer) reply->abort();
    });
    QObject::connect(reply, &QNetworkReply::finished, &web, [reply, done] {
        reply->deleteLater();
        constexpr int kNotFound = 404;
        const std::string error = ErrorOf(*reply);
        done({error.empty() ? reply->readAll() : QByteArray(), error,
              reply->attribute(QNetworkRequest::HttpStatusCodeAttribute) == kNotFound});
    });
}

void MapService::CancelAll() {
    for (QNetworkReply* reply : web.findChildren<QNetworkReply*>()) {
        reply->disconnect(&web);
        if (reply->isRunning()) reply->abort();
        reply->deleteLater();
    }
}

void MapService::FetchTile(const MapTile& tile, Imagery kind,
                           std::function<void(const Answer&)> done) {
    QString address = Setting(kind == Imagery::Hybrid ? "HybridTileAddress" : "TileAddress");
    if (address.isEmpty()) address = Setting("TileAddress");
    address.replace("{quadkey}", tile.QuadKey()).replace("{z}", QString::number(tile.zoom));
    address.replace("{x}", QString::number(tile.x)).replace("{y}", QString::number(tile.y));
    Get(address, [done](const Answer& answer) {
        const bool rubbish = answer.error.empty() && QImage::fromData(answer.content).isNull();
        done(rubbish ? Answer{{}, "The map service sent something that is no picture."} : answer);
    });
}

void MapService::FindPlace(const QString& text, const SIM_LatLon& near,
                           std::function<void(std::optional<SIM_LatLon>)> done) {
    QString address = Setting("SearchAddress");
    address.replace("{lat}", QString::number(near.Latitude))
        .replace("{lon}", QString::number(near.Longitude));
    address.replace("{ip}", InAddress(Setting("UserIP"))).replace("{query}", InAddress(text));
    Get(address, [done](const Answer& answer) { done(FirstPlace(answer.content)); });
}

void MapService::FindOwnCity(std::function<void(const QString&)> done) {
    const QString host = Setting("LocationAddress");
    Get(host + "/city", [=, this](const Answer& city) {
        if (!city.error.empty()) return done({});
        Get(host + "/country", [=](const Answer& country) {
            done(country.error.empty()
                     ? QString(city.content.trimmed() + ", " + country.content.trimmed())
                     : QString());
        });
    });
}
