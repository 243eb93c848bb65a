#pragma once
#include "AnalysingHost.h"

class TfrmPontaraMain;

// Speaks for the main window to the network that it edits.
class EditorHost : public AnalysingHost {
public:
    explicit EditorHost(TfrmPontaraMain& window) : main(window) {}

    void Log(const std::string& category, const std::string& text) override;
    void Status(const std::string& text) override;
    void Busy(bool busy) override;
    void Warn(const std::string& text) override;
    bool Ask(const std::string& key, const std::string& text) override;
    Compatibility AskCompatibility(const std::string& title, const std::string& text) override;
    void PrintPedestrianReports() override;
    void FetchMapTiles(TCNetwork& network) override;
    bool Confirm(const std::string& text) override;

    ITrafficImpact* TrafficImpact() override;
    void RequestTiaCheck() override;

    bool IsLoaded(const TCNetwork& network) const override;
    int CurrentNode() const override;
    int CurrentApproach() const override;
    void UpdateUI() override;
    void FreeViews() override;
    void FileOpened(const std::filesystem::path& file, bool readOnly) override;

    // The drawn network is the map's.
    void NetworkSaved(const std::filesystem::path& file) override;

    bool ReadDataFile(TSNetwork& net, const std::filesystem::path& file, bool merge) override;
    bool WriteDataFile(TSNetwork& net, const std::filesystem::path& file) override;

private:
    TfrmPontaraMain& main;
};
