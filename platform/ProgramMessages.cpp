#include "ProgramMessages.h"
#include "CommonExceptionsUnit.h"
#include "Folders.h"
#include "Processes.h"
#include "SafeFileWriter.h"
#include <algorithm>
#include <filesystem>
#include <map>
#include <QCoreApplication>
#include <QEventLoop>
#include <QLocalServer>
#include <QLocalSocket>
#include <QPointer>
#include <QStandardPaths>
#include <QTimer>

namespace fs = std::filesystem;

namespace {

// On the wire: number and length as 32 bits, then the text; back comes the answer as 32 bits.
struct Header {
    int32_t number;
    uint32_t length;
};
constexpr uint32_t kLongestText = 1u << 28;
constexpr int32_t kRaiseRequest = -1, kCloseRequest = -2;

// Every window has a file that holds its title and below that its display, and a socket of the same
// name, both in a folder that only their user can enter. So a title is found although its program
// is busy.
fs::path MeetingPlace() {
    const fs::path runtime =
        QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation).toStdString();
    const fs::path folder = runtime.empty() ? SuiteDataFolder() / "Windows" : runtime / "kestrova";
    std::error_code ignored;
    fs::create_directories(folder, ignored);
    fs::permissions(folder, fs::perms::owner_all, ignored);
    return folder;
}
constexpr const char* kTitleExtension = ".title";

fs::path TitleFile(const std::string& endpoint) {
    return endpoint + kTitleExtension;
}

// All screens of a display have one mouse: ":0.0" is ":0".
std::string OwnDisplay() {
    const std::string display = qEnvironmentVariable("DISPLAY").toStdString();
    if (display.empty()) return qEnvironmentVariable("WAYLAND_DISPLAY").toStdString();
    return display.substr(0, display.find('.', display.rfind(':') + 1));
}

bool IsListening(const std::string& endpoint) {
    QLocalSocket socket;
    socket.connectToServer(QString::fromStdString(endpoint));
    return socket.waitForConnected(200);
}

std::optional<WindowAddress>
FindWindow(Displays where, const std::function<bool(const std::string& title)>& matches) {
    const std::string own = OwnDisplay();
    std::vector<std::pair<fs::file_time_type, WindowAddress>> found;
    std::error_code problem;
    for (fs::directory_iterator at(MeetingPlace(), problem), end; !problem && at != end;
         at.increment(problem)) {
        if (at->path().extension() != kTitleExtension) continue;
        WindowAddress window;
        window.endpoint = (at->path().parent_path() / at->path().stem()).string();
        window.processId = std::atoi(at->path().filename().c_str());
        const std::string text = ReadWholeFile(at->path());
        const std::size_t ending = text.rfind('\n');
        window.title = text.substr(0, ending);
        const bool isHere = ending == std::string::npos || text.substr(ending + 1) == own;
        std::error_code gone;
        if (!IsProcessRunning(window.processId)) { // it ended without taking leave
            fs::remove(window.endpoint, gone);
            fs::remove(at->path(), gone);
        } else if ((isHere || where == Displays::All) && matches(window.title)) {
            found.emplace_back(fs::last_write_time(at->path(), gone), window);
        }
    }
    std::sort(found.begin(), found.end(),
              [](const auto& a, const auto& b) { return a.first > b.first; });
    for (const auto& [time, window] : found)
        if (IsListening(window.endpoint)) return window;
    return std::nullopt;
}

} // namespace

struct ProgramWindow::Impl {
    ProgramWindow& owner;
    Handler handler;
    QLocalServer server;
    std::string endpoint;
    std::map<QLocalSocket*, QByteArray> received;

    explicit Impl(ProgramWindow& o) : owner(o) {}

    void Accept() {
        while (QLocalSocket* socket = server.nextPendingConnection()) {
            QObject::connect(socket, &QLocalSocket::readyRead, &server,
                             [this, socket] { Read(socket); });
            QObject::connect(socket, &QLocalSocket::disconnected, &server, [this, socket] {
                received.erase(socket);
                socket->deleteLater();
            });
            received[socket];
            if (socket->bytesAvailable() > 0) Read(socket);
        }
    }

    void Read(QLocalSocket* socket) {
        QByteArray& bytes = received[socket];
        bytes += socket->readAll();
        Header header{};
        if (bytes.size() < qsizetype{sizeof header}) return;
        std::memcpy(&header, bytes.constData(), sizeof header);
        if (header.length > kLongestText) return socket->abort();
        if (bytes.size() < qsizetype{sizeof header} + header.length) return;

        ProgramMessage message;
        message.number = header.number;
        message.text.assign(bytes.constData() + sizeof header, header.length);
        bytes.clear();
        message.answer = [sender = QPointer(socket),
                          answered = std::make_shared<bool>()](int32_t result) {
            if (std::exchange(*answered, true) || !sender) return;
            sender->write(reinterpret_cast<const char*>(&result), sizeof result);
            sender->flush();
        };
        // The handler may ask its user, and meanwhile the sender hangs up and the socket is freed.
        // So it runs from the event loop, not inside a signal of the socket.
        QMetaObject::invokeMethod(
            &server,
            [this, message] {
                int result = 0;
                Guarded([&] { result = Handle(message); });
                message.Answer(result); // the window may be gone: nothing of it is touched
            },
            Qt::QueuedConnection);
    }

    int Handle(const ProgramMessage& message) {
        if (message.number != kRaiseRequest && message.number != kCloseRequest)
            return handler ? handler(message) : 0;
        const auto request = message.number == kRaiseRequest ? owner.onRaise : owner.onClose;
        message.Answer(request ? 1 : 0); // closing may ask the user first
        if (request) request();
        return 1;
    }
};

ProgramWindow::ProgramWindow(std::string title, Handler handler)
    : impl(std::make_unique<Impl>(*this)) {
    static int count = 0;
    impl->handler = std::move(handler);
    impl->endpoint =
        (MeetingPlace() / (std::to_string(ProcessId()) + "-" + std::to_string(++count))).string();
    impl->server.setSocketOptions(QLocalServer::UserAccessOption);
    QObject::connect(&impl->server, &QLocalServer::newConnection, [this] { impl->Accept(); });
    QLocalServer::removeServer(QString::fromStdString(impl->endpoint));
    impl->server.listen(QString::fromStdString(impl->endpoint));
    SetTitle(std::move(title));
}

ProgramWindow::~ProgramWindow() {
    // What a handler answers that has closed its window still has to go out.
    for (auto& [socket, bytes] : impl->received) {
        socket->disconnect(&impl->server);
        socket->setParent(nullptr);
        socket->deleteLater();
    }
    std::error_code ignored;
    fs::remove(TitleFile(impl->endpoint), ignored);
}

void ProgramWindow::SetTitle(std::string title) {
    ReplaceFile(TitleFile(impl->endpoint), title + '\n' + OwnDisplay());
}

std::optional<WindowAddress> FindWindowByTitle(std::string_view title, Displays where) {
    return FindWindow(where, [&](const std::string& t) { return t == title; });
}

std::optional<WindowAddress> FindWindowByTitlePrefix(std::string_view beginning) {
    return FindWindow(Displays::Own,
                      [&](const std::string& t) { return t.starts_with(beginning); });
}

std::optional<int> SendMessageTo(const WindowAddress& window, int number, std::string_view text,
                                 std::chrono::milliseconds patience) {
    QLocalSocket socket;
    socket.connectToServer(QString::fromStdString(window.endpoint));
    if (text.size() > kLongestText || !socket.waitForConnected(1000)) return std::nullopt;
    const Header header{number, static_cast<uint32_t>(text.size())};
    socket.write(reinterpret_cast<const char*>(&header), sizeof header);
    socket.write(text.data(), static_cast<qint64>(text.size()));

    QEventLoop loop;
    QObject::connect(&socket, &QLocalSocket::readyRead, &loop, [&] {
        if (socket.bytesAvailable() >= qint64{sizeof(int32_t)}) loop.quit();
    });
    QObject::connect(&socket, &QLocalSocket::disconnected, &loop, &QEventLoop::quit);
    QTimer::singleShot(patience, &loop, &QEventLoop::quit);
    if (socket.state() == QLocalSocket::ConnectedState)
        loop.exec(QEventLoop::ExcludeUserInputEvents);

    int32_t answer = 0;
    if (socket.read(reinterpret_cast<char*>(&answer), sizeof answer) != sizeof answer)
        return std::nullopt;
    return answer;
}

bool RaiseWindow(const WindowAddress& window) {
    return SendMessageTo(window, kRaiseRequest, "").value_or(0) != 0;
}
bool CloseWindow(const WindowAddress& window) {
    return SendMessageTo(window, kCloseRequest, "").value_or(0) != 0;
}

void WhenWindowAppears(std::string beginning, std::chrono::milliseconds patience,
                       std::function<void(std::optional<WindowAddress>)> found) {
    auto* timer = new QTimer(QCoreApplication::instance());
    const auto deadline = std::chrono::steady_clock::now() + patience;
    QObject::connect(timer, &QTimer::timeout, timer, [=] {
        const auto window = FindWindowByTitlePrefix(beginning);
        if (!window && std::chrono::steady_clock::now() < deadline) return;
        timer->stop();
        timer->deleteLater();
        Guarded([&] { found(window); });
    });
    timer->start(100);
}
