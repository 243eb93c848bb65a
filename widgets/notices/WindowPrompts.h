#pragma once
#include "Prompts.h"
#include <QPointer>
#include <QWidget>

// Asks the user in dialogs.
class WindowPrompts : public IPrompts {
public:
    explicit WindowPrompts(QWidget* mainWindow = nullptr);
    int Message(const MessagePrompt& prompt) override;
    bool Input(const std::string& caption, const std::string& question,
               std::string& value) override;
    std::vector<std::filesystem::path> OpenFiles(FilePrompt& prompt) override;
    std::optional<std::filesystem::path> SaveFile(FilePrompt& prompt) override;
    std::optional<std::filesystem::path> ChooseFolder(const std::string& caption,
                                                      const std::filesystem::path& start) override;

private:
    QWidget* Owner() const; // the dialog in front, so that a question never hides behind it

    QPointer<QWidget> main, latest; // the program may have several main windows
    QObject watch;
};
