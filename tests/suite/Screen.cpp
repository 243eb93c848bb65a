#include "Screen.h"
#include <csignal>
#include <stdexcept>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
// Last, since its macros take common words.
#include <X11/Xlib.h>

using namespace std::chrono_literals;

bool Eventually(const std::function<bool()>& reached) {
    for (const auto limit = std::chrono::steady_clock::now() + 60s;
         std::chrono::steady_clock::now() < limit;) {
        if (reached()) return true;
        std::this_thread::sleep_for(50ms);
    }
    return false;
}

RunningProgram::RunningProgram(std::vector<std::string> command,
                               const std::vector<std::string>& environment,
                               const std::filesystem::path& workingFolder) {
    command.insert(command.begin(), environment.begin(), environment.end());
    command.insert(command.begin(), {"env", "-C", workingFolder});
    std::vector<char*> words;
    for (std::string& word : command) words.push_back(word.data());
    words.push_back(nullptr);
    mProcess = fork();
    if (mProcess < 0) throw std::runtime_error("no process can be started");
    if (mProcess > 0) return;
    prctl(PR_SET_PDEATHSIG, SIGTERM);
    execvp(words[0], words.data());
    _exit(127);
}

RunningProgram::~RunningProgram() {
    if (HasEnded()) return;
    kill(mProcess, SIGTERM);
    waitpid(mProcess, nullptr, 0);
}

bool RunningProgram::HasEnded() {
    int status = 0;
    if (!mResult && waitpid(mProcess, &status, WNOHANG) == mProcess)
        mResult = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
    return mResult.has_value();
}

std::optional<int> RunningProgram::WaitForEnd() {
    Eventually([this] { return HasEnded(); });
    return mResult;
}

VirtualScreen::VirtualScreen() {
    int ends[2]; // the server takes a free display and writes its number here when it is ready
    if (pipe(ends) != 0) throw std::runtime_error("no pipe");
    mServer.emplace(std::vector<std::string>{"Xvfb", "-displayfd", std::to_string(ends[1]),
                                             "-screen", "0", "1600x1000x24", "-nolisten", "tcp"},
                    std::vector<std::string>{}, "/");
    close(ends[1]);
    mName = ":";
    for (char digit; read(ends[0], &digit, 1) == 1 && digit != '\n';) mName += digit;
    close(ends[0]);
    mDisplay = XOpenDisplay(mName.c_str());
    if (!mDisplay) throw std::runtime_error("Xvfb did not start");
    XSetErrorHandler([](Display*, XErrorEvent*) { return 0; }); // a window may go while it is asked
}

VirtualScreen::~VirtualScreen() {
    XCloseDisplay(mDisplay);
}

std::vector<VirtualScreen::Shown> VirtualScreen::Windows() const {
    Window root, parent, *children = nullptr;
    unsigned count = 0;
    XQueryTree(mDisplay, DefaultRootWindow(mDisplay), &root, &parent, &children, &count);
    std::vector<Shown> shown;
    for (const Window window : std::span(children, count)) {
        XWindowAttributes attributes;
        if (!XGetWindowAttributes(mDisplay, window, &attributes) ||
            attributes.map_state != IsViewable)
            continue;
        Atom type;
        int format;
        unsigned long length, rest;
        unsigned char* title = nullptr;
        XGetWindowProperty(mDisplay, window, XInternAtom(mDisplay, "_NET_WM_NAME", False), 0, 1024,
                           False, AnyPropertyType, &type, &format, &length, &rest, &title);
        shown.push_back({window, title ? reinterpret_cast<char*>(title) : ""});
        XFree(title);
    }
    XFree(children);
    return shown;
}

std::vector<std::string> VirtualScreen::Titles() const {
    std::vector<std::string> titles;
    for (const Shown& shown : Windows()) titles.push_back(shown.title);
    return titles;
}

void VirtualScreen::Close(const std::string& partOfTitle) {
    for (const Shown& shown : Windows()) {
        if (shown.title.find(partOfTitle) == std::string::npos) continue;
        XEvent event{};
        event.xclient = {.type = ClientMessage,
                         .window = shown.window,
                         .message_type = XInternAtom(mDisplay, "WM_PROTOCOLS", False),
                         .format = 32};
        event.xclient.data.l[0] =
            static_cast<long>(XInternAtom(mDisplay, "WM_DELETE_WINDOW", False));
        XSendEvent(mDisplay, shown.window, False, NoEventMask, &event);
    }
    XFlush(mDisplay);
}

void VirtualScreen::Press(const std::string& keys) {
    RunningProgram({"xdotool", "key", keys}, {"DISPLAY=" + mName}, "/").WaitForEnd();
}
