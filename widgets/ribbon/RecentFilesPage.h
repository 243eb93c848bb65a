#pragma once
#include "RecentDocuments.h"
#include "RibbonScheme.h"
#include <QLabel>
#include <QListWidget>
#include <QPushButton>

// A list of files or folders: name, path below it, the whole path as tooltip. Follows its list.
class RecentGallery : public QListWidget {
    Q_OBJECT
public:
    RecentGallery(RecentList& list, const QString& picture, const RibbonScheme& scheme);

Q_SIGNALS:
    void Chosen(const QString& path);

private:
    void Fill();

    RecentList& recent;
    QIcon picture;
    Subscription changes;
};

// The backstage page "Open": recent files, recent folders, or any other file.
class RecentFilesPage : public QWidget {
    Q_OBJECT
public:
    RecentFilesPage(TRecentDocumentsController& recent, const RibbonScheme& scheme);

    QListWidget* bvgcLocations;
    RecentGallery *bvgcRecentDocuments, *bvgcRecentPaths, *bvgcCurrentFolder;
    QPushButton* btnBrowsePath;

Q_SIGNALS:
    void FileChosen(const QString& path);
    void BrowseFrom(const QString& folder); // empty: where the program usually starts

protected:
    void showEvent(QShowEvent* event) override;

private:
    void ShowLocation(int row);

    QWidget *gbRecentDocumentsPane, *gbRecentPathsPane;
};
