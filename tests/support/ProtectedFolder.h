#pragma once
#include "TemporaryFolder.h"
#include <cerrno>
#include <cstring>
#include <gtest/gtest.h>
#include <map>
#include <unistd.h>

// While it lives, the folder is somebody else's: everything in it can be read and nothing written.
// A test that root runs gives up root's rights so long, since those know no protection.
class ProtectedFolder {
public:
    enum class Protects { FilesOnly, FilesAndFolder };

    explicit ProtectedFolder(std::filesystem::path path, Protects what = Protects::FilesAndFolder)
        : folder(std::move(path)), before(Contents()) {
        using enum std::filesystem::perms;
        const auto readable = owner_read | group_read | others_read;
        const auto searchable = readable | owner_exec | group_exec | others_exec;
        for (const auto& file : std::filesystem::directory_iterator(folder)) {
            former[file.path()] = file.status().permissions();
            permissions(file.path(), file.is_directory() ? searchable : readable);
        }
        permissions(folder, what == Protects::FilesOnly ? all : searchable);
        if (!isRoot) return;
        HandHomeTo(kNobody);
        if (::setresuid(kNobody, kNobody, 0) != 0) ADD_FAILURE() << std::strerror(errno);
    }
    ~ProtectedFolder() {
        if (isRoot && ::setresuid(0, 0, 0) == 0) HandHomeTo(0);
        permissions(folder, std::filesystem::perms::owner_all);
        for (const auto& [file, own] : former)
            if (exists(file)) permissions(file, own);
    }
    ProtectedFolder(const ProtectedFolder&) = delete;
    ProtectedFolder& operator=(const ProtectedFolder&) = delete;

    // To the last byte, and nothing has come or gone.
    bool IsAsItWas() const { return Contents() == before; }

private:
    static constexpr uid_t kNobody = 65534;

    std::map<std::filesystem::path, std::string> Contents() const {
        std::map<std::filesystem::path, std::string> files;
        for (const auto& file : std::filesystem::directory_iterator(folder))
            files[file.path()] = FileContent(file.path());
        return files;
    }
    // The settings stay the user's own.
    static void HandHomeTo(uid_t user) {
        const std::filesystem::path home = std::getenv("SUITE_TEST_HOME");
        for (const auto& file : std::filesystem::recursive_directory_iterator(home))
            if (::lchown(file.path().c_str(), user, static_cast<gid_t>(-1)) != 0)
                ADD_FAILURE() << std::strerror(errno);
        if (::lchown(home.c_str(), user, static_cast<gid_t>(-1)) != 0)
            ADD_FAILURE() << std::strerror(errno);
    }

    const std::filesystem::path folder;
    const std::map<std::filesystem::path, std::string> before;
    std::map<std::filesystem::path, std::filesystem::perms> former;
    const bool isRoot = ::geteuid() == 0;
};
