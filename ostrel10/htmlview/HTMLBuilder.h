#pragma once
#include "HTMLDocument.h"
#include "HTMLText.h"
#include <initializer_list>

namespace ostrel {

constexpr const char* kFixedFace = "Courier New";
bool IsKnownTag(std::string_view name);

// Turns a stretch of a cleaned page into items, in one scan. What a cell or a list entry holds gets
// a builder of its own.
class HTMLBuilder {
public:
    struct Start { // what closing tags return to
        QString face;
        int size;
        QColor colour;
        std::string baseUrl;
        HTMLAlign align = HTMLAlign::Left;
        bool noWrap = false, preformatted = noWrap;
        int depth = 0, listDepth = 0;
    };

    HTMLBuilder(HTMLDocument& document, HTMLItems& items, Start start);
    void Build(std::string_view text);

private:
    using Names = std::initializer_list<std::string_view>;

    // Texts and breaks
    void Tag(const HTMLTag& tag);
    bool StyleTag(const HTMLTag& tag);
    void Blank(char blank);
    void BreakStep(const HTMLTag& tag);
    bool AlignedBlock(const HTMLTag& tag);
    void Image(const HTMLTag& tag);
    HTMLItem MakeTextItem(QString text) const;
    HTMLItem MakeImageItem(const std::string& address, QSize size, int link) const;
    void AddBreak(bool clear = false);
    HTMLItem& Add(HTMLItem item);
    HTMLAlign Alignment() const { return centred ? HTMLAlign::Centre : start.align; }

    // HTMLBuilder_Tables.cpp
    void Table(const HTMLTag& tag);
    HTMLItem Cell(const HTMLTag& tag, const HTMLTag& row, const HTMLItem& table);
    void List(const HTMLTag& tag);
    void OneCell(std::string_view content, int padding, Start inside);
    HTMLItem MakeBlockItem(std::string_view content, Start inside) const;
    int Background(const HTMLTag& tag) const;

    // HTMLBuilder_Forms.cpp
    bool FormTag(const HTMLTag& tag);
    void Input(const HTMLTag& tag);
    void Select(const HTMLTag& tag);
    void TextArea(const HTMLTag& tag);
    HTMLItem& AddControl(const HTMLInput& input);

    // Takes the text up to the first of these tags that stands outside nested ones. The tag itself
    // stays.
    std::string_view TakeUpTo(Names ends, Names nesting = {});
    HTMLTag TakeTag(); // the next one, past any text; no name at the end

    HTMLDocument& document;
    HTMLItems& items;
    const Start start;
    std::string_view rest;

    QString face;
    int size;
    QColor colour;
    bool bold = false, italic = false, underline = false, strike = false, subscript = false,
         superscript = false;
    bool centred = false, afterWord = false;
    int link = -1;
};

HTMLAlign AlignmentOf(const HTMLTag& tag, HTMLAlign missing);

} // namespace ostrel
