#include "RecentDocuments.h"
#include "CodePageText.h"
#include <algorithm>

namespace {

constexpr const char* kDocuments = "RecentDocuments";
constexpr const char* kPaths = "RecentPaths";
constexpr std::string_view kArrow = " \u00BB ";

std::string FolderOf(const std::string& path) {
    const auto end = path.find_last_of("/\\");
    return end == std::string::npos ? "" : path.substr(0, std::max<std::size_t>(end, 1));
}

RecentItem ItemFor(const std::string& path) {
    RecentItem item{path.substr(path.find_last_of("/\\") + 1), path, "", false};
    for (const char c : path)
        item.description += c == '/' || c == '\\' ? std::string(kArrow) : std::string(1, c);
    // the root needs no arrow
    if (item.description.starts_with(kArrow)) item.description.erase(0, kArrow.size());
    return item;
}

} // namespace

void RecentList::PutOnTop(const std::string& path) {
    if (path.empty()) return;
    auto found = std::find_if(items.begin(), items.end(),
                              [&](const RecentItem& i) { return SameText(i.hint, path); });
    if (found == items.end()) found = items.insert(items.end(), ItemFor(path));
    std::rotate(items.begin(), found, found + 1);
    Changed.Fire();
}

void RecentList::SetPinned(const std::string& path, bool pinned) {
    for (RecentItem& item : items)
        if (SameText(item.hint, path)) item.pinned = pinned;
    Changed.Fire();
}

void RecentList::Clear() {
    items.clear();
    Changed.Fire();
}

void RecentList::Load(const IniFile& file, const std::string& section) {
    items.clear();
    const int count = std::min<int>(file.ReadInteger(section, "Count"),
                                    static_cast<int>(file.ReadSection(section).size()));
    for (int i = 0; i < count; ++i) {
        const std::string path = file.ReadString(section, std::to_string(i));
        if (path.empty()) continue;
        items.push_back(ItemFor(path));
        items.back().pinned = file.ReadBool(section, std::to_string(i) + "Pinned");
    }
    Changed.Fire();
}

bool RecentList::Save(IniFile& file, const std::string& section) const {
    IniFile::Batch batch(file);
    file.EraseSection(section);
    file.WriteInteger(section, "Count", static_cast<int>(items.size()));
    for (std::size_t i = 0; i < items.size(); ++i) {
        file.WriteString(section, std::to_string(i), items[i].hint);
        file.WriteBool(section, std::to_string(i) + "Pinned", items[i].pinned);
    }
    return batch.Finish();
}

void TRecentDocumentsController::Add(const std::string& fileName) {
    RecentDocuments.PutOnTop(fileName);
    RecentPaths.PutOnTop(FolderOf(fileName));
}

void TRecentDocumentsController::Insert(const std::string& fileName) {
    RecentDocuments.PutOnTop(fileName);
}

void TRecentDocumentsController::SetCurrentFileName(const std::string& fileName) {
    CurrentFolder.Clear();
    CurrentFolder.PutOnTop(FolderOf(fileName));
}

void TRecentDocumentsController::LoadFromIni(const IniFile& file) {
    RecentDocuments.Load(file, kDocuments);
    RecentPaths.Load(file, kPaths);
}

bool TRecentDocumentsController::SaveToIni(IniFile& file) const {
    const bool documents = RecentDocuments.Save(file, kDocuments);
    return RecentPaths.Save(file, kPaths) && documents;
}
