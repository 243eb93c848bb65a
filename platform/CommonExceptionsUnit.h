#pragma once
#include "Dates.h"
#include "Errors.h"
#include <cstdint>
#include <exception>
#include <functional>
#include <string>
#include <string_view>

// What happens to an exception that a command did not deal with: it is logged, counted and shown by
// its level, and the program goes on. On its way up it may be packed with the place where it arose.

enum TExceptionLevel : uint8_t {
    elTerminate, // the user should save and start again
    elCritical,  // a window says that something went wrong
    elError,     // a line in the activity log
    elLogOnly
};
const char* ExceptionLevelName(TExceptionLevel level);
// elTerminate for a name that there isn't
TExceptionLevel ExceptionLevelNamed(std::string_view name);

struct PreparedException {
    std::string Module, ObjectMethod, Message;
    TExceptionLevel Level = elTerminate;
};
std::string PackException(const PreparedException& exception);
bool IsPreparedException(std::string_view message);
PreparedException UnpackException(std::string_view message);
// For a line of the log: without the places that it has passed
std::string MessageOf(const std::exception& error);

// Inside a catch block: sends the exception on with its place. One that was packed further down
// keeps the place and the level that it has.
[[noreturn]] void RaisePreparedException(std::exception& e, const std::string& objectMethod,
                                         TExceptionLevel level = elCritical,
                                         const std::string& module = "Main");

void HandlePreparedException(const std::exception& e);
void ProcessPreparedException(const PreparedException& exception);

struct TPontaraException {
    TDateTime dtExceptionDateTime = 0;
    std::string sExceptionMessage, sObjectMethod;
};

class TExceptionHandler {
public:
    void DoAddExceptionToLog(const TPontaraException& exception);
    // the two gravest levels only
    void DoShowExceptionWindow(const TPontaraException& exception, TExceptionLevel level);
};

// The program with windows installs how an exception is shown, and what has to follow every one
// (ending an open edit).
using ExceptionWindow = std::function<void(const TPontaraException&, TExceptionLevel)>;
void SetExceptionWindow(ExceptionWindow window);
void SetAfterException(std::function<void()> hook);

void HandleCurrentException() noexcept; // inside a catch block

// Runs a command. No exception leaves it, since none may pass through the event loop; false when
// one was handled.
template <typename Command> bool Guarded(Command&& command) noexcept {
    try {
        command();
        return true;
    } catch (...) {
        HandleCurrentException();
        return false;
    }
}
