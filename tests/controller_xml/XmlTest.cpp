#include "TemporaryFolder.h"
#include "XmlComposer.h"
#include "XmlReader.h"
#include <gtest/gtest.h>

namespace {

struct Transcript : XmlHandler {
    void OnStartElement(std::string_view name, std::span<const XmlAttribute> attributes) override {
        heard.append("(").append(name);
        for (const auto& attribute : attributes)
            heard.append(" ").append(attribute.name).append("=").append(attribute.value);
    }
    void OnEndElement(std::string_view, std::string_view text) override {
        heard.append(":").append(text).append(")");
    }
    std::string heard;
};

TEST(Xml, WhatIsComposedIsCanonicalAndComesBack) {
    XmlComposer composer;
    composer.StartElement("list");
    composer.AddComment("streets");
    composer.StartElement("street");
    composer.AddAttribute("min", "\"<\t>");
    composer.AddAttribute("max", "9");
    composer.AddText("Main & <1st>\r \xC3\xA9\xE9\x01\xC0\x80");
    composer.EndElement();
    composer.StartElement("gap");
    composer.EndElement();
    composer.EndElement();

    TemporaryFolder folder;
    EXPECT_FALSE(composer.Save(folder / "missing/list.xml"));
    ASSERT_TRUE(composer.Save(folder / "list.xml"));
    EXPECT_EQ(FileContent(folder / "list.xml"),
              "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<list><!--streets--><street max=\"9\" "
              "min=\"&quot;&lt;&#x9;>\">"
              "Main &amp; &lt;1st&gt;&#xD; \xC3\xA9?\?\?\?</street><gap></gap></list>");
    Transcript transcript;
    EXPECT_EQ(ReadXmlFile(folder / "list.xml", transcript), XmlReading::Whole);
    EXPECT_EQ(transcript.heard,
              "(list(street max=9 min=\"<\t>:Main & <1st>\r \xC3\xA9?\?\?\?)(gap:):)");
}

TEST(Xml, ReadingJoinsBlocksAndStopsAtTheFirstError) {
    TemporaryFolder folder;
    Transcript transcript;
    EXPECT_EQ(ReadXmlFile(folder / "cut.xml", transcript), XmlReading::NotOpened);
    EXPECT_EQ(ReadXmlFile(folder.path, transcript), XmlReading::NotOpened);

    PutFile(folder / "cut.xml",
            "<a>" + std::string(99'980, ' ') + "<b z='1' y='2'>12345</b>\n<c>6</d><e/></a>");
    testing::internal::CaptureStderr();
    EXPECT_EQ(ReadXmlFile(folder / "cut.xml", transcript), XmlReading::Malformed);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "XMP_Parse: mismatched tag at line 2\n");
    EXPECT_EQ(transcript.heard, "(a(b z=1 y=2:12345)(c");
}

} // namespace
