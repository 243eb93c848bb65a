#pragma once
#include "ErrorMemoLines.h"
#include "PonErrorCheck.h"
#include <QPlainTextEdit>
#include <QPointer>

class QLabel;
class QPushButton;

// The window in which every check of the network lists what it found. The next check clears it;
// closing it frees it.
class TErrorMemoWnd : public QWidget {
    Q_OBJECT
public:
    explicit TErrorMemoWnd(QWidget* owner = nullptr);

    void Clear();
    void Add(const std::string& type, int node, const std::string& text); // shows the window, too
    void ShowSorting(bool shown);
    void SetTopLabel(const std::string& text);
    void SortByType();
    void SortByNode();
    QStringList Lines() const;

    static QPointer<TErrorMemoWnd>& Current(); // ErrorMemoWnd: the one that is open, or null
    static TErrorMemoWnd& Open(QWidget* owner = nullptr); // it, made when it isn't there
    static void SetOwner(QWidget* mainWindow);

Q_SIGNALS:
    void Closed();

protected:
    void closeEvent(QCloseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Refresh();

    ErrorMemoLines lines;
    QPlainTextEdit* Memo1;
    QLabel* mTopLabel;
    QPushButton *Button1, *Button2;
};

// A check that reports in that window.
class TWindowErrorCheck : public TErrorCheckBase {
public:
    TWindowErrorCheck(const std::string& title, bool sortingEnabled, const std::string& topLabel);
    void EnableSorting() { ShowSorting(true); }
    void DisableSorting() { ShowSorting(false); }
    void SetFocus();

protected:
    void AddFinding(const std::string& type, int id, int node, const std::string& text) override;

private:
    static void ShowSorting(bool shown);
};
