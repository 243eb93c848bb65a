#pragma once
#include <QWidget>

class QLabel;
class QProgressBar;

namespace harbek {

// Says in the screen's lower right corner how far a report has got: a title above a bar, and the
// same again for the details. It paints at once, without the event loop.
class TfrmProgress : public QWidget {
public:
    explicit TfrmProgress(QWidget* owner);

    void ShowProgress(bool aShowDetail);
    void EndProgress();

    void SetTitle(const QString& text) { main.SetTitle(text); }
    void SetMaxCount(int steps) { main.SetMaxCount(steps); } // back to step 0
    void SetPosition(int step) { main.SetPosition(step); }

    void SetDetailVisible(bool visible);
    void SetDetailTitle(const QString& text) { detail.SetTitle(text); }

    bool KeepVisible = false; // EndProgress leaves it on the screen

private:
    struct Line {
        explicit Line(int barHeight);
        void SetTitle(const QString& text);
        void SetMaxCount(int steps);
        void SetPosition(int step);

        QLabel* label;
        QProgressBar* bar;
        int FMaxCount = 0;
    };

    Line main{49}, detail{20};
};

} // namespace harbek
