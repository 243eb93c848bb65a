#include "SimCIOptsFrm.h"
#include "CommonExceptionsUnit.h"
#include "NodeList.h"
#include "Processes.h"
#include "Prompts.h"
#include "SimSchedulerUnit.h"
#include "StoredText.h"
#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QListWidget>
#include <QPainter>
#include <QPushButton>
#include <QRadioButton>
#include <QStyledItemDelegate>

namespace quillon {

namespace {

constexpr const char* kTypeTexts[] = {"TS2", "2070/ATC -2A", "2070/ATC -8"};
constexpr const char* kMapNames[] = {"Default", "1", "2", "3", "4", "5", "6", "7", "8", "9", "10"};

// The settings file may hold any number.
QString TextOf(std::span<const char* const> texts, int number) {
    return number >= 0 && number < std::ssize(texts) ? texts[number] : QString::number(number);
}

// The editor writes its files into the current folder, where the test boxes' library looks for
// them.
void Button1Click() {
    StartProgram("Vantor.exe");
}

// Tells of a choice that the user has finished making, never of the program's own.
class ChoiceList : public QListWidget {
public:
    explicit ChoiceList(std::function<void()> chosen) : chosen(std::move(chosen)) {}

protected:
    void mouseReleaseEvent(QMouseEvent* event) override {
        QListWidget::mouseReleaseEvent(event);
        if (currentItem()) Guarded(chosen);
    }
    void keyPressEvent(QKeyEvent* event) override {
        const int before = currentRow();
        QListWidget::keyPressEvent(event);
        if (currentRow() != before) Guarded(chosen);
    }

private:
    const std::function<void()> chosen;
};

// Draws a port's line, whose four columns are divided by tabs.
class PortLine : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    static int ColumnStart(const QFontMetrics& font, int column) {
        constexpr int kLetters[] = {0, 7, 37, 51, 64}; // the last: where the list may end
        return std::max(font.horizontalAdvance(QString(kLetters[column], 'A')), 1);
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override {
        const bool selected = option.state & QStyle::State_Selected;
        painter->fillRect(option.rect,
                          selected ? option.palette.highlight() : option.palette.base());
        painter->setPen(
            option.palette.color(selected ? QPalette::HighlightedText : QPalette::Text));
        const QString line = index.data().toString();
        for (int column = 0; column < 4; ++column) {
            QRect cell = option.rect.adjusted(ColumnStart(option.fontMetrics, column), 0, 0, 0);
            if (column < 3)
                cell.setRight(ColumnStart(option.fontMetrics, column + 1) -
                              option.fontMetrics.averageCharWidth());
            painter->drawText(cell,
                              option.fontMetrics.elidedText(line.section('\t', column, column),
                                                            Qt::ElideRight, cell.width()));
        }
    }
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex&) const override {
        return {0, option.fontMetrics.height()};
    }
};

} // namespace

TCIOptions::TCIOptions(QWidget* owner, TScheduler& scheduler)
    : SuiteDialog(owner, "CI Options"), ComList(new ChoiceList([this] { ComListClick(); })),
      IntList(new ChoiceList([this] { IntListClick(); })), Port(new QLabel),
      TS2(new QRadioButton("TS2")), T2070(new QRadioButton("2070/ATC - 2A (170)")),
      ATC(new QRadioButton("2070/ATC - 8 (NEMA)")), Mapping(new QComboBox),
      CheckBox1(new QCheckBox("CI Active")), RadioButton3(new QRadioButton("Virtual Time")),
      RadioButton4(new QRadioButton("Real Time")), scheduler(scheduler),
      CIConfig(scheduler.mSchedulerCIConfig) {
    ComList->setItemDelegate(new PortLine(ComList));
    ComList->setMinimumWidth(PortLine::ColumnStart(ComList->fontMetrics(), 4));
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(PortHeadings());
    rows->addWidget(ComList, 1);
    rows->addWidget(PortSettings(), 1);
    rows->addLayout(ModeRow());
    rows->addWidget(OkCancelButtons());
}

QWidget* TCIOptions::PortHeadings() const {
    auto* headings = new QWidget;
    headings->setFixedHeight(fontMetrics().height());
    for (int column = 0;
         const char* caption : {"Port:", "Intersection", "Controller Type", "I/O Mapping"})
        (new QLabel(caption, headings))
            ->move(ComList->frameWidth() + PortLine::ColumnStart(ComList->fontMetrics(), column++),
                   0);
    return headings;
}

QWidget* TCIOptions::PortSettings() {
    auto* GroupBox1 = new QGroupBox("Settings for Selected Port");
    auto* grid = new QGridLayout(GroupBox1);
    grid->addWidget(Port, 0, 0);
    grid->addWidget(new QLabel("Intersection"), 1, 0);
    grid->addWidget(new QLabel("Controller Type"), 1, 1);
    grid->addWidget(IntList, 2, 0);
    auto* controller = new QVBoxLayout;
    grid->addLayout(controller, 2, 1);
    grid->setColumnStretch(0, 1);

    auto* types = new QButtonGroup(this);
    for (int type = 0; QRadioButton * button : {TS2, T2070, ATC}) {
        controller->addWidget(button);
        types->addButton(button, type++);
    }
    connect(types, &QButtonGroup::idClicked, this, &TCIOptions::TS2Click);
    controller->addSpacing(fontMetrics().height() / 2);
    controller->addWidget(new QLabel("I/O Mapping"));
    controller->addWidget(Mapping);
    controller->addStretch();
    for (const char* name : kMapNames) Mapping->addItem(name);
    Mapping->setToolTip("Which pins of a 2070/ATC controller carry the detectors and the lamps");
    connect(Mapping, &QComboBox::activated, this, &TCIOptions::MappingClick);
    return GroupBox1;
}

QLayout* TCIOptions::ModeRow() {
    CheckBox1->setToolTip("The controllers at the ports run their signals");
    RadioButton3->setToolTip("Simulate as fast as possible");
    RadioButton4->setToolTip("Simulate a second in a second");
    auto* times = new QButtonGroup(this);
    for (QRadioButton* button : {RadioButton3, RadioButton4}) times->addButton(button);
    connect(CheckBox1, &QCheckBox::toggled, this, &TCIOptions::CheckBox1Click);
    QPushButton* Button1 =
        CommandButton("Vantor", "Edit the I/O maps and the monitor cards", Button1Click);

    auto* row = new QHBoxLayout;
    for (QWidget* control : std::initializer_list<QWidget*>{CheckBox1, RadioButton3, RadioButton4})
        row->addWidget(control);
    row->addStretch();
    row->addWidget(Button1);
    row->addWidget(new QLabel("for 2070/ATC"));
    return row;
}

void TCIOptions::Show() {
    std::vector<NodeNameItem> choices =
        scheduler.net.NodeNamesList(true, {SIG_STAT_TYPE, NODE_NUM_STAT_TYPE}, "%any%");
    choices.insert(choices.begin(), {"0: (Not Used)", 0});
    for (const NodeNameItem& node : choices)
        (new QListWidgetItem(ShownText(node.text), IntList))->setData(Qt::UserRole, node.nodeId);
    RefreshComList();
    ComList->setCurrentRow(0);
    ComListClick();
    (CIConfig.mIsRealTime ? RadioButton4 : RadioButton3)->setChecked(true);
    CheckBox1->setChecked(CIConfig.mIsCIActive);
    if (exec() == Accepted) Apply();
}

bool TCIOptions::MayDropRecording() const {
    if (scheduler.GetEndHistTime() <= scheduler.GetStartHistTime()) return true;
    return Prompts().Message({"The recording was made with other controllers, and will be deleted."
                              "\n\nDo you wish to continue?",
                              mtConfirmation, mbYes | mbNo}) == mrYes;
}

void TCIOptions::Apply() {
    CIConfig.mIsCIActive = CheckBox1->isChecked();
    CIConfig.mIsRealTime = RadioButton4->isChecked();
    if (CIConfig == scheduler.mSchedulerCIConfig || !MayDropRecording() ||
        !scheduler.context.window.MayStoreSettings())
        return;
    scheduler.ChangeCIConfig(CIConfig);
}

QString TCIOptions::GetPortString(int port) const {
    const TCICOnfig::Record& record = CIConfig.mCIConfigRecords[port];
    if (record.node <= 0) return QString::number(port) + "\t\t";
    const TCNode* node = scheduler.net.NetNode(record.node);
    QStringList columns{QString::number(port),
                        node ? ShownText(node->GetIntNameEx(true))
                             : QString::number(record.node) + ":not used",
                        TextOf(kTypeTexts, record.type)};
    if (record.type > 0) columns += TextOf(kMapNames, record.map);
    return columns.join('\t');
}

void TCIOptions::RefreshComList() {
    for (int port = 1; port <= CIConfig.mCIConfigRecords.last; ++port) {
        if (ComList->count() < port) ComList->addItem(QString());
        ComList->item(port - 1)->setText(GetPortString(port));
    }
}

QRadioButton* TCIOptions::ButtonOf(int type) const {
    if (type == 1) return T2070;
    return type == 2 ? ATC : TS2;
}

void TCIOptions::ComListClick() {
    mCurCIRecordId = ComList->currentRow() + 1;
    const TCICOnfig::Record& record = CurrentRecord();
    Port->setText("Port: " + QString::number(mCurCIRecordId));
    IntList->setCurrentRow(-1);
    for (int row = 0; row < IntList->count(); ++row)
        if (IntList->item(row)->data(Qt::UserRole) == record.node) IntList->setCurrentRow(row);
    ButtonOf(record.type)->setChecked(true);
    Mapping->setCurrentIndex(record.map);
}

void TCIOptions::IntListClick() {
    const int id = ChosenNode(*IntList);
    if (id != 0) {
        for (int port = 1; port <= CIConfig.mCIConfigRecords.last; ++port)
            if (port != mCurCIRecordId && CIConfig.mCIConfigRecords[port].node == id)
                return ComList->setCurrentRow(port - 1);
        const TCTimePlan* plan = scheduler.net.NetNode(id)->Plan();
        if (!plan || plan->mTimePlanControlType != ACT_COORDINATED_CONTROLLER_TYPE) {
            Prompts().Message(
                {"Signal controller is not Actuated-Coordinated for CI.", mtWarning, mbOK});
            return;
        }
    }
    CurrentRecord().node = id;
    RefreshComList();
}

void TCIOptions::TS2Click(int type) {
    CurrentRecord().type = type;
    RefreshComList();
}

void TCIOptions::MappingClick(int map) {
    CurrentRecord().map = map;
    RefreshComList();
}

void TCIOptions::CheckBox1Click(bool active) {
    if (active) RadioButton4->setChecked(true);
    for (QRadioButton* button : {RadioButton3, RadioButton4}) button->setEnabled(!active);
}

} // namespace quillon
