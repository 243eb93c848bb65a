#pragma once
#include "Event.h"
#include "IniFile.h"
#include <string>
#include <vector>

// One entry of the lists "recent documents", "recent folders" and "current folder". Two entries are
// the same when their paths differ in case only. Paths and texts are UTF-8, as the disk and the
// galleries have them.
struct RecentItem {
    std::string caption;     // the name without its path
    std::string hint;        // the whole path
    std::string description; // the path with its parts set apart
    bool pinned = false;
};

class RecentList {
public:
    const std::vector<RecentItem>& Items() const { return items; }
    void PutOnTop(const std::string& path);
    void SetPinned(const std::string& path, bool pinned);
    void Clear();
    void Load(const IniFile& file, const std::string& section);
    bool Save(IniFile& file, const std::string& section) const;
    Event<> Changed;

private:
    std::vector<RecentItem> items;
};

// Keeps the three lists of the page "Open" in step. The galleries show them and listen to their
// changes.
class TRecentDocumentsController {
public:
    RecentList RecentDocuments, RecentPaths, CurrentFolder;

    void Add(const std::string& fileName);    // the file and its folder
    void Insert(const std::string& fileName); // the file alone
    void SetCurrentFileName(const std::string& fileName);
    void LoadFromIni(const IniFile& file);
    bool SaveToIni(IniFile& file) const;
};
