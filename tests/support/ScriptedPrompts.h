#pragma once
#include "Prompts.h"
#include <deque>
#include <gtest/gtest.h>

// Answers the program's questions from a list, in its order, and remembers what was asked. A
// question beyond the list fails the test and is cancelled.
class ScriptedPrompts : public IPrompts {
public:
    struct Answer {
        int result = mrCancel;                      // mrNone: Enter is pressed
        std::string text{};                         // for an input
        std::vector<std::filesystem::path> files{}; // for a file dialog; none: cancelled
        bool dontAskAgain = false;
        int filter = -1; // the kind of file that is chosen
    };
    ScriptedPrompts(std::initializer_list<Answer> script)
        : answers(script), former(SetPrompts(this)) {}
    ~ScriptedPrompts() override { SetPrompts(former); }

    std::deque<Answer> answers;
    std::vector<std::string> asked;
    std::filesystem::path offered, offeredFolder; // by the last file dialog for saving

    int Message(const MessagePrompt& prompt) override {
        const Answer answer = Next(prompt.text);
        if (prompt.dontAskAgain) *prompt.dontAskAgain = answer.dontAskAgain;
        if (answer.result != mrNone) return answer.result;
        return prompt.defaultResult != mrNone ? prompt.defaultResult
                                              : DefaultResult(prompt.buttons);
    }
    bool Input(const std::string&, const std::string& question, std::string& value) override {
        const Answer answer = Next(question);
        if (answer.result == mrOk) value = answer.text;
        return answer.result == mrOk;
    }
    std::vector<std::filesystem::path> OpenFiles(FilePrompt& prompt) override {
        return Files(prompt);
    }
    std::optional<std::filesystem::path> SaveFile(FilePrompt& prompt) override {
        offered = prompt.name;
        offeredFolder = prompt.folder;
        const auto files = Files(prompt);
        return files.empty() ? std::nullopt : std::optional(files.front());
    }
    std::optional<std::filesystem::path> ChooseFolder(const std::string& caption,
                                                      const std::filesystem::path&) override {
        const auto files = Next(caption).files;
        return files.empty() ? std::nullopt : std::optional(files.front());
    }

private:
    Answer Next(const std::string& question) {
        asked.push_back(question);
        if (answers.empty()) {
            ADD_FAILURE() << "nobody expected the question: " << question;
            return {};
        }
        const Answer answer = answers.front();
        answers.pop_front();
        return answer;
    }
    std::vector<std::filesystem::path> Files(FilePrompt& prompt) {
        const Answer answer = Next(prompt.caption);
        if (answer.filter >= 0) prompt.filter = answer.filter;
        return answer.files;
    }

    IPrompts* former;
};
