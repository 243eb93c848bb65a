#pragma once
#include "WindowPrompts.h"
#include <functional>
#include <memory>

class TErrLogWnd;

// Gives a program with windows its prompts, its activity log, its error window and the sound of a
// refused value, as long as this object lives. The first exception's window keeps further ones away
// while it is open: they are only logged.
class ProgramWindows {
public:
    explicit ProgramWindows(QWidget* mainWindow);
    ~ProgramWindows();
    ProgramWindows(const ProgramWindows&) = delete;
    ProgramWindows& operator=(const ProgramWindows&) = delete;

    std::function<void()> onSaveAs, onQuit; // buttons of the activity log
    std::function<void()> onExit; // "Exit" of the error window: has to keep the user's work before
                                  // it ends the program

    TErrLogWnd& ActivityLog(); // made on first use

private:
    struct Impl;
    std::unique_ptr<Impl> impl;
};
