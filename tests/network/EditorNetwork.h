#pragma once
#include "IntegerGeometry.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include <functional>
#include <string>
#include <vector>

// Stands in for the main program: its network is the loaded one, questions get the answer set here.
struct EditorHost : IEditorHost {
    void Log(const std::string& category, const std::string& text) override {
        log.push_back(category + ": " + text);
    }
    bool Confirm(const std::string& text) override {
        log.push_back("?: " + text);
        return answer;
    }
    bool IsLoaded(const TCNetwork& net) const override { return loaded == &net; }
    void UpdateUI() override { ++refreshes; }
    void NetworkSaved(const std::filesystem::path& /*file*/) override {
        if (onSaved) onSaved();
    }
    ITrafficImpact* TrafficImpact() override { return study; }
    void RequestTiaCheck() override { ++studyChecks; }

    const TCNetwork* loaded = nullptr;
    bool answer = true;
    int refreshes = 0, studyChecks = 0;
    std::function<void()> onSaved; // the file is there, the recovery copy as well
    ITrafficImpact* study = nullptr;
    std::vector<std::string> log;
};

struct EditorNetwork {
    EditorNetwork() {
        host.loaded = &net;
        net.ClearUpdate();
        net.undoMang.Clear();
    }
    void Line(int x1, int y1, int x2, int y2) {
        LineInfo line;
        line.p1 = {x1, y1, 0};
        line.p2 = {x2, y2, 0};
        net.AddLine(line, false);
    }
    bool SaveAs(const std::filesystem::path& file) { // as the program does it
        if (!net.SaveFileEx(file, false)) return false;
        net.NetworkFileName = file;
        net.SDWOpen();
        return true;
    }
    int Nodes() const {
        int count = 0;
        for (int id = 1; id <= net.mMaxNodeId; ++id) count += net.NetNode(id) != nullptr;
        return count;
    }
    int Links() const { // each has two ends
        int ends = 0;
        for (int id = 1; id <= net.mMaxNodeId; ++id)
            if (const TCNode* node = net.NetNode(id)) ends += node->NumberOfNotNilApproaches();
        return ends / 2;
    }

    EditorHost host;
    TSNetwork net{host};
};
