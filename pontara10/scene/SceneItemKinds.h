#pragma once
#include "PonDXFUnit.h"

// The kinds of items that files hold, by the name of a DXF entity and by the code of a stored
// scene.
struct SceneItemKind {
    std::string_view name;
    char code; // 0: stored scenes hold none
    SIM_SceneListItem* (*make)(SIM_Scene& img);
};
const SceneItemKind* FindKind(std::string_view name);
const SceneItemKind* FindKind(char code);
