#pragma once
#include "KvIntegration.h"
#include <filesystem>
#include <memory>

// The exchange over a folder that several users share (docs/timing-exchange.md); it reaches no
// central system. Whose settings these are decides who the user is: he sees his own uploads as the
// editor's, all other files as the central system's.
std::unique_ptr<IKvIntegration> OpenFolderExchange(const std::filesystem::path& settings);
std::unique_ptr<IKvIntegration> OpenFolderExchange(); // with this user's
