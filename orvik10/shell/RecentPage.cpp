#include "RecentPage.h"
#include "Folders.h"
#include "Profile.h"
#include <QMenu>
#include <QVBoxLayout>

namespace orvik {

RecentPage::RecentPage(RecentFileList& files, const RibbonScheme& scheme,
                       std::function<void(const std::string&)> open)
    : recent(files), pinned(Settings(kSettingsFile), "Pinned File List", "File", 16),
      gallery(new RecentGallery(shown, "orvik", scheme)) {
    auto* title = new QLabel("Recent");
    title->setStyleSheet("font-size:22pt");
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(36, 24, 36, 24);
    rows->addWidget(title);
    rows->addWidget(gallery, 1);
    gallery->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(gallery, &QWidget::customContextMenuRequested, this, &RecentPage::OnRecentItemMenu);
    connect(gallery, &RecentGallery::Chosen, this,
            [open](const QString& file) { open(file.toStdString()); });
}

std::vector<std::string> RecentPage::Files() const {
    std::vector<std::string> files = pinned.Files();
    for (const std::string& file : recent.Files())
        if (std::ranges::find(files, file) == files.end()) files.push_back(file);
    return files;
}

void RecentPage::Fill() {
    shown.Clear();
    const std::vector<std::string> files = Files();
    for (auto file = files.rbegin(); file != files.rend(); ++file) shown.PutOnTop(*file);
    for (int row = 0; row < std::min(int(pinned.Files().size()), gallery->count()); ++row)
        gallery->item(row)->setIcon(Picture("pin"));
}

void RecentPage::OnRecentItemMenu(QPoint at) {
    const int row = gallery->indexAt(at).row();
    if (row < 0) return;
    const std::string file = shown.Items()[row].hint;
    const bool isPinned = row < int(pinned.Files().size());
    QMenu menu;
    menu.addAction(isPinned ? "&Unpin" : "&Pin",
                   [&] { isPinned ? pinned.Remove(file) : pinned.PutOnTop(file); });
    menu.addAction("&Remove", [&] {
        pinned.Remove(file);
        recent.Remove(file);
    });
    menu.exec(gallery->mapToGlobal(at));
    Fill();
}

} // namespace orvik
