#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <QByteArray>
#include <QString>

class QNetworkAccessManager;

namespace ostrel {

// Gets the bytes of an address: "res://NAME" from the program's own pages, others from the network,
// within limits of size and time. When it is destroyed, nothing that is under way answers any more.
class PageFetcher {
public:
    struct Request {
        std::string url, referer{};
        std::optional<QByteArray> post{};
        // total is 0 or less when it is unknown
        std::function<void(qint64 read, qint64 total)> progress{};
    };
    struct Reply {
        std::optional<QByteArray> body{}; // none: failed
        std::string location{};           // where it sends us on
    };

    explicit PageFetcher(QString resourceFolder);
    ~PageFetcher();

    // a resource is done at once
    void Start(const Request& request, std::function<void(const Reply&)> done);
    Reply Wait(const Request& request); // windows repaint meanwhile, but take no input

private:
    std::optional<QByteArray> Resource(const QString& name) const;

    QString resourceFolder;
    std::unique_ptr<QNetworkAccessManager> network; // made when it is first needed
};

} // namespace ostrel
