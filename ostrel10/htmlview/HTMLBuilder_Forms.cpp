#include "HTMLBuilder.h"
#include <QApplication>
#include <QStyle>

namespace ostrel {

using Type = HTMLInput::Type;

constexpr QSize kFrame(8, 4); // around the text of a box or a button

static QFont ControlFont() {
    return PageFont("MS Sans serif", 15);
}

bool HTMLBuilder::FormTag(const HTMLTag& tag) {
    if (tag.name == "form")
        document.currentForm =
            document.viewer.AddForm(ResolveUrl(tag.Text("action"), start.baseUrl),
                                    tag.Has("method") ? tag.Text("method") : "get");
    else if (tag.name == "/form")
        document.currentForm = -1;
    else if (tag.name == "input")
        Input(tag);
    else if (tag.name == "select")
        Select(tag);
    else if (tag.name == "textarea")
        TextArea(tag);
    else
        return false;
    return true;
}

HTMLItem& HTMLBuilder::AddControl(const HTMLInput& input) {
    afterWord = input.type != Type::Hidden || afterWord;
    return Add({.width = input.size.width(),
                .height = input.size.height(),
                .align = Alignment(),
                .noWrap = start.noWrap,
                .controlWindow = document.viewer.CreateControl(input)});
}

void HTMLBuilder::Input(const HTMLTag& tag) {
    const std::string type = tag.Word("type");
    const QSize given =
        QSize(tag.IsPercent("width") ? 0 : tag.Number("width"), tag.Number("height"))
            .expandedTo({0, 0});
    HTMLInput input{
        Type::Text, tag.Text("name"), DecodeEntities(tag.Text("value")), document.currentForm,
        given,      ControlFont()};
    if (type == "image") {
        Add(MakeImageItem(tag.Text("src"), given,
                          document.LinkIndex("Submit(" + std::to_string(input.form) + ")")));
        return;
    }
    if (type == "text" || type == "password" || type.empty()) {
        input.type = type == "password" ? Type::Password : Type::Text;
        input.size =
            MeasureText(input.font, QString(std::clamp(tag.Number("size", 10), 0, 1000), '0')) +
            kFrame;
        input.maxLength = tag.Number("size", 10) != 0 ? tag.Number("maxlength") : 0;
    } else if (type == "button" || type == "submit") {
        input.type = Type::Button;
        input.size = MeasureText(input.font, input.value) + kFrame;
    } else if (type == "radio" || type == "checkbox") {
        input.type = type == "radio" ? Type::Radio : Type::CheckBox;
        const int side =
            std::max(13, QApplication::style()->pixelMetric(QStyle::PM_IndicatorWidth));
        input.size = {side, side};
        input.checked = tag.Has("checked");
    } else if (type == "hidden") {
        input.type = Type::Hidden;
        input.size = {0, 0};
    } else if (type == "grid" || type == "chart" || type == "literal") {
        input.type = type == "literal" ? Type::Literal : Type::Chart;
        if (type == "grid") input.type = Type::Grid;
        input.font = PageFont(face, size, bold, italic);
    } else {
        return;
    }
    HTMLItem& item = AddControl(input);
    if (input.type != Type::Grid) return;
    item.isGrid = true;
    item.align = HTMLAlign::Left;
    item.widthPercent = tag.IsPercent("width") ? std::clamp(tag.Number("width"), 0, 100) : 0;
    item.maxWidth = tag.Number("maxwidth", -1);
}

void HTMLBuilder::Select(const HTMLTag& tag) {
    HTMLInput input{Type::List, tag.Text("name"), {}, document.currentForm, {}, ControlFont()};
    input.size = MeasureText(input.font, {});
    TakeUpTo({"option", "/select"});
    for (HTMLTag option = TakeTag(); option.name == "option"; option = TakeTag()) {
        if (option.Has("selected")) input.selected = static_cast<int>(input.options.size());
        input.options.push_back({DecodeEntities(TakeUpTo({"option", "/select"})).trimmed(),
                                 DecodeEntities(option.Text("value"))});
        input.size = input.size.expandedTo(MeasureText(input.font, input.options.back().text));
    }
    input.size +=
        kFrame + QSize(QApplication::style()->pixelMetric(QStyle::PM_ScrollBarExtent) + 8, 0);
    AddControl(input);
}

void HTMLBuilder::TextArea(const HTMLTag& tag) {
    const QFont font = PageFont(kFixedFace, 15);
    const QSize letter = MeasureText(font, " ");
    const QSize letters(std::clamp(tag.Number("cols", 15), 0, 1000),
                        std::clamp(tag.Number("rows", 3), 0, 1000));
    AddControl({Type::TextArea,
                tag.Text("name"),
                DecodeEntities(TakeUpTo({"/textarea"})),
                document.currentForm,
                {letter.width() * letters.width() + 4, letter.height() * letters.height() + 4},
                font});
}

} // namespace ostrel
