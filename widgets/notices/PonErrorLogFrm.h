#pragma once
#include <QTreeWidget>
#include <string>

class QPushButton;

// "Activity Log": what happened in this run that the user should know. It comes up with every new
// line; closing hides it.
class TErrLogWnd : public QWidget {
    Q_OBJECT
public:
    explicit TErrLogWnd(QWidget* owner = nullptr);

    void AddErr(const std::string& category, const std::string& text);
    void Clear() { ListBox1->clear(); }
    int Count() const { return ListBox1->topLevelItemCount(); }
    QString Line(int index) const; // category, tab, text

Q_SIGNALS:
    void SaveAsRequested();
    void QuitRequested();

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    QTreeWidget* ListBox1;
};
