#pragma once
#include "SuiteDialog.h"
#include <functional>

class QComboBox;
class QPushButton;

enum SIM_PrintPreviewZoom {
    ZOOM_TO_HEIGHT,
    ZOOM_TO_WIDTH,
    ZOOM_50_PERCENT,
    ZOOM_100_PERCENT,
    ZOOM_150_PERCENT,
    ZOOM_200_PERCENT,
    ZOOM_400_PERCENT
};

// Shows a document page by page as it will be printed. What the pages hold is up to its subclasses.
class TReportPreview : public SuiteDialog {
public:
    explicit TReportPreview(QWidget* owner);
    ~TReportPreview() override;

    QRect PageGeometry() const; // in the window
    void SetZoom(SIM_PrintPreviewZoom zoom);

protected:
    struct Command {
        const char *caption, *hint;
        std::function<void()> run;
    };

    virtual void PrintReport() {}        // the whole document
    virtual void ShowPage(int page) = 0; // draws it on the image, then calls PageShown
    virtual QSize Sheet() const;         // in the printer's dots; that of the chosen printer
    void PageShown();
    void ShowEnd(int page, bool bottom);
    SIM_PrintPreviewZoom Zoom() const { return mPreviewZoom; }
    // in place of Print, Cancel and Back
    void ReplaceCommands(const std::vector<Command>& commands);

    void showEvent(QShowEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

    QImage mReportPreviewImage; // a page at the current zoom
    int mCurShowPage = 1;
    static constexpr int kUnknownLength = 9999; // until the end of the document has been seen
    int mPreviewMaxShowPage = kUnknownLength;

private:
    class PageView;
    QPushButton* AddButton(class QHBoxLayout& row, const char* caption, const QString& hint,
                           std::function<void()> command);
    void SizeImage();
    void Place(int left, int top);
    bool FormKeyDown(int key);
    void ScrollUp(double part);
    void ScrollDown(double part);

    QWidget* topPanel;
    PageView* view;
    QPushButton *first, *previous, *next, *last;
    std::vector<QPushButton*> commandButtons;
    class QLabel* pageLabel;
    QComboBox* zoomBox;
    SIM_PrintPreviewZoom mPreviewZoom = ZOOM_150_PERCENT;
    bool bDragging = false;
    QPoint grabbed; // on the image
};
