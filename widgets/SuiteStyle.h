#pragma once

class QApplication;

// The look that the suite's programs share: font, margins and spacing, colours of menus and
// tooltips.
void ApplySuiteStyle(QApplication& application);
