#pragma once
#include "Event.h"
#include "HTMLDocument.h"
#include <map>
#include <QAbstractScrollArea>
#include <QLabel>

class QButtonGroup;

namespace ostrel {

// Makes the program's own controls for a page: <input type=grid> and <input type=chart>.
class IPageControls {
public:
    virtual ~IPageControls() = default;
    virtual QWidget* CreateGrid(QWidget* page) = 0;
    virtual QWidget* CreateChart(QWidget* page) = 0;
};

// Shows a page whose inputs are real controls, found by their names:
//
//     text, password, hidden: QLineEdit      checkbox, radio: QCheckBox, QRadioButton
//     <textarea>: QPlainTextEdit             button, submit: QPushButton
//     <select>: QComboBox                    literal: CTransparentStatic
//
// The page owns its controls, and each load ends those of the page before: hold them by QPointer.
// It is safe to load from within a control's own event. Subscriptions go by name and outlast loads.
// A name that the page lacks is passed over.
class HTMLViewer : public QAbstractScrollArea, private IDocumentHost {
public:
    // "res://NAME" is the file of that name, in any case, in the folder of pages.
    explicit HTMLViewer(QWidget* parent = nullptr, IPageControls* controls = nullptr,
                        const QString& pages = ":/pages");
    ~HTMLViewer() override;

    void Navigate(const std::string& url); // when it fails, the page stays
    // keeps the scroll position
    void LoadText(std::string_view html, const std::string& baseUrl = "");

    QWidget* FindControlWindow(std::string_view name) const; // the first of that name, or null
    template <typename Control> Control* FindControl(std::string_view name) const {
        return dynamic_cast<Control*>(FindControlWindow(name));
    }
    std::string GetControlName(const QWidget* control) const;
    // of a radio button or a check box: its value
    QString GetControlText(const QWidget* control) const;
    void SetControlText(std::string_view name, const QString& text);
    void SetCheck(std::string_view name, bool checked);
    void EnableControl(std::string_view name, bool enable); // all of that name

    // Called when a button, a check box or a radio button is clicked, and when a text box loses the
    // focus.
    void Subscribe(const std::string& name, std::function<void(QWidget* control)> handler);
    // as if it had lost the focus: before a save, a menu command or a reload
    void CommitFocusedEdit();
    Event<std::string> customLink; // what follows "custom://" in a link that was clicked
    [[nodiscard]] Subscription SubscribeCustomLink(std::function<void(std::string)> handler) {
        return customLink.Subscribe(std::move(handler));
    }

    // Its owner's, where it has them.
    QPointer<QLabel> statusWindow, addressWindow;
    QPointer<QWidget> backButton; // enabled from the second page on

    const HTMLDocument& Document() const { return document; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void ScrollIntoView(const QRect& box); // of the viewport; its top, where it is too high

private:
    struct Control {
        QPointer<QWidget> window;
        HTMLInput input;
    };
    struct Form {
        std::string action, method;
    };
    struct Visit {
        std::string address;
        QByteArray page;
        int offset = 0;
    };

    // HTMLViewer.cpp
    void ShowParseProgress(int done, int total) override;
    void SetTitle(const QString& text) override { setWindowTitle(text); }
    // follows redirections, and answers where it ended
    std::optional<QByteArray> Fetch(std::string& url);
    void Show(const std::string& address, const QByteArray& page, const std::string& baseUrl);
    void ShowStatus(const QString& text);
    void UpdateExtent();
    void OnImageProgress(int loaded, int total);
    void SetHoverLink(const std::optional<std::string>& url);
    QPoint Offset() const;

    // HTMLViewer_Controls.cpp
    int AddForm(const std::string& action, const std::string& method) override;
    QWidget* CreateControl(const HTMLInput& input) override;
    QWidget* MakeWindow(const HTMLInput& input);
    void PlaceControls();
    void DestroyControls();
    void Notify(QWidget* control);
    void SubmitForm(int form);
    std::optional<QByteArray> PostForm(const std::string& url, const std::string& data);

    IPageControls* pageControls;
    HTMLDocument document;
    PageFetcher fetcher; // ends first: it calls into the document
    std::vector<Control> controlTable;
    std::vector<Form> formTable;
    std::map<std::string, std::function<void(QWidget*)>> inputEvents;
    QPointer<QButtonGroup> radioGroup;
    std::string lastRadioName, currentUrl;
    std::optional<std::string> hoverUrl;
    std::vector<Visit> history;
    QString readyText;
    std::optional<QPoint> dragAnchor; // on the page
};

} // namespace ostrel
