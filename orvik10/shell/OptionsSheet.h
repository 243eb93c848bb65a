#pragma once
#include "RibbonItem.h"
#include "SuiteDialog.h"
#include <QCheckBox>
#include <QComboBox>
#include <QTreeWidget>

namespace orvik {

struct CommandCategory {
    QString name;
    std::vector<RibbonItem*> commands;
};

// None of this outlasts a run.
struct FrameOptions {
    bool mShowMiniToolbar = true, mKeyboardTips = true;
    int mColorScheme = -1;
    QStringList ribbonCommands, quickCommands; // the names of those that the user has added
};

class CCustomizePageGeneral : public QWidget {
public:
    explicit CCustomizePageGeneral(const FrameOptions& options);

    QCheckBox *const mMiniToolbar, *const mKeyboardTips;
    QComboBox* const mSchemeIndex;
};

// The commands by category; those that are ticked are shown.
class CommandChoicePage : public QWidget {
public:
    CommandChoicePage(const QString& title, const std::vector<CommandCategory>& categories,
                      const QStringList& chosen);
    QStringList Chosen() const;

    QTreeWidget* const tree;
};
using CCustomizePageRibbon = CommandChoicePage;
using CCustomizePageQuickAccessToolbar = CommandChoicePage;

class OptionsSheet : public SuiteDialog {
public:
    OptionsSheet(QWidget* owner, const FrameOptions& options,
                 const std::vector<CommandCategory>& categories);
    FrameOptions Options() const;

    CCustomizePageGeneral* const general;
    CCustomizePageRibbon* const ribbon;
    CCustomizePageQuickAccessToolbar* const quickAccess;
};

} // namespace orvik
