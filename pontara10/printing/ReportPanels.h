#pragma once
#include "PonReportFormat.h"
#include <QGroupBox>
#include <QTreeWidget>
#include <span>

class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class QRadioButton;

// What the dialogs that set reports up are made of.

// Choices in groups. A click or Space chooses one alone; with Ctrl it is added to the others, or
// taken from them.
class CheckTree : public QTreeWidget {
public:
    explicit CheckTree(QWidget* parent = nullptr);

    // a group's choices follow one another
    void AddChoice(const QString& group, const QString& caption, int number);
    void Offer(int number, bool offered); // one that is not offered stays as it was chosen
    std::vector<int> Chosen() const;      // from top to bottom
    void SetChosen(const std::function<bool(int number)>& chosen); // opens their groups
    // of a choice, or of a group for its first; in any letter case
    void ChooseCaption(const QString& caption);

    std::function<void()> onChange = [] {};

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Pick(QTreeWidgetItem* item, Qt::KeyboardModifiers keys);
    void Check(const std::function<bool(const QTreeWidgetItem&)>& checked);

    std::vector<QTreeWidgetItem*> choices;
};

// Four of the texts around a page: two lines, left and right.
class PageTextsBox : public QGroupBox {
public:
    PageTextsBox(const QString& caption, const QStringList& offered);
    void Show(std::span<const std::string> texts);
    void Take(std::span<std::string> texts) const;

private:
    std::array<QComboBox*, 4> boxes{};
};

class ReportHeaderPanel : public QWidget {
public:
    explicit ReportHeaderPanel(const QStringList& offered);
    void Show(const ReportLook& look);
    void Take(ReportLook& look) const;

private:
    PageTextsBox *above, *below;
    QLineEdit* firstPage;
};

class ReportGraphicsPanel : public QWidget {
public:
    enum class Pictures { Offered, None };

    explicit ReportGraphicsPanel(Pictures inReports = Pictures::Offered);
    void Show(const ReportLook& look);
    void Take(ReportLook& look) const;

private:
    void FontButton(ReportFont font);
    void ColourButton(std::size_t shade);
    void ShowSamples();

    ReportLook edited; // its colours and fonts
    QCheckBox *shadeRows, *horizontalLines;
    QComboBox* pictures;
    std::array<QLabel*, 2> swatches{}, fontPanels{};
};

// One intersection, a zone or the whole network.
class ReportScopeBox : public QGroupBox {
public:
    struct Intersection {
        std::string name;
        int node;
    };

    ReportScopeBox();
    // Begins with the node if it is one of them, else with the zone if there is one.
    void Show(const std::vector<Intersection>& intersections, const std::vector<std::string>& zones,
              int node, const std::string& zone);
    int Node() const;             // 0 unless a single intersection is chosen
    std::string Zone() const;     // "%any%" unless a zone is chosen
    std::string ZoneText() const; // empty for the whole network

    QRadioButton *IntRad, *ZoneRad, *NetRad;
    QComboBox *IntList, *ZoneList;
};
