#pragma once
#include "DomainObject.h"

// A tree of objects as XML text; docs/warrant-study.md describes it.
namespace ostrel {

PON_ERROR_CLASS(XMLPersistLoadError, TPonError);

struct XMLParseError : XMLPersistLoadError {
    explicit XMLParseError(std::string fromParser)
        : XMLPersistLoadError("Parse Error"), parserMessage(std::move(fromParser)) {}
    std::string parserMessage;
};

// The result is ASCII. What an XML reader would not hand back as it stands (line ends, tabs, outer
// blanks, accents) is written by its number.
std::string XmlEscape(std::string_view text);

class StudyXmlWriter {
public:
    static void WriteObject(const DomainObject& object, std::string& output, int depth = 0);
};

class StudyXmlReader {
public:
    // Makes the objects through the object factory and numbers them from 0. Never fetches anything
    // from outside the text. XMLPersistLoadError for whatever is wrong with it.
    static std::shared_ptr<DomainObject> Load(std::string_view text);
};

} // namespace ostrel
