#include "StudyXml.h"
#include "CodePageText.h"
#include "Session.h"
#include <QString>
#include <xercesc/dom/DOM.hpp>
#include <xercesc/framework/MemBufInputSource.hpp>
#include <xercesc/parsers/XercesDOMParser.hpp>
#include <xercesc/sax/HandlerBase.hpp>
#include <xercesc/util/PlatformUtils.hpp>

namespace ostrel {
namespace {

using xercesc::DOMElement;
using xercesc::DOMNode;

// XML has no room for control characters, not even by number: they travel in this range for private
// use.
constexpr char16_t kControlCharacters = 0xE000;

std::string Stored(const XMLCh* text) {
    const std::u16string_view wide = text ? text : u"";
    if (std::ranges::all_of(wide, [](char16_t c) { return c < 0x80; }))
        return {wide.begin(), wide.end()};
    std::u16string plain(wide);
    for (char16_t& c : plain)
        if (c >= kControlCharacters && c < kControlCharacters + ' ') c -= kControlCharacters;
    return FromDisplay(QString::fromStdU16String(plain).toStdString());
}

// The text names no encoding, so what is not UTF-8 is taken for the suite's code page.
std::string AsUtf8(std::string_view text) {
    return QByteArrayView(text.data(), std::ssize(text)).isValidUtf8() ? std::string(text)
                                                                       : ToDisplay(text);
}

struct XmlLibrary {
    XmlLibrary() { xercesc::XMLPlatformUtils::Initialize(); }
    ~XmlLibrary() { xercesc::XMLPlatformUtils::Terminate(); }
};

// A study has no document type, so nothing can declare an entity.
class PlainParser : public xercesc::XercesDOMParser {
public:
    PlainParser() {
        setDoNamespaces(true);
        setLoadExternalDTD(false);
        setLoadSchema(false);
        setDisableDefaultEntityResolution(true);
        setCreateCommentNodes(false);
        setErrorHandler(&errors);
    }
    void doctypeDecl(const xercesc::DTDElementDecl&, const XMLCh*, const XMLCh*, bool,
                     bool) override {
        throw XMLPersistLoadError("Parse Error");
    }
    void startElement(const xercesc::XMLElementDecl& declaration, unsigned int space,
                      const XMLCh* prefix, const xercesc::RefVectorOf<xercesc::XMLAttr>& attributes,
                      XMLSize_t attributeCount, bool isEmpty, bool isRoot) override {
        if (++depth > kDeepest) throw XMLPersistLoadError("Parse Error");
        XercesDOMParser::startElement(declaration, space, prefix, attributes, attributeCount,
                                      isEmpty, isRoot);
    }
    void endElement(const xercesc::XMLElementDecl& declaration, unsigned int space, bool isRoot,
                    const XMLCh* prefix) override {
        --depth;
        XercesDOMParser::endElement(declaration, space, isRoot, prefix);
    }
    const DOMElement& Root(const std::string& text) {
        try {
            parse(xercesc::MemBufInputSource(reinterpret_cast<const XMLByte*>(text.data()),
                                             text.size(), "buffId"));
        } catch (const xercesc::SAXParseException& error) {
            throw XMLParseError(Stored(error.getMessage()));
        } catch (const xercesc::XMLException& error) {
            throw XMLParseError(Stored(error.getMessage()));
        } catch (const xercesc::DOMException&) { throw XMLParseError("Unknown exception"); }
        if (!getDocument() || !getDocument()->getDocumentElement())
            throw XMLPersistLoadError("Null Root");
        return *getDocument()->getDocumentElement();
    }

private:
    static constexpr int kDeepest = 1000; // a study nested deeper is a fault or an attack
    int depth = 0;
    xercesc::HandlerBase errors; // throws at the first fatal one
};

bool IsNamed(const DOMElement& element, std::u16string_view tag) {
    return element.getTagName() == tag;
}

std::string GetAttribute(const DOMElement& element, const XMLCh* attribute) {
    if (!element.hasAttribute(attribute))
        throw XMLPersistLoadError("Missing attribute: \"" + Stored(attribute) + "\"");
    const std::string value = Stored(element.getAttribute(attribute));
    if (value.empty())
        throw XMLPersistLoadError("No value for attribute: \"" + Stored(attribute) + "\"");
    return value;
}

std::string TextOf(const DOMElement& element) {
    const DOMNode* first = element.getFirstChild();
    return first ? Stored(first->getNodeValue()) : "";
}

// Between the elements only the indentation may stand.
template <typename Visit>
void ForEachChild(const DOMElement& parent, const char* complaint, Visit visit) {
    for (const DOMNode* node = parent.getFirstChild(); node; node = node->getNextSibling()) {
        if (node->getNodeType() == DOMNode::ELEMENT_NODE)
            visit(*static_cast<const DOMElement*>(node));
        else if (node->getNodeType() != DOMNode::TEXT_NODE ||
                 !Trim(Stored(node->getNodeValue())).empty())
            throw XMLPersistLoadError(complaint);
    }
}

std::string FindPropertyValue(const DOMElement& element, std::u16string_view name) {
    for (const DOMElement* child = element.getFirstElementChild(); child;
         child = child->getNextElementSibling())
        if (IsNamed(*child, u"property") && child->getAttribute(u"name") == name &&
            child->hasChildNodes())
            return TextOf(*child);
    return "";
}

std::shared_ptr<DomainObject> CreateObject(const DOMElement& element) {
    try {
        return GetObjectFactory().Create(GetAttribute(element, u"class"));
    } catch (const FactoryCreateError& error) { throw XMLPersistLoadError(error.Message); }
}

PropertyBase& Member(DomainObject& object, const std::string& name, PropertyKind kind) {
    PropertyBase* member = object.GetProperty(name);
    if (!member || member->kind != kind)
        throw XMLPersistLoadError(object.typeName + (" has no member \"" + name + "\""));
    return *member;
}

void LoadObject(DomainObject& target, const DOMElement& element);

void LoadCollection(DomainObjectCollection& collection, const DOMElement& element) {
    ForEachChild(element, "Non-Element node", [&](const DOMElement& child) {
        std::shared_ptr<DomainObject> object = CreateObject(child);
        if (!collection.Accepts(*object))
            throw XMLPersistLoadError(object->typeName + (" does not belong in \"" +
                                                          std::string(collection.name) + "\""));
        LoadObject(*object, child);
        collection.Add(std::move(object), false);
    });
}

void LoadObject(DomainObject& target, const DOMElement& element) {
    const std::string keyName = GetAttribute(element, u"unique");
    ForEachChild(element, "Non-element node", [&](const DOMElement& child) {
        if (IsNamed(child, u"property")) {
            PropertyBase& property = Member(target, GetAttribute(child, u"name"), ValueKind);
            // an object keeps the number that it was given
            if (property.name != keyName) property.FromString(TextOf(child));
        } else if (IsNamed(child, u"collection")) {
            LoadCollection(static_cast<DomainObjectCollection&>(
                               Member(target, GetAttribute(child, u"name"), CollectionKind)),
                           child);
        } else if (IsNamed(child, u"object")) {
            LoadObject(static_cast<DomainObject&>(
                           Member(target, FindPropertyValue(child, u"name"), ObjectKind)),
                       child);
        } else {
            throw XMLPersistLoadError("Bad child");
        }
    });
}

template <typename... Pieces>
void WriteLine(std::string& output, int depth, const Pieces&... pieces) {
    output.append(depth, '\t');
    (output.append(pieces), ...);
    output += "\r\n";
}

std::string ByNumber(char character) {
    const auto code = static_cast<unsigned char>(character);
    int unicode = code;
    if (code >= 0x80)
        unicode = QString::fromStdString(ToDisplay({&character, 1})).front().unicode();
    else if (code < ' ' && character != '\t' && character != '\n' && character != '\r')
        unicode += kControlCharacters;
    return "&#" + std::to_string(unicode) + ';';
}

} // namespace

std::string XmlEscape(std::string_view text) {
    const size_t first = text.find_first_not_of(' '), last = text.find_last_not_of(' ');
    std::string escaped;
    for (size_t at = 0; at < text.size(); ++at) {
        const char character = text[at];
        if (character == '&')
            escaped += "&amp;";
        else if (character == '<')
            escaped += "&lt;";
        else if (character == '>')
            escaped += "&gt;";
        else if (static_cast<signed char>(character) < ' ' || at < first || at > last)
            escaped += ByNumber(character);
        else
            escaped += character;
    }
    return escaped;
}

void StudyXmlWriter::WriteObject(const DomainObject& object, std::string& output, int depth) {
    WriteLine(output, depth, "<object class=\"", object.typeName, "\" ", "unique=\"",
              object.GetKeyPropertyName(), "\">");
    for (int index = 0; const PropertyBase* member = object.GetPropertyAt(index); ++index) {
        if (member->kind == ValueKind) {
            WriteLine(output, depth + 1, "<property name=\"", member->name, "\">",
                      XmlEscape(member->ToString()), "</property>");
        } else if (member->kind == ObjectKind) {
            WriteObject(static_cast<const DomainObject&>(*member), output, depth + 1);
        } else {
            const auto& collection = static_cast<const DomainObjectCollection&>(*member);
            WriteLine(output, depth + 1, "<collection name=\"", member->name, "\">");
            for (int at = 0; at < collection.GetCount(); ++at)
                WriteObject(*collection.GetAt(at), output, depth + 2);
            WriteLine(output, depth + 1, "</collection>");
        }
    }
    WriteLine(output, depth, "</object>");
}

std::shared_ptr<DomainObject> StudyXmlReader::Load(std::string_view text) {
    int32_t& counter = CurrentSession().nextUniqueId;
    const int32_t counterBefore = counter;
    try {
        const XmlLibrary library;
        PlainParser parser;
        const DOMElement& root = parser.Root(AsUtf8(text));
        const UndoDisabled noUndo;
        counter = 0;
        std::shared_ptr<DomainObject> study = CreateObject(root);
        LoadObject(*study, root);
        return study;
    } catch (...) {
        counter = counterBefore;
        throw;
    }
}

} // namespace ostrel
