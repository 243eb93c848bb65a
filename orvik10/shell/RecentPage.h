#pragma once
#include "RecentFileList.h"
#include "RecentFilesPage.h"

namespace orvik {

// The File view's list of recent files. A right click pins one, so that it stays at the top, or
// removes it.
class RecentPage : public QWidget {
public:
    RecentPage(RecentFileList& files, const RibbonScheme& scheme,
               std::function<void(const std::string&)> open);
    std::vector<std::string> Files() const; // the pinned ones first

protected:
    void showEvent(QShowEvent*) override { Fill(); }

private:
    void Fill();
    void OnRecentItemMenu(QPoint at);

    RecentFileList &recent, pinned;
    RecentList shown;
    RecentGallery* gallery;
};

} // namespace orvik
