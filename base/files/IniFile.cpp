#include "IniFile.h"
#include "CodePageText.h"
#include "FileLock.h"
#include "SafeFileWriter.h"
#include <algorithm>
#include <charconv>
#include <mutex>
#include <set>
#include <sstream>
#include <sys/stat.h>
#include <utility>

using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

// What can't stand in a name is replaced, when reading as well as when writing.
std::string Name(std::string_view name, bool isKey) {
    std::string out = Trim(name);
    for (char& c : out)
        if (static_cast<unsigned char>(c) < ' ' || (isKey && c == '=')) c = '_';
    if (isKey && out.empty()) out = "_";
    if (isKey && (out.starts_with('[') || out.starts_with(';'))) out.front() = '_';
    return out;
}

// A line end inside a value is kept as a vertical tab or a form feed, which no line-based reader
// trips over.
std::string SwapCharacters(std::string_view text, std::string_view from, std::string_view to) {
    std::string out(text);
    for (char& c : out)
        if (const auto at = from.find(c); at != std::string_view::npos) c = to[at];
    return out;
}
constexpr std::string_view kLineEnds = "\n\r", kStandIns = "\v\f";

// The files whose lock somebody did not let go of. Whoever has waited for one in vain does not wait
// for it again, or every value that a program stores would keep its user waiting.
class HeldFiles {
public:
    std::chrono::milliseconds PatienceFor(const fs::path& file) {
        const std::lock_guard guard(mutex);
        return files.contains(file) ? 0s : 5s;
    }
    void Note(const fs::path& file, bool held) {
        const std::lock_guard guard(mutex);
        held ? void(files.insert(file)) : void(files.erase(file));
    }

private:
    std::mutex mutex;
    std::set<fs::path> files;
};

HeldFiles& Held() {
    static HeldFiles held;
    return held;
}

} // namespace

IniFile::IniFile(fs::path name) : file(std::move(name)) {}

bool IniFile::Exists() const {
    std::error_code ignored;
    return !file.empty() && fs::exists(file, ignored);
}

IniFile::Content IniFile::Parse(std::string_view text) {
    Content content(1);
    while (!text.empty()) {
        const auto end = text.find('\n');
        std::string_view line = text.substr(0, end);
        text.remove_prefix(end == std::string_view::npos ? text.size() : end + 1);
        if (line.ends_with('\r')) line.remove_suffix(1);

        const std::string trimmed = Trim(line);
        const auto close = trimmed.rfind(']');
        if (trimmed.starts_with('[') && close != std::string::npos) {
            content.push_back({trimmed.substr(1, close - 1), {}});
            continue;
        }
        const auto equals = line.find('=');
        if (trimmed.starts_with(';') || equals == std::string_view::npos || equals == 0)
            content.back().entries.push_back({"", std::string(line)});
        else
            content.back().entries.push_back(
                {Trim(line.substr(0, equals)),
                 SwapCharacters(line.substr(equals + 1), kStandIns, kLineEnds)});
    }
    return content;
}

std::string IniFile::ToText(const Content& content) {
    std::string text;
    for (const Section& section : content) {
        if (&section != &content.front()) text += "[" + section.name + "]\r\n";
        for (const Entry& entry : section.entries) {
            if (entry.key.empty())
                text += entry.value;
            else
                text += entry.key + "=" + SwapCharacters(entry.value, kLineEnds, kStandIns);
            text += "\r\n";
        }
    }
    return text;
}

const IniFile::Section* IniFile::Find(const Content& content, std::string_view section) {
    const std::string name = Name(section, false);
    const auto found = std::find_if(content.begin() + 1, content.end(),
                                    [&](const Section& s) { return SameText(s.name, name); });
    return found == content.end() ? nullptr : &*found;
}

IniFile::Section* IniFile::Find(Content& content, std::string_view section) {
    return const_cast<Section*>(Find(std::as_const(content), section));
}

std::string IniFile::Stamp() const {
    struct stat s {};
    if (file.empty() || ::stat(file.c_str(), &s) != 0) return "";
    std::ostringstream stamp;
    stamp << s.st_ino << ' ' << s.st_size << ' ' << s.st_mtim.tv_sec << ' ' << s.st_mtim.tv_nsec;
    return stamp.str();
}

const IniFile::Content& IniFile::Current() const {
    if (file.empty() || batches > 0) return content;
    if (const std::string now = Stamp(); now != stamp) {
        content = Parse(ReadWholeFile(file));
        stamp = now;
    }
    return content;
}

const IniFile::Entry* IniFile::Find(std::string_view section, std::string_view key) const {
    const Section* found = Find(Current(), section);
    if (!found) return nullptr;
    const std::string name = Name(key, true);
    const auto entry =
        std::find_if(found->entries.begin(), found->entries.end(),
                     [&](const Entry& e) { return !e.key.empty() && SameText(e.key, name); });
    return entry == found->entries.end() ? nullptr : &*entry;
}

std::string IniFile::ReadString(std::string_view section, std::string_view key,
                                std::string_view otherwise) const {
    const Entry* entry = Find(section, key);
    return entry ? entry->value : std::string(otherwise);
}

int32_t IniFile::ReadInteger(std::string_view section, std::string_view key,
                             int32_t otherwise) const {
    const std::string text = Trim(ReadString(section, key));
    int32_t value = 0;
    const auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), value);
    return !text.empty() && problem == std::errc() && end == text.data() + text.size() ? value
                                                                                       : otherwise;
}

double IniFile::ReadFloat(std::string_view section, std::string_view key, double otherwise) const {
    std::string text = Trim(ReadString(section, key));
    std::replace(text.begin(), text.end(), ',', '.');
    double value = 0;
    const auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), value);
    return !text.empty() && problem == std::errc() && end == text.data() + text.size() ? value
                                                                                       : otherwise;
}

bool IniFile::ReadBool(std::string_view section, std::string_view key, bool otherwise) const {
    return ReadInteger(section, key, otherwise) != 0;
}

bool IniFile::ValueExists(std::string_view section, std::string_view key) const {
    return Find(section, key) != nullptr;
}
bool IniFile::SectionExists(std::string_view section) const {
    return Find(Current(), section) != nullptr;
}

std::vector<std::string> IniFile::ReadSections() const {
    const Content& now = Current();
    std::vector<std::string> names;
    for (auto section = now.begin() + 1; section != now.end(); ++section)
        names.push_back(section->name);
    return names;
}

std::vector<std::string> IniFile::ReadSection(std::string_view section) const {
    std::vector<std::string> keys;
    if (const Section* found = Find(Current(), section))
        for (const Entry& entry : found->entries)
            if (!entry.key.empty()) keys.push_back(entry.key);
    return keys;
}

std::vector<std::string> IniFile::ReadSubkeys(std::string_view parent) const {
    const std::string prefix = parent.empty() ? "" : Name(parent, false) + "\\";
    std::vector<std::string> names;
    for (const std::string& section : ReadSections()) {
        if (section.size() <= prefix.size() || !SameText(section.substr(0, prefix.size()), prefix))
            continue;
        const std::string child =
            section.substr(prefix.size(), section.find('\\', prefix.size()) - prefix.size());
        if (std::none_of(names.begin(), names.end(),
                         [&](const std::string& n) { return SameText(n, child); }))
            names.push_back(child);
    }
    return names;
}

bool IniFile::WriteString(std::string_view section, std::string_view key, std::string_view value) {
    return Apply([section = Name(section, false), key = Name(key, true),
                  value = std::string(value)](Content& c) {
        Section* found = Find(c, section);
        if (!found) found = &c.emplace_back(Section{section, {}});
        auto& entries = found->entries;
        const auto entry = std::find_if(entries.begin(), entries.end(),
                                        [&](const Entry& e) { return SameText(e.key, key); });
        if (entry != entries.end()) {
            entry->value = value;
            return;
        }
        // Before the empty lines that part this section from the next.
        auto place = entries.end();
        while (place != entries.begin() && (place - 1)->key.empty() &&
               Trim((place - 1)->value).empty())
            --place;
        entries.insert(place, {key, value});
    });
}

bool IniFile::WriteInteger(std::string_view section, std::string_view key, int32_t value) {
    return WriteString(section, key, std::to_string(value));
}

bool IniFile::WriteFloat(std::string_view section, std::string_view key, double value) {
    char text[40]; // the shortest text that reads back as the same number
    return WriteString(
        section, key,
        std::string_view(text, std::to_chars(text, text + sizeof text, value).ptr - text));
}

bool IniFile::WriteBool(std::string_view section, std::string_view key, bool value) {
    return WriteString(section, key, value ? "1" : "0");
}

bool IniFile::DeleteKey(std::string_view section, std::string_view key) {
    return Apply([section = std::string(section), key = Name(key, true)](Content& c) {
        if (Section* found = Find(c, section))
            std::erase_if(found->entries,
                          [&](const Entry& e) { return !e.key.empty() && SameText(e.key, key); });
    });
}

bool IniFile::EraseSection(std::string_view section) {
    return Apply([name = Name(section, false)](Content& c) {
        c.erase(std::remove_if(c.begin() + 1, c.end(),
                               [&](const Section& s) { return SameText(s.name, name); }),
                c.end());
    });
}

bool IniFile::DeleteTree(std::string_view section) {
    return Apply([name = Name(section, false)](Content& c) {
        const auto below = [&](const Section& s) {
            return SameText(s.name, name) ||
                   SameText(s.name.substr(0, name.size() + 1), name + "\\");
        };
        c.erase(std::remove_if(c.begin() + 1, c.end(), below), c.end());
    });
}

bool IniFile::Apply(Change change) {
    if (batches == 0 && !file.empty()) {
        pending.push_back(std::move(change));
        return Write();
    }
    change(content);
    if (!file.empty()) pending.push_back(std::move(change));
    return true;
}

bool IniFile::Write() {
    const std::vector<Change> changes = std::exchange(pending, {});
    if (changes.empty()) return true;
    error.clear();

    std::error_code ignored;
    const bool existed = Exists();
    if (!existed && file.has_parent_path()) fs::create_directories(file.parent_path(), ignored);
    FileLock lock;
    const bool locked = lock.WaitFor(file, Held().PatienceFor(file));
    Held().Note(file, !locked);
    if (!locked) {
        error = "Can't write " + file.string();
    } else {
        const std::string before = ReadWholeFile(file);
        Content changed = Parse(before);
        for (const Change& change : changes) change(changed);
        const std::string after = ToText(changed);
        if (after != before) error = ReplaceFile(file, after);
        if (!existed && before.empty() && (!error.empty() || after.empty()))
            fs::remove(file, ignored);
    }
    stamp = "unread"; // the next read takes what the file holds now
    return error.empty();
}

IniFile::Batch::Batch(IniFile& f) : file(&f) {
    f.Current();
    ++f.batches;
}

bool IniFile::Batch::Finish() {
    if (!file) return true;
    IniFile& f = *std::exchange(file, nullptr);
    return --f.batches > 0 || f.Write();
}
