#pragma once

// Announces the sheets of this library to the main window.
void RegisterEditorWindows();
