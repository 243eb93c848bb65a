#pragma once
#include "Arithmetic.h"
#include "PonApproachIds.h"
#include <string>

// Takes in what a check of the network finds, one typed line each: "Fatal", "Error", "Warning",
// "Volumes", "Info" or "Tip". The program shows them in a window, others keep them as a list. Node
// 0 stands for the whole network.
class TErrorCheckBase {
public:
    virtual ~TErrorCheckBase() = default;

    void AddLog(const std::string& type, int id, const std::string& text) {
        AddFinding(type, id, 0, text);
    }
    void AddLogI(const std::string& type, int id, int node, const std::string& text) {
        AddFinding(type, id, node, text);
    }
    void AddLogD(const std::string& type, int id, int approach, int node, const std::string& text) {
        AddFinding(type, id, node, ApproachLabel(approach) + " : " + text);
    }
    void AddLogLG(const std::string& type, int id, int movement, int approach, int node,
                  const std::string& text) {
        AddFinding(type, id, node,
                   ApproachLabel(approach) + MovementLabel(movement) + " : " + text);
    }
    void AddLogPh(const std::string& type, int id, const std::string& label, int phase, int node,
                  const std::string& text) {
        AddFinding(type, id, node, "Phase " + std::to_string(phase) + " " + label + " : " + text);
    }

    // What findings call the things that they are about.
    static std::string LogNodeInfo(int node) { return "Nd. " + std::to_string(node); }
    static std::string LogApproachInfo(int node, int approach) {
        return LogNodeInfo(node) + " " + ApproachLabel(approach);
    }
    static std::string LogLaneGroupInfo(int node, int approach, int movement) {
        return LogNodeInfo(node) + " " + MovementName(approach, movement);
    }

protected:
    virtual void AddFinding(const std::string& type, int id, int node, const std::string& text) = 0;

private:
    static std::string ApproachLabel(int approach) {
        if (!IsApproachId(approach)) ThrowRangeError("approach");
        return kApproachNames[approach];
    }
    static std::string MovementLabel(int movement) {
        if (movement < LN_U_TURN || movement > LN_RIGHT_TURN_2) ThrowRangeError("movement");
        return kMovementSuffixes[movement];
    }
};
