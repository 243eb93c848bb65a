#pragma once
#include "PonApproachIds.h"
#include <string>

// Takes in what a check of the network finds, one typed line each: "Fatal", "Error", "Warning", "Volumes", "Info" or
// "Tip". The program shows them in a window, others keep them as a list. Node 0 stands for the whole network.
class TErrorCheckBase {
public:
    virtual ~TErrorCheckBase() = default;

    void AddLog(const std::string& type, int id, const std::string& text) { AddFinding(type, id, 0, text); }
    void AddLogI(const std::string& type, int id, int node, const std::string& text) { AddFinding(type, id, node, text); }
    void AddLogD(const std::string& type, int id, int approach, int node, const std::string& text) {
        AddFinding(type, id, node, kApproachNames.at(static_cast<size_t>(approach)) + (" : " + text));
    }
    void AddLogLG(const std::string& type, int id, int movement, int approach, int node, const std::string& text) {
        AddFinding(type, id, node, MovementLabel(approach, movement) + " : " + text);
    }
    void AddLogPh(const std::string& type, int id, const std::string& label, int phase, int node, const std::string& text) {
        AddFinding(type, id, node, "Phase " + std::to_string(phase) + " " + label + " : " + text);
    }

protected:
    virtual void AddFinding(const std::string& type, int id, int node, const std::string& text) = 0;

private:
    static std::string MovementLabel(int approach, int movement) {
        return std::string(kApproachNames.at(static_cast<size_t>(approach))) +
               kMovementSuffixes.at(static_cast<size_t>(movement));
    }
};
