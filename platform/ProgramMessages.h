#pragma once
#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

// Programs of the suite hand each other files by messages: a number and a text to a window, which
// answers a number. A window is found by its title. Only programs of the same user find one
// another, and those that he has left open on another display stay there.
constexpr int kOpenNetworkMessage = 1123;   // the text is a network file
constexpr int kImportNetworkMessage = 1124; // the text is a combined CSV file
constexpr int kCheckExchangeMessage = 1126; // look for new files of the central system

class ProgramMessage {
public:
    int number = 0;
    std::string text;
    // Lets the sender go on before the handler ends, so that this one may ask its user; what it
    // returns later is dropped.
    void Answer(int result) const { answer(result); }
    std::function<void(int)> answer;
};

// A window that can be found and addressed while this object lives. Needs a running event loop.
class ProgramWindow {
public:
    using Handler = std::function<int(const ProgramMessage&)>;
    ProgramWindow(std::string title, Handler handler);
    ~ProgramWindow();

    void SetTitle(std::string title);
    // another program asks it to come to the front, or to close
    std::function<void()> onRaise, onClose;

private:
    struct Impl;
    std::unique_ptr<Impl> impl;
};

// Another program's window, or one of this program.
struct WindowAddress {
    std::string title;
    int processId = 0;
    std::string endpoint;
};
enum class Displays { Own, All };
std::optional<WindowAddress> FindWindowByTitle(std::string_view title,
                                               Displays where = Displays::Own);
std::optional<WindowAddress> FindWindowByTitlePrefix(std::string_view beginning);

// The answer, or nothing when the window vanished or kept silent. Meanwhile this program answers
// messages and repaints, but takes no input.
std::optional<int> SendMessageTo(const WindowAddress& window, int number, std::string_view text,
                                 std::chrono::milliseconds patience = std::chrono::seconds(60));
bool RaiseWindow(const WindowAddress& window);
bool CloseWindow(const WindowAddress& window);

// For a program that has just been started: looks for its window for some seconds without blocking,
// then calls `found`.
void WhenWindowAppears(std::string beginning, std::chrono::milliseconds patience,
                       std::function<void(std::optional<WindowAddress>)> found);
