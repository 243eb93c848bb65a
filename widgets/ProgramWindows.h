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

    std::function<void()> onSaveAs; // of the activity log
    std::function<void()> onQuit;   // of the activity log and the error window

    // For a program that offers unsaved work at its next start. The work is kept before the program
    // ends without a question: by "Exit" of the error window, by a signal, or with the session,
    // which waits for nobody's answer.
    void KeepWorkBy(std::function<void()> keepWork);

    // For any other program. The end of the session waits while this asks what is to be saved, and
    // is called off when it answers false. The program ends later, when the session says so.
    void SaveWorkBy(std::function<bool()> saveWork);

    TErrLogWnd& ActivityLog(); // made on first use

private:
    struct Impl;
    std::unique_ptr<Impl> impl;
};
