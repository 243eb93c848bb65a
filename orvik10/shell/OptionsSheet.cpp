#include "OptionsSheet.h"
#include "ColourSchemes.h"
#include "PictureStore.h"
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QStackedWidget>

namespace orvik {

static QWidget* Title(const QString& text, const char* picture = nullptr) {
    constexpr int kPictureSide = 32;
    auto* title = new QWidget;
    auto* cells = new QHBoxLayout(title);
    cells->setContentsMargins({});
    if (picture) {
        auto* icon = new QLabel;
        icon->setPixmap(Picture(picture).pixmap(kPictureSide));
        cells->addWidget(icon);
    }
    auto* words = new QLabel(text);
    words->setStyleSheet("font-size:13pt");
    cells->addWidget(words, 1);
    return title;
}

CCustomizePageGeneral::CCustomizePageGeneral(const FrameOptions& options)
    : mMiniToolbar(new QCheckBox("Show &Mini Toolbar on selection")),
      mKeyboardTips(new QCheckBox("Show Keyboard &Tips")), mSchemeIndex(new QComboBox) {
    auto* band = new QLabel("User Interface Options");
    band->setStyleSheet("background:#f0f2f5;color:#3b3b3b;font-weight:bold;padding:4px "
                        "5px;border-bottom:1px solid #e2e4e7");
    for (const ColourScheme& choice : kColourSchemes) mSchemeIndex->addItem(choice.name);
    mSchemeIndex->setCurrentIndex(options.mColorScheme);
    mMiniToolbar->setChecked(options.mShowMiniToolbar);
    mKeyboardTips->setChecked(options.mKeyboardTips);
    auto* rows = new QFormLayout(this);
    rows->setContentsMargins({});
    for (QWidget* row : std::initializer_list<QWidget*>{Title("General Options", "orvik"), band,
                                                        mMiniToolbar, mKeyboardTips})
        rows->addRow(row);
    rows->addRow("Color scheme:", mSchemeIndex);
}

CommandChoicePage::CommandChoicePage(const QString& title,
                                     const std::vector<CommandCategory>& categories,
                                     const QStringList& chosen)
    : tree(new QTreeWidget) {
    tree->setHeaderHidden(true);
    for (const CommandCategory& category : categories) {
        auto* branch = new QTreeWidgetItem(tree, {QString(category.name).remove('&')});
        for (const RibbonItem* command : category.commands) {
            auto* row = new QTreeWidgetItem(branch, {command->Caption()});
            row->setData(0, Qt::UserRole, command->objectName());
            row->setCheckState(0, chosen.contains(command->objectName()) ? Qt::Checked
                                                                         : Qt::Unchecked);
        }
    }
    tree->expandAll();
    auto* reset = new QPushButton("Reset");
    reset->setToolTip("Takes all added commands away");
    reset->setAutoDefault(false);
    connect(reset, &QPushButton::clicked, tree, [this] {
        for (QTreeWidgetItemIterator row(tree, QTreeWidgetItemIterator::NoChildren); *row; ++row)
            (*row)->setCheckState(0, Qt::Unchecked);
    });
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->addWidget(Title(title));
    rows->addWidget(tree, 1);
    rows->addWidget(reset, 0, Qt::AlignRight);
}

QStringList CommandChoicePage::Chosen() const {
    QStringList names;
    for (QTreeWidgetItemIterator row(tree, QTreeWidgetItemIterator::Checked); *row; ++row)
        names << (*row)->data(0, Qt::UserRole).toString();
    return names;
}

OptionsSheet::OptionsSheet(QWidget* owner, const FrameOptions& options,
                           const std::vector<CommandCategory>& categories)
    : SuiteDialog(owner, "Options"), general(new CCustomizePageGeneral(options)),
      ribbon(new CCustomizePageRibbon("Customize Ribbon", categories, options.ribbonCommands)),
      quickAccess(new CCustomizePageQuickAccessToolbar("Quick Access Toolbar", categories,
                                                       options.quickCommands)) {
    auto* navigator = new QListWidget;
    navigator->addItems({"General", "Customize Ribbon", "Quick Access Toolbar"});
    navigator->setFixedWidth(170);
    navigator->setCurrentRow(0);
    auto* pages = new QStackedWidget;
    for (QWidget* page : std::initializer_list<QWidget*>{general, ribbon, quickAccess})
        pages->addWidget(page);
    connect(navigator, &QListWidget::currentRowChanged, pages, &QStackedWidget::setCurrentIndex);
    auto* sides = new QHBoxLayout;
    sides->addWidget(navigator);
    sides->addWidget(pages, 1);
    auto* rows = new QVBoxLayout(this);
    rows->addLayout(sides, 1);
    rows->addWidget(OkCancelButtons());
    resize(680, 480);
}

FrameOptions OptionsSheet::Options() const {
    return {general->mMiniToolbar->isChecked(), general->mKeyboardTips->isChecked(),
            general->mSchemeIndex->currentIndex(), ribbon->Chosen(), quickAccess->Chosen()};
}

} // namespace orvik
