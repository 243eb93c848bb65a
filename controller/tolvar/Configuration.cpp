#include "Configuration.h"
#include "XmlComposer.h"
#include "XmlReader.h"
#include <cstdio>

namespace tolvar {
namespace {

constexpr size_t kLongestName = 31, kLongestText = 259;
constexpr std::string_view kFields[] = {"id", "name", "database", "ipaddress", "udpport"};

std::string_view WithoutMargins(std::string_view text) {
    constexpr const char* kSpace = " \t\r\n";
    text.remove_prefix(std::min(text.find_first_not_of(kSpace), text.size()));
    return text.substr(0, text.find_last_not_of(kSpace) + 1);
}

// To so many bytes, and never within a character.
std::string Cut(std::string_view text, size_t length) {
    while (length < text.size() && (text[length] & 0xC0) == 0x80) --length;
    return std::string(text.substr(0, length));
}

int TypeIndex(std::string_view name) {
    const auto place = std::ranges::find(DeviceTypeNames, name) - DeviceTypeNames.begin();
    return std::min<int>(int(place), kUnknownDevice);
}

// What a device leaves out it has from the one before.
class DeviceReader : public XmlHandler {
public:
    DeviceReader(const std::filesystem::path& file, ControllerTable& table)
        : file(file), table(table) {}

    void OnStartElement(std::string_view name, std::span<const XmlAttribute> attributes) override {
        if (name == "transportation") {
            inTransportation = true;
        } else if (name == "device") {
            if (inTransportation && !attributes.empty() && attributes[0].name == "type")
                device.mTypeIndex = TypeIndex(attributes[0].value);
        } else if (std::ranges::count(kFields, name) == 0) {
            std::printf("unrecognized tag %s in %s\n", std::string(name).c_str(), file.c_str());
        }
    }

    void OnEndElement(std::string_view name, std::string_view text) override {
        if (name == "transportation")
            inTransportation = false;
        else if (name == "device")
            table.AddConfigured(id, device);
        else if (const std::string value = Cut(WithoutMargins(text), kLongestText); !value.empty())
            OnCharacterData(name, value);
    }

private:
    void OnCharacterData(std::string_view element, const std::string& text) {
        if (element == "id") id = LeadingInteger(text).value_or(0);
        if (element == "name") device.mName = Cut(text, kLongestName);
        if (element == "database") device.mDatabase = text;
        if (element == "ipaddress") device.mAddress = AddressOfText(text);
        if (element == "udpport") device.mUdpPort = LeadingInteger(text).value_or(0);
    }

    const std::filesystem::path& file;
    ControllerTable& table;
    bool inTransportation = false;
    int id = 0;
    Device device;
};

void WriteDevice(XmlComposer& xml, int id, const Device& device) {
    xml.AddText("\n\t");
    xml.StartElement("device");
    xml.AddAttribute("type", DeviceTypeNames[device.mTypeIndex]);
    xml.AddText("\n\t\t");
    const auto field = [&xml](std::string_view name, const std::string& value) {
        xml.StartElement(name);
        xml.AddText(value);
        xml.EndElement();
        xml.AddText("\n\t\t");
    };
    field("id", std::to_string(id));
    field("name", device.mName);
    field("database", device.mDatabase);
    field("ipaddress", AddressText(device.mAddress));
    field("udpport", std::to_string(device.mUdpPort));
    xml.EndElement();
}

} // namespace

void XMP_Parse(const std::filesystem::path& file, ControllerTable& table) {
    DeviceReader reader(file, table);
    if (ReadXmlFile(file, reader) == XmlReading::NotOpened)
        std::printf("Could not open %s\n", file.c_str());
}

void ExportConfiguration(const std::filesystem::path& file, const ControllerTable& table) {
    XmlComposer xml;
    xml.StartElement("transportation");
    xml.AddText("\n");
    xml.AddComment(
        "type can be:\n    asc,ramp,dms,tss,ess,cctv,cctvSwitch,ccm,ssm,scp,networkCamera,elms");
    xml.AddText("\n");
    for (const auto& [id, device] : table.Devices()) {
        std::printf("exporting %s\n", device.mName.c_str());
        WriteDevice(xml, id, device);
    }
    xml.AddText("\n");
    xml.EndElement();
    xml.Save(file);
}

} // namespace tolvar
