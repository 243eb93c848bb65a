#include "tables/XmlWriter.h"
#include <utility>

namespace feyland {

void XmlWriter::XmlStartElement(Holds content, std::string_view name) {
    if (std::exchange(lineEndDue, content == Holds::Elements)) composer.AddText("\n");
    composer.AddText(std::string(composer.Depth(), '\t'));
    composer.StartElement(name);
}

void XmlWriter::XmlEndElement(Holds content) {
    if (std::exchange(lineEndDue, false)) composer.AddText("\n");
    if (content == Holds::Elements) composer.AddText(std::string(composer.Depth() - 1, '\t'));
    composer.EndElement();
    if (composer.Depth()) composer.AddText("\n");
}

} // namespace feyland
