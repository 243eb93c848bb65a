#pragma once
#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

class SqlConnection;

namespace harbek {

// Project files name catalogue rows by id, so the user's own rates and pass-by rows keep clear of
// them.
constexpr int64_t kFirstCustomId = 1'000'000;

// Fills the reference tables from the folder's CSV files, one a table
// (resources/harbek10/catalogue/README.txt). A faulty line is left out; the answer has a text for
// each, with its file and number.
std::vector<std::string> LoadCatalogue(SqlConnection& database,
                                       const std::filesystem::path& folder);

} // namespace harbek
