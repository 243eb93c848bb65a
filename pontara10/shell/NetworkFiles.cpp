#include "NetworkFiles.h"
#include "CodePageText.h"
#include <algorithm>

namespace fs = std::filesystem;
using Format = TCNetwork::FileFormat;

namespace {

constexpr SaveType kSaveTypes[] = {
    {"Pontara", "pon", Format::Current},      {"Pontara 9.2", "pon", Format::Current},
    {"Pontara 10.0/9.1", "pon", Format::V91}, {"Pontara 9.0", "pon", Format::V90},
    {"Pontara 8", "pon", Format::V72},        {"Comma Delimited", "csv", Format::V62},
    {"Template", "tf", Format::Current},
};

constexpr int kParts = 99;

} // namespace

std::vector<FileFilter> OpenFilters() {
    return {{"Pontara", {"*.pon"}},
            {"Comma Delimited", {"*.csv"}},
            {"Template", {"*.tf"}},
            {"Pontara 7", {"*.po7"}},
            {"Pontara 6", {"*.po6"}}};
}

std::span<const SaveType> SaveTypes() {
    return kSaveTypes;
}

std::vector<FileFilter> SaveFilters() {
    std::vector<FileFilter> filters;
    for (const SaveType& type : kSaveTypes)
        filters.push_back({type.description, {std::string("*.") + type.extension}});
    return filters;
}

bool HasExtension(const fs::path& file, const char* extension) {
    return SameText(file.extension().string(), std::string(".") + extension);
}

fs::path WithExtension(fs::path file, const char* extension) {
    if (HasExtension(file, extension)) return file;
    const bool known = std::ranges::any_of(OpenFilters(), [&file](const FileFilter& kind) {
        return SameText("*" + file.extension().string(), kind.patterns.front());
    });
    if (known) file.replace_extension();
    return file += std::string(".") + extension;
}

fs::path PartFileName(const fs::path& network) {
    std::string stem = network.stem().string();
    const std::size_t cut = stem.size() - 4;
    if (stem.size() > 4 && stem[cut] == '-' && (stem[cut + 1] == 'P' || stem[cut + 1] == 'p') &&
        stem[cut + 2] >= '0' && stem[cut + 2] <= '9')
        stem.resize(cut);
    for (int number = 1;; ++number) {
        const std::string digits = (number < 10 ? "0" : "") + std::to_string(number);
        const fs::path part = network.parent_path() / (stem + "-P" + digits + ".pon");
        if (number == kParts || !fs::exists(part)) return part;
    }
}
