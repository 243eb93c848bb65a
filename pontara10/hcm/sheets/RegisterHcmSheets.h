#pragma once

// Announces the windows of both editions of the Highway Capacity Manual, before the main window is
// made.
void RegisterHcmSheets();
