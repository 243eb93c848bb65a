#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

// What the programs ask their user. Windows answer it when there are any; a test answers from a
// list. Texts are in the files' code page.

enum MessageType { mtWarning, mtError, mtInformation, mtConfirmation, mtCustom };

// Buttons are a set of bits, shown from the lowest on; each answers its own number.
enum MessageButtons : unsigned {
    mbYes = 1 << 0,
    mbNo = 1 << 1,
    mbOK = 1 << 2,
    mbCancel = 1 << 3,
    mbAbort = 1 << 4,
    mbRetry = 1 << 5,
    mbIgnore = 1 << 6,
    mbAll = 1 << 7,
    mbNoToAll = 1 << 8,
    mbYesToAll = 1 << 9,
    mbHelp = 1 << 10,
    mbClose = 1 << 11
};
enum ModalResult {
    mrNone = 0,
    mrOk = 1,
    mrCancel = 2,
    mrAbort = 3,
    mrRetry = 4,
    mrIgnore = 5,
    mrYes = 6,
    mrNo = 7,
    mrClose = 8,
    mrHelp = 9,
    mrAll = 12,
    mrNoToAll = 13,
    mrYesToAll = 14
};
struct MessageButton {
    unsigned bit;
    const char* caption;
    int result;
};
constexpr MessageButton kMessageButtons[] = {{mbYes, "&Yes", mrYes},
                                             {mbNo, "&No", mrNo},
                                             {mbOK, "OK", mrOk},
                                             {mbCancel, "Cancel", mrCancel},
                                             {mbAbort, "&Abort", mrAbort},
                                             {mbRetry, "&Retry", mrRetry},
                                             {mbIgnore, "&Ignore", mrIgnore},
                                             {mbAll, "&All", mrAll},
                                             {mbNoToAll, "N&o to All", mrNoToAll},
                                             {mbYesToAll, "Yes to &All", mrYesToAll},
                                             {mbHelp, "&Help", mrHelp},
                                             {mbClose, "&Close", mrClose}};

struct MessagePrompt {
    std::string text;
    MessageType type = mtInformation;
    unsigned buttons = mbOK;
    std::string caption{};               // empty: the type's own
    std::vector<std::string> captions{}; // of the buttons in their order, in place of their own
    bool* dontAskAgain = nullptr;        // when given, the dialog has the box "Do not ask again."
    int top = -1, left = -1;             // on the screen; -1 keeps the dialog in the middle
    int defaultResult = mrNone;          // of the button that Enter presses; mrNone: the usual one
};

struct FileFilter {
    std::string description;           // "Pontara files (*.pon)"
    std::vector<std::string> patterns; // "*.pon"
};
struct FilePrompt {
    std::string caption;
    std::filesystem::path folder, name;
    std::vector<FileFilter> filters;
    int filter = 0;               // chosen at first; afterwards the one that the user chose
    std::string defaultExtension; // "pon", added to a name without one
    bool several = false;
    // SaveFile: the dialog doesn't ask about an existing file, as the program adds to it, or asks
    // itself.
    bool keepsContent = false;
    bool isPlainText = false; // SaveFile: it may end like any text file, as "TIMING.TXT"
};

// Adds the extension, such as "swn", to a name that was typed without one. A name has one when it
// ends like one of these kinds, or, with "*" among them or none given, like any that the system
// knows: "Main St. & 5th Ave" has none.
std::filesystem::path WithDefaultExtension(std::filesystem::path file, const std::string& extension,
                                           const std::vector<FileFilter>& kinds = {});

class IPrompts {
public:
    virtual ~IPrompts() = default;
    virtual int Message(const MessagePrompt& prompt) = 0; // a ModalResult
    virtual bool Input(const std::string& caption, const std::string& question,
                       std::string& value) = 0; // false: cancelled
    virtual std::vector<std::filesystem::path> OpenFiles(FilePrompt& prompt) = 0; // none: cancelled
    virtual std::optional<std::filesystem::path>
    SaveFile(FilePrompt& prompt) = 0; // asks before replacing
    virtual std::optional<std::filesystem::path>
    ChooseFolder(const std::string& caption, const std::filesystem::path& start) = 0;
};

// Without windows nobody can answer: messages go to the activity log, and everything counts as
// cancelled.
IPrompts& Prompts();
IPrompts* SetPrompts(IPrompts* prompts); // not owned; answers the former ones, null for none

// While it lives, nobody answers on its thread either: windows belong to the main one.
class UnattendedThread {
public:
    UnattendedThread();
    ~UnattendedThread();
    UnattendedThread(const UnattendedThread&) = delete;
    UnattendedThread& operator=(const UnattendedThread&) = delete;
};

// What Esc or the close box means in a message with these buttons, and which button Enter presses.
int CancelResult(unsigned buttons);
int DefaultResult(unsigned buttons);

// A message that its user may stop: an answer given with "Do not ask again." ticked is stored under
// the key and returned from then on without a question. Cancel is never stored.
int DontAskMessageDlg(const std::string& text, MessageType type, unsigned buttons,
                      const std::string& askKey);
int DontAskMessageDlgPos(const std::string& text, MessageType type, unsigned buttons,
                         const std::string& askKey, int top, int left);

// Asks before files are replaced that no save dialog has asked about, as their names were typed
// elsewhere or follow from the one chosen there. True also where none of them exists.
bool MayReplace(const std::vector<std::filesystem::path>& files);
