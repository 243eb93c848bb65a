#include "CommonExceptionsUnit.h"
#include "ActivityLog.h"
#include "CommonMetricLogging.h"
#include "FileLock.h"
#include "Folders.h"
#include "Prompts.h"
#include "SafeFileWriter.h"
#include <array>
#include <cstdlib>
#include <cxxabi.h>
#include <utility>

using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

constexpr std::string_view kPrefix = "PreparedException";
constexpr char kItemEnd = 6, kNameEnd = 8, kQuote = '|';
constexpr std::array<const char*, 4> kLevelNames = {"Terminate", "Critical", "Error", "LogOnly"};
constexpr std::size_t kLongestLog = 500000;

struct Hooks {
    ExceptionWindow window;
    std::function<void()> after;
};
Hooks& Installed() {
    static Hooks hooks;
    return hooks;
}

std::string Pair(std::string_view name, std::string_view value) {
    std::string pair{kQuote};
    pair += name;
    pair += kNameEnd;
    for (const char c : value) pair += c == kQuote ? std::string(2, kQuote) : std::string(1, c);
    return pair + kQuote + kItemEnd;
}

// The text of the quoted item that begins at `at`, moving past it; a doubled quote stands for one.
std::string QuotedItem(std::string_view text, std::size_t& at) {
    std::string item;
    for (++at; at < text.size(); ++at) {
        if (text[at] != kQuote)
            item += text[at];
        else if (at + 1 < text.size() && text[at + 1] == kQuote)
            item += text[++at];
        else
            break;
    }
    ++at;
    return item;
}

std::string PlaceOfUnprepared(const std::exception& e) {
    if (const auto* own = dynamic_cast<const TPonError*>(&e))
        return "Unhandled. Class: " + own->ClassName() + " Parent: " + own->ParentClassName();
    const char* mangled = typeid(e).name();
    int status = 0;
    char* readable = abi::__cxa_demangle(mangled, nullptr, nullptr, &status);
    std::string place = std::string("Unhandled. Class: ") + (readable ? readable : mangled);
    std::free(readable);
    return place;
}

bool AppendToLog(const fs::path& file, const std::string& line) {
    FileLock lock; // another running program may be writing its own failure
    if (!lock.WaitFor(file, 2s)) return false;
    std::string text = ReadWholeFile(file) + line;
    if (text.size() > kLongestLog) { // the oldest lines go, as many as must
        const auto lineEnd =
            text.find("\r\n", text.size() - std::min(text.size(), kLongestLog + 2));
        text.erase(0, lineEnd == std::string::npos ? lineEnd : lineEnd + 2);
    }
    return ReplaceFile(file, text).empty();
}

} // namespace

const char* ExceptionLevelName(TExceptionLevel level) {
    return kLevelNames.at(level);
}

TExceptionLevel ExceptionLevelNamed(std::string_view name) {
    for (std::size_t i = 0; i < kLevelNames.size(); ++i)
        if (name == kLevelNames[i]) return static_cast<TExceptionLevel>(i);
    return elTerminate;
}

std::string PackException(const PreparedException& e) {
    return std::string(kPrefix) + kItemEnd + Pair("Module", e.Module) +
           Pair("ObjectMethod", e.ObjectMethod) + Pair("Level", ExceptionLevelName(e.Level)) +
           Pair("Message", e.Message);
}

bool IsPreparedException(std::string_view message) {
    return message.starts_with(kPrefix);
}

PreparedException UnpackException(std::string_view message) {
    PreparedException e;
    std::string level;
    const std::array<std::pair<std::string_view, std::string*>, 4> fields = {
        {{"Module", &e.Module},
         {"ObjectMethod", &e.ObjectMethod},
         {"Level", &level},
         {"Message", &e.Message}}};
    for (std::size_t at = message.find(kQuote); at < message.size();
         at = message.find(kQuote, at)) {
        const std::string item = QuotedItem(message, at);
        const auto nameEnd = item.find(kNameEnd);
        for (const auto& [name, value] : fields)
            if (nameEnd != std::string::npos && item.compare(0, nameEnd, name) == 0)
                *value = item.substr(nameEnd + 1);
    }
    e.Level = ExceptionLevelNamed(level);
    return e;
}

std::string MessageOf(const std::exception& error) {
    return IsPreparedException(error.what()) ? UnpackException(error.what()).Message : error.what();
}

void RaisePreparedException(std::exception& e, const std::string& objectMethod,
                            TExceptionLevel level, const std::string& module) {
    if (IsPreparedException(e.what())) throw;
    const std::string packed = PackException({module, objectMethod, e.what(), level});
    auto* own = dynamic_cast<TPonError*>(&e);
    if (!own) throw TPonError(packed);
    own->Message = packed;
    throw;
}

void HandlePreparedException(const std::exception& e) {
    const std::string message = e.what();
    PreparedException prepared =
        IsPreparedException(message)
            ? UnpackException(message)
            : PreparedException{"Main", PlaceOfUnprepared(e), message, elTerminate};
    if (prepared.Message.starts_with("Error:")) prepared.Level = elError;
    ProcessPreparedException(prepared);
}

void ProcessPreparedException(const PreparedException& e) {
    const TPontaraException exception{Now(), e.Message, e.ObjectMethod};
    TExceptionHandler handler;
    handler.DoAddExceptionToLog(exception);
    LogUsageMetric(1, e.ObjectMethod, e.Message, ExceptionLevelName(e.Level));
    if (e.Level == elError)
        AddToActivityLog(e.Module, e.Message);
    else
        handler.DoShowExceptionWindow(exception, e.Level);
}

void TExceptionHandler::DoAddExceptionToLog(const TPontaraException& e) {
    const fs::path folder = ProgramDataPath("Logs");
    std::error_code ignored;
    fs::create_directory(folder, ignored);
    const std::string line = FormatDateTime("MM/DD/YYYY HH:NN:SS", e.dtExceptionDateTime) + "\t" +
                             e.sExceptionMessage + "\t" + e.sObjectMethod + "\t\t\r\n";
    if (!AppendToLog(folder / "ErrorLog.txt", line))
        Prompts().Message(
            {.text = "Unable to save exception log, please check that file is not in use.",
             .type = mtError});
}

void TExceptionHandler::DoShowExceptionWindow(const TPontaraException& exception,
                                              TExceptionLevel level) {
    if (level > elCritical) return;
    if (Installed().window)
        Installed().window(exception, level);
    else
        AddToActivityLog("Unexpected Error",
                         exception.sExceptionMessage + " (" + exception.sObjectMethod + ")");
}

void SetExceptionWindow(ExceptionWindow window) {
    Installed().window = std::move(window);
}
void SetAfterException(std::function<void()> hook) {
    Installed().after = std::move(hook);
}

void HandleCurrentException() noexcept {
    try {
        try {
            throw;
        } catch (const std::exception& e) { HandlePreparedException(e); } catch (...) {
            HandlePreparedException(TPonError("Unknown exception"));
        }
    } catch (...) { // reporting failed too: nothing is left to be done with it
    }
    try {
        if (Installed().after) Installed().after();
    } catch (...) {}
}
