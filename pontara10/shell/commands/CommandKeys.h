#pragma once
#include "KeyCodes.h"

struct CommandInfo;

// The key in a command's row is the one that works. How far it reaches follows from the key:
//   "Ctrl+S", "F1"                  shortcuts, which the toolkit answers
//   "F3"                            in every working window; F9 and F12 are taken by the sheets
//   "A", "Shift+D", "#", "PgDown"   while the map is in front; a sheet needs such keys itself
enum class KeyReach : uint8_t { Shortcut, EveryWindow, Map };
KeyReach ReachOf(const char* key);

// The command with this key, or null.
const CommandInfo* CommandOfKey(uint16_t key, Shift shift);
const CommandInfo* CommandTyped(char character); // "A" is either letter, unless "Shift+A" is taken
