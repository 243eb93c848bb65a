#pragma once
#include "PonNetworkHost.h"
#include <string>
#include <vector>

// Keeps what a network says and answers its questions.
class RecordingHost : public INetworkHost {
public:
    void Log(const std::string& category, const std::string& text) override {
        log.push_back(category + ": " + text);
    }
    void Warn(const std::string& text) override { warnings.push_back(text); }
    bool Ask(const std::string& /*key*/, const std::string& text) override {
        questions.push_back(text);
        return answer;
    }
    Compatibility AskCompatibility(const std::string& /*title*/, const std::string& text) override {
        questions.push_back(text);
        return answer ? Compatibility::Save : Compatibility::Cancel;
    }
    int CurrentApproach() const override { return currentApproach; }

    std::vector<std::string> log, warnings, questions;
    bool answer = true;
    int currentApproach = 0;
};
