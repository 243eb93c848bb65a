#pragma once
#include <filesystem>
#include <functional>

namespace feyland {

// A file that a request wants written or deleted. Any user of this computer may send one, so the
// folder is the sender's choice but the station's rights serve only for its table files: a new one
// is named *.xml or has no extension, nothing else is ever replaced or deleted, and a link is never
// followed.
class RequestedFile {
public:
    // holds on to the folder, which can't be swapped afterwards
    explicit RequestedFile(const std::filesystem::path& path);
    ~RequestedFile();
    RequestedFile(const RequestedFile&) = delete;
    RequestedFile& operator=(const RequestedFile&) = delete;

    bool IsForeign() const; // then neither of the following may be called

    // `write` is given another name to write under; it answers 0 when it has done so or has nothing
    // to write. 1: not replaced.
    int Replace(const std::function<int(const std::filesystem::path&)>& write) const;
    int Delete() const; // 0: deleted

private:
    const int folder;
    const std::filesystem::path file; // by way of `folder`
};

} // namespace feyland
