#pragma once

// The pages behind the Help tab, in the user's own browser. Their addresses are settings; where one
// is missing, the user is told.
void OpenHelpPage();
void OpenTrainingVideos();
void OpenUserGuide(); // without an address, the one that lies beside the program
