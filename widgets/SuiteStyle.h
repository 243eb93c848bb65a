#pragma once

class QApplication;

// The look that the suite's programs share: font, colours of menus and tooltips.
void ApplySuiteStyle(QApplication& application);
