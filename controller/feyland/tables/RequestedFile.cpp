#include "tables/RequestedFile.h"
#include "tables/Tables.h"
#include "WindowsShare.h"
#include "XmlReader.h"
#include <fcntl.h>
#include <random>
#include <unistd.h>

namespace feyland {
namespace {

namespace fs = std::filesystem;

// bytes: little more than a declaration, as a sender leaves it that was cut off
constexpr uintmax_t kLongestStub = 64;

struct RootFinder final : XmlHandler {
    std::string root;

    void OnStartElement(std::string_view name, std::span<const XmlAttribute>) override {
        if (root.empty()) root = name;
    }
    void OnEndElement(std::string_view, std::string_view) override {}
};

bool HoldsTable(const fs::path& file) {
    RootFinder finder;
    ReadXmlFile(file, finder);
    return IsRootOfTableFile(finder.root);
}

} // namespace

RequestedFile::RequestedFile(const fs::path& path)
    : folder(::open(path.has_parent_path() ? path.parent_path().c_str() : ".",
                    O_PATH | O_DIRECTORY | O_CLOEXEC)),
      file(fs::path("/proc/self/fd") / std::to_string(folder) / path.filename()) {}

RequestedFile::~RequestedFile() {
    if (folder >= 0) ::close(folder);
}

bool RequestedFile::IsForeign() const {
    const bool namedXml = file.extension() == ".xml";
    std::error_code ignored;
    switch (fs::symlink_status(file, ignored).type()) {
    case fs::file_type::not_found: return !namedXml && file.has_extension();
    case fs::file_type::regular:
        return !(namedXml && fs::file_size(file, ignored) <= kLongestStub) && !HoldsTable(file);
    default: return true;
    }
}

// A writer follows a link, and one may be put there after the check. Renaming follows none, and
// nobody can guess the draft's name.
int RequestedFile::Replace(const std::function<int(const fs::path&)>& write) const {
    if (::access(file.c_str(), W_OK) != 0 && errno != ENOENT) return 1;
    const fs::path draft =
        file.parent_path() / (".request" + std::to_string(std::random_device()()));
    if (write(draft) != 0) return 1;
    if (PutInPlace(draft, file) || errno == ENOENT) return 0;
    ::unlink(draft.c_str());
    return 1;
}

int RequestedFile::Delete() const {
    return ::unlink(file.c_str());
}

} // namespace feyland
