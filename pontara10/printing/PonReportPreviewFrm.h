#pragma once
#include "PonPrintConUnit.h"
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

    int ShownPage() const { return mCurShowPage; }
    QRect PageGeometry() const; // in the window
    void SetZoom(SIM_PrintPreviewZoom zoom);

protected:
    virtual void PrintReport() {}        // the whole document
    virtual void ShowPage(int page) = 0; // draws it on the image, then calls PageShown
    void PageShown();

    void showEvent(QShowEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

    QImage mReportPreviewImage; // a page at the current zoom
    int mCurShowPage = 1;
    int mPreviewMaxShowPage = 9999; // until the end of the document has been seen

private:
    class PageView;
    QPushButton* AddButton(class QHBoxLayout& row, const char* caption, const QString& hint, std::function<void()> command);
    void SizeImage();
    void Place(int left, int top);
    void ShowEnd(int page, bool bottom);
    bool FormKeyDown(int key);
    void ScrollUp(double part);
    void ScrollDown(double part);

    QWidget* topPanel;
    PageView* view;
    QPushButton *first, *previous, *next, *last;
    QComboBox* zoomBox;
    SIM_PrintPreviewZoom mPreviewZoom = ZOOM_150_PERCENT;
    bool bDragging = false;
    QPoint grabbed; // on the image
    int wheelTurned = 0;
};

// The preview of a report, whose length is known only when its end has been laid out.
class PagedReportPreview : public TReportPreview {
public:
    using TReportPreview::TReportPreview;

protected:
    // Runs the report at least to the end of the page, which it draws in the printer's dots. Answers the page it came to.
    virtual int RunToPage(QPainter& canvas, int page) = 0;
    void ShowPage(int page) override;
};

// The preview of a window: the window itself draws the page, or prints itself when there is no image.
using SIM_PrintWindowPreviewCallback = std::function<void(QImage* image, const TPrintInfo& settings)>;

class SIM_PrintWindowPreview : public TReportPreview {
public:
    using TReportPreview::TReportPreview;

    bool ShowPrintWindowPreview(const TPrintInfo& settings); // true: back to the print setup
    SIM_PrintWindowPreviewCallback mShowPageCallback;

protected:
    void PrintReport() override;
    void ShowPage(int page) override;

private:
    TPrintInfo mPreviewPrintInfo;
};
