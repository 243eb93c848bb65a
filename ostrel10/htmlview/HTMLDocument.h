#pragma once
#include "HTMLImageCache.h"
#include "HTMLItem.h"

namespace ostrel {

// An input of a page, for which the viewer makes a control.
struct HTMLInput {
    enum class Type {
        Text,
        Password,
        Hidden,
        TextArea,
        Button,
        Radio,
        CheckBox,
        List,
        Grid,
        Chart,
        Literal
    };
    struct Option {
        QString text, value;
    };

    Type type;
    std::string name;
    QString value;
    int form; // -1 outside forms
    QSize size{};
    QFont font{};
    int maxLength = 0; // 0: any
    bool checked = false;
    std::vector<Option> options{};
    int selected = 0;
};

// What a document needs of its viewer while it is loaded.
class IDocumentHost {
public:
    virtual ~IDocumentHost() = default;
    virtual void ShowParseProgress(int done, int total) = 0;
    virtual void SetTitle(const QString& text) = 0;
    virtual int AddForm(const std::string& action, const std::string& method) = 0;
    virtual QWidget* CreateControl(const HTMLInput& input) = 0; // null: its place stays empty
};

// One page as a tree of boxes. It knows a small, fixed part of HTML; nothing in a page is an error.
class HTMLDocument {
public:
    struct Counts {
        int items, images, links, level;
    };

    HTMLDocument(IDocumentHost& viewer, HTMLImageCache images)
        : viewer(viewer), imageCache(std::move(images)) {}

    void Load(std::string_view text, const QString& face, int size, const QColor& colour,
              const std::string& baseUrl);
    QSize Layout(int areaWidth);                      // answers the content's extent
    void Paint(QPainter& painter, const QRect& part); // both in the page's coordinates

    // the link there, which is then painted as hovered
    std::optional<std::string> HoverTest(QPoint point);
    void Select(const QRect& box);
    QString SelectedText() const;

    const HTMLItems& Items() const { return items; }
    Counts GetCounts() const {
        return {itemsCreated, imageCache.Count(), static_cast<int>(linkTable.size()), deepestLevel};
    }

private:
    friend class HTMLBuilder;
    std::string Prepass(std::string_view text, const std::string& baseUrl, bool preformatted);
    int LinkIndex(const std::string& address);
    void PaintItems(QPainter& painter, const HTMLItems& list, const QRect& part);

    IDocumentHost& viewer;
    HTMLImageCache imageCache;
    HTMLItems items;
    std::vector<std::string> linkTable;
    QColor pageColour = Qt::white;
    int pageImage = -1, hoverLink = -1;
    int itemsCreated = 0, deepestLevel = 0, currentForm = -1;
};

} // namespace ostrel
