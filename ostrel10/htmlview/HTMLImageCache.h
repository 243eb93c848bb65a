#pragma once
#include "PageFetcher.h"
#include <deque>
#include <QImage>

namespace ostrel {

// The pictures of a viewer's pages. Each address is fetched once, while the page is already shown.
class HTMLImageCache {
public:
    using Fetch = std::function<void(const std::string& url,
                                     std::function<void(const PageFetcher::Reply&)> done)>;
    using Progress = std::function<void(int loaded, int total)>;
    HTMLImageCache(Fetch fetch, Progress progress)
        : fetch(std::move(fetch)), progress(std::move(progress)) {}

    int Add(const std::string& url, bool isBackground); // its index; the same for the same two
    int Count() const { return static_cast<int>(imageList.size()); }
    const QImage& Decode(int index); // null while it is under way; a crossed box when it failed

private:
    struct HTMLImage {
        std::string url;
        bool isBackground;
        bool loaderFinished = false;
        QByteArray imageData{};
        QImage bitmap{};
    };
    void StartLoaders();
    void CountFinished();

    Fetch fetch;
    Progress progress;
    std::deque<HTMLImage> imageList;
    int started = 0, activeFetches = 0;
};

} // namespace ostrel
