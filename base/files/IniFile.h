#pragma once
#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

// Settings in sections of keys and values. Names are compared without regard to case; a section may
// be called "Back70:", a value may hold "[", "=" and line ends and be of any length. Texts are kept
// byte by byte.
//
// Several programs may hold one file open: a read sees what the others have written, and a write
// re-reads the file under a lock, changes its own values and replaces the file as a whole. Reading
// never creates anything.
class IniFile {
public:
    IniFile() = default; // in memory only
    explicit IniFile(std::filesystem::path file);

    const std::filesystem::path& FileName() const { return file; }
    bool Exists() const;

    std::string ReadString(std::string_view section, std::string_view key,
                           std::string_view otherwise = "") const;
    int32_t ReadInteger(std::string_view section, std::string_view key,
                        int32_t otherwise = 0) const;
    // "." and "," are understood
    double ReadFloat(std::string_view section, std::string_view key, double otherwise = 0) const;
    bool ReadBool(std::string_view section, std::string_view key, bool otherwise = false) const;
    bool ValueExists(std::string_view section, std::string_view key) const;
    bool SectionExists(std::string_view section) const;
    std::vector<std::string> ReadSections() const;
    std::vector<std::string> ReadSection(std::string_view section) const; // its keys

    // False when the file can't be written; Error() says why, and nothing has changed.
    bool WriteString(std::string_view section, std::string_view key, std::string_view value);
    bool WriteInteger(std::string_view section, std::string_view key, int32_t value);
    bool WriteFloat(std::string_view section, std::string_view key, double value);
    bool WriteBool(std::string_view section, std::string_view key, bool value);
    bool DeleteKey(std::string_view section, std::string_view key);
    bool EraseSection(std::string_view section);

    // Sections named "parent\child" are the subkeys of "parent"; an empty parent is the root.
    std::vector<std::string> ReadSubkeys(std::string_view parent) const;
    bool DeleteTree(std::string_view section); // with everything below it

    // While a batch lives, writes are only collected; its end writes them all at once.
    class Batch {
    public:
        explicit Batch(IniFile& f);
        ~Batch() { Finish(); }
        Batch(const Batch&) = delete;
        Batch& operator=(const Batch&) = delete;
        bool Finish(); // false when the file couldn't be written

    private:
        IniFile* file;
    };

    const std::string& Error() const { return error; }

private:
    struct Entry {
        std::string key, value; // without a key: a comment or an empty line, as it stands
    };
    struct Section {
        std::string name;
        std::vector<Entry> entries;
    };
    // the first section is what stands before the first header
    using Content = std::vector<Section>;
    using Change = std::function<void(Content&)>;

    static Content Parse(std::string_view text);
    static std::string ToText(const Content& content);
    static const Section* Find(const Content& content, std::string_view section);
    static Section* Find(Content& content, std::string_view section);

    const Content& Current() const;
    const Entry* Find(std::string_view section, std::string_view key) const;
    bool Apply(Change change);
    bool Write();
    std::string Stamp() const;

    std::filesystem::path file;
    mutable Content content{1};
    mutable std::string stamp; // of the file as last read
    std::vector<Change> pending;
    int batches = 0;
    std::string error;
};
