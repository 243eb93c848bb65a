#pragma once
#include <QWidget>

class QLabel;
class QProgressBar;

namespace harbek {

// Says in the screen's lower right corner how far a report has got. It paints at once, without the event loop.
class TfrmProgress : public QWidget {
public:
    // A text above a bar.
    class Line : public QWidget {
    public:
        explicit Line(int barHeight);
        void SetTitle(const QString& text);
        void SetMaxCount(int steps); // back to step 0
        void SetPosition(int step);
        void SetMarquee(bool endless);
        int Percent() const;

    private:
        QLabel* label;
        QProgressBar* bar;
        int FMaxCount = 0;
    };

    explicit TfrmProgress(QWidget* owner);

    void ShowProgress(bool aShowDetail);
    void SetDetailVisible(bool visible);
    void EndProgress();

    Line *Main = new Line(49), *Detail = new Line(20);
    bool KeepVisible = false; // EndProgress leaves it on the screen
};

} // namespace harbek
