#include "host/Routines.h"
#include "tables/RequestedFile.h"
#include "tables/TableFiles.h"

// A program on this computer asks for a file with one datagram: "GET|POST|DEL name [folder]".
namespace feyland {
namespace {

constexpr size_t kLongestRequest = 80, kShortestRequest = 3;

// Requests write and delete files and carry no password, so only this computer may send them.
bool FMSrequestSocket(Station& s) {
    UdpSocket& socket = s.requestSocket;
    if (!std::exchange(s.work.unit.requestPortTried, kOn) &&
        !(socket.Open() && socket.Bind({UdpEndpoint::kLoopback, s.db.network[0].requestPort})))
        socket.Close();
    return socket.IsOpen();
}

std::string_view TakeWord(std::string_view& text) {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    const std::string_view word = text.substr(0, text.find(' '));
    text.remove_prefix(word.size());
    return word;
}

} // namespace

int FMSfileRequest(Station& s) {
    if (!FMSrequestSocket(s)) return 0;
    char datagram[kLongestRequest + 1] = {};
    const auto received = s.requestSocket.Receive(BytesOf(datagram).first(kLongestRequest));
    if (!received || received->length < kShortestRequest) return 0;

    std::string_view request = datagram;
    const std::string_view verb = TakeWord(request), name = TakeWord(request),
                           folder = TakeWord(request);
    if (name.empty()) return 0;
    const std::string path = std::string(folder).append(name);
    s.SyslogSend(kLogError, "<%d>FMS: cgi-path %s", path.c_str());

    if (verb == "POST") return XMP_Parse(s, path) == Posted::NotOpened;
    if (verb != "GET" && verb != "DEL") return 0;
    const RequestedFile file(path);
    if (file.IsForeign()) {
        s.SyslogSend(kLogError, "<%d>FMS: %s is no table file", path.c_str());
        return 1;
    }
    if (verb == "DEL") return file.Delete();
    return file.Replace(
        [&](const std::filesystem::path& draft) { return XMP_WriteTable(s, name, draft); });
}

} // namespace feyland
