#pragma once
#include "EditorNetwork.h"
#include "PonCombinedFileUnit.h"

// The editor's network with the data files that the main program gives it.
struct DataFileHost : EditorHost {
    bool ReadDataFile(TSNetwork& net, const std::filesystem::path& file, bool merge) override {
        return TCombinedFile(net).ReadFile(file, merge);
    }
    bool WriteDataFile(TSNetwork& net, const std::filesystem::path& file) override {
        return TCombinedFile(net).writeFile(file);
    }
    void Warn(const std::string& text) override { log.push_back("Warning: " + text); }
};

struct DataFileEditor {
    DataFileEditor() {
        host.loaded = &net;
        net.ClearUpdate();
    }
    DataFileHost host;
    TSNetwork net{host};
};
