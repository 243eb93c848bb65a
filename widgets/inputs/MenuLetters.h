#pragma once

class QApplication;

// The menu bar gets the keys when a letter of its menus follows Alt, not by Alt alone: a remote
// desktop's viewer sends that whenever its user leaves, and what he types next goes on there.
void OpenMenusByLetters(QApplication& application);
