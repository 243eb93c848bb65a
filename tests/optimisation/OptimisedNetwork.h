#pragma once
#include "../network/EditorNetwork.h"
#include "DelayScore.h"
#include "NetworkGenerator.h"
#include "PonErrorCheck.h"
#include "SavedTimings.h"
#include "TestFolders.h"

// The editor's network with signals to optimise, and nothing to undo.
struct OptimisedNetwork : EditorNetwork {
    explicit OptimisedNetwork(const char* sample) { net.OpenFile(SampleFile(sample), true); }
    OptimisedNetwork(int rows, int columns) {
        MakeGridNetwork(net, rows, columns);
        Settle();
    }
    void Settle() {
        net.undoMang.Clear();
        net.mNetworkIsChanged = false;
    }

    // Orders with a lagging left turn are offered only where no oncoming one waits for gaps.
    void ProtectLeftTurns() {
        NetTrans trans(net);
        for (TSSignal* signal : SignalsOf(net))
            for (const int approach : {2, 4, 6, 8})
                signal->SetLaneGroupTurnType(approach, LN_LEFT_TURN, "Prot");
        trans.end();
        Settle();
    }

    TSTimePlan& Plan(int node) const { return *AsSignal(net.NetNode(node))->SPlan(); }
    int64_t Delay() const { return TotalSignalDelay(net); }
    std::string Timings() const {
        std::string text;
        for (const TSTimePlan* plan : PlansOf(net)) {
            text += "\n" + std::to_string(FirstNodeOf(*plan)) + " type " +
                    std::to_string(plan->mTimePlanControlType) + ":";
            for (int id = 1; id <= kMaxPhaseId; ++id)
                if (const TSPhase* phase = plan->GetPhaseObject(id))
                    text += " " + std::to_string(phase->mPhaseOffset) + "+" +
                            std::to_string(phase->maxSplit);
        }
        return text;
    }
};

struct Findings : TErrorCheckBase {
    void AddFinding(const std::string& type, int, int, const std::string& text) override {
        lines.push_back(type + ": " + text);
    }
    std::vector<std::string> lines;
};

// A user who cancels, or a calculation that fails, when it has been asked so many times.
struct Interruption : IProgress {
    enum How { Cancel, Fail };
    Interruption(int questions, How kind) : left(questions), how(kind) {}
    bool CheckForCancel() override {
        if (--left == 0 && how == Fail) throw std::runtime_error("out of order");
        return left <= 0 && how == Cancel;
    }
    int left;
    How how;
};
