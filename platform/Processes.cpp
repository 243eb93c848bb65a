#include "Processes.h"
#include "CodePageText.h"
#include "Folders.h"
#include <cerrno>
#include <csignal>
#include <fstream>
#include <QProcess>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

std::string PlainName(std::string_view program) {
    std::string name = LowerCase(program);
    if (name.ends_with(".exe")) name.resize(name.size() - 4);
    return name;
}

// The running file, or what the process calls itself when it belongs to somebody else.
fs::path ProgramOf(const fs::path& process) {
    std::error_code problem;
    const fs::path file = fs::read_symlink(process / "exe", problem);
    if (!problem) return file;
    std::string started;
    std::getline(std::ifstream(process / "cmdline"), started, '\0');
    return started;
}

} // namespace

int ProcessId() {
    return ::getpid();
}

bool IsProcessRunning(int processId) {
    return processId > 0 && (::kill(processId, 0) == 0 || errno == EPERM);
}

std::vector<int> FindProcessesByName(std::string_view program) {
    const std::string wanted = PlainName(program);
    std::vector<int> found;
    std::error_code problem;
    for (fs::directory_iterator at("/proc", problem), end; !problem && at != end;
         at.increment(problem)) {
        const std::string id = at->path().filename().string();
        if (id.find_first_not_of("0123456789") != std::string::npos) continue;
        const fs::path file = ProgramOf(at->path());
        if (PlainName(file.filename().string()) == wanted || PlainName(file.string()) == wanted)
            found.push_back(std::stoi(id));
    }
    return found;
}

int CountProcessesByName(std::string_view program) {
    return static_cast<int>(FindProcessesByName(program).size());
}

fs::path FindSuiteProgram(std::string_view name) {
    const std::string wanted = PlainName(name);
    std::error_code problem;
    for (fs::directory_iterator at(ProgramFolder(), problem), end; !problem && at != end;
         at.increment(problem))
        if (PlainName(at->path().filename().string()) == wanted && at->is_regular_file(problem) &&
            ::access(at->path().c_str(), X_OK) == 0)
            return at->path();
    return {};
}

int StartProgram(const fs::path& program, const std::vector<std::string>& arguments,
                 const fs::path& workingFolder) {
    const fs::path file = program.has_parent_path() ? program : FindSuiteProgram(program.string());
    if (file.empty()) return 0;
    QProcess process;
    process.setProgram(QString::fromStdString(file.string()));
    QStringList list;
    for (const std::string& argument : arguments) list += QString::fromStdString(argument);
    process.setArguments(list);
    if (!workingFolder.empty())
        process.setWorkingDirectory(QString::fromStdString(workingFolder.string()));
    qint64 id = 0;
    return process.startDetached(&id) ? static_cast<int>(id) : 0;
}

bool OpenWithSystem(const std::string& pathOrAddress) {
    const bool isAddress =
        pathOrAddress.starts_with("https://") || pathOrAddress.starts_with("http://");
    std::error_code problem;
    if (!isAddress && !fs::exists(pathOrAddress, problem)) return false;
    const std::string target = isAddress ? pathOrAddress : fs::absolute(pathOrAddress).string();
    return QProcess::startDetached("xdg-open", {QString::fromStdString(target)});
}
