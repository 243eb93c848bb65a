#pragma once
#include "CommandRules.h"
#include "EnumSet.h"
#include "MapLabels.h"
#include <functional>
#include <optional>
#include <span>
#include <string_view>

class TfrmPontaraMain;

enum class Trait : uint8_t {
    Check,    // stays down while what it stands for is on
    Tool,     // of the mouse: stays down while it works; its key begins it anew
    SaveFirst // what is being typed in a sheet is stored before the command runs
};
using Traits = EnumSet<Trait>;

// A command of the editor is said here once: what the ribbon, the menus and the tooltip show, the
// key that runs it, what it does and when it can be used.
struct CommandInfo {
    const char* name; // how the rest of the program addresses it
    const char* caption;
    const char* picture;
    const char* key; // "" for none; CommandKeys.h says where it works
    const char* hint;
    std::function<void(TfrmPontaraMain&)> run;
    When enabled = When::Always;
    Traits traits{};
    // What the map writes while it is on, for a command that chooses this
    std::optional<eGridInfo> label{};
    std::optional<eTextType> diagram{};
};

std::span<const CommandInfo> Commands();
const CommandInfo& CommandNamed(std::string_view name); // RangeError for a name that no command has
