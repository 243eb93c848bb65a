#include "PageFetcher.h"
#include <QDir>
#include <QEventLoop>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTimer>

namespace ostrel {

constexpr qint64 kLargestReply = 32 << 20;
constexpr int kLongestWait = 30'000; // ms, for a whole reply

PageFetcher::PageFetcher(QString resourceFolder) : resourceFolder(std::move(resourceFolder)) {}

PageFetcher::~PageFetcher() {
    if (!network) return;
    for (QNetworkReply* reply : network->findChildren<QNetworkReply*>()) reply->blockSignals(true);
}

std::optional<QByteArray> PageFetcher::Resource(const QString& name) const {
    for (const QFileInfo& entry : QDir(resourceFolder).entryInfoList(QDir::Files)) {
        QFile file(entry.filePath());
        if (entry.fileName().compare(name.section('/', -1), Qt::CaseInsensitive) == 0 &&
            file.open(QIODevice::ReadOnly))
            return file.readAll();
    }
    return std::nullopt;
}

void PageFetcher::Start(const Request& wanted, std::function<void(const Reply&)> done) {
    const QString address = QString::fromStdString(wanted.url);
    if (address.startsWith("res://", Qt::CaseInsensitive)) return done({Resource(address.mid(6))});
    const QUrl url(address);
    const bool fromOutside =
        QString::fromStdString(wanted.referer).startsWith("http", Qt::CaseInsensitive);
    const bool ownFile =
        url.isLocalFile() && !fromOutside && !wanted.post && QFileInfo(url.toLocalFile()).isFile();
    if (url.scheme() != "http" && url.scheme() != "https" && !ownFile) return done({});

    QNetworkRequest request(url);
    request.setHeader(QNetworkRequest::UserAgentHeader, "Ostrel page viewer");
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute,
                         QNetworkRequest::ManualRedirectPolicy);
    for (const auto cookies :
         {QNetworkRequest::CookieLoadControlAttribute, QNetworkRequest::CookieSaveControlAttribute})
        request.setAttribute(cookies, QNetworkRequest::Manual);
    if (wanted.post) {
        request.setRawHeader("Accept", "*/*");
        request.setHeader(QNetworkRequest::ContentTypeHeader, "application/x-www-form-urlencoded");
    } else {
        request.setRawHeader("Referer", QByteArray::fromStdString(wanted.referer).simplified());
    }
    if (!network) network = std::make_unique<QNetworkAccessManager>();
    QNetworkReply* reply =
        wanted.post ? network->post(request, *wanted.post) : network->get(request);
    QTimer::singleShot(kLongestWait, reply, &QNetworkReply::abort);
    QObject::connect(reply, &QNetworkReply::downloadProgress, reply,
                     [reply, progress = wanted.progress](qint64 read, qint64 total) {
                         if (read > kLargestReply)
                             reply->abort();
                         else if (progress)
                             progress(read, total);
                     });
    QObject::connect(reply, &QNetworkReply::finished, reply, [reply, done = std::move(done)] {
        reply->deleteLater();
        const bool answered = reply->error() == QNetworkReply::NoError ||
                              reply->error() >= QNetworkReply::ContentAccessDenied;
        const bool hasPage = reply->error() == QNetworkReply::NoError ||
                             reply->bytesAvailable() > 0; // an error page is a page
        done(answered && hasPage
                 ? Reply{reply->readAll(), reply->rawHeader("Location").toStdString()}
                 : Reply{});
    });
}

PageFetcher::Reply PageFetcher::Wait(const Request& request) {
    std::optional<Reply> result;
    QEventLoop waiting;
    Start(request, [&](const Reply& reply) {
        result = reply;
        waiting.quit();
    });
    while (!result) waiting.exec(QEventLoop::ExcludeUserInputEvents);
    return *result;
}

} // namespace ostrel
