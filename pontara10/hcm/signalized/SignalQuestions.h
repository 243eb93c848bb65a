#pragma once
#include "Prompts.h"

// What a user is asked before a signal is analysed in a simplified form.

constexpr const char* kRedistributeQuestion =
    "Kestrova has developed an algorithm to support this shared lane approach geometry.\r\n"
    "Press OK to re-distribute volumes based on Kestrova's volume distribution algorithm.";

inline bool UserAgrees(const std::string& question) {
    return Prompts().Message({.text = question, .type = mtWarning, .buttons = mbOK | mbCancel}) ==
           mrOk;
}
