#pragma once
#include <filesystem>
#include <optional>
#include <string>

class TCNetwork;

// A leg of the major street at a two-way stop as pedestrians cross it, in the network's units.
struct DrawnCrossing {
    double medianWidth = 0; // between the two directions at the node
    double wholeLength = 0; // in one go
    // to the median and on: the traffic that arrives, then the traffic that departs
    double nearLength = 0, farLength = 0;
    int farThroughLanes = 0; // that depart and go straight on at the next node
};

// What one network needs from above. Silent by default, so that a network can be read, copied and
// computed without a window; the main program installs its own for the network that it shows.
class INetworkHost {
public:
    virtual ~INetworkHost() = default;

    virtual void Log(const std::string& category, const std::string& text);
    virtual void Status(const std::string& /*text*/) {} // empty: clear the line
    virtual void Busy(bool /*busy*/) {}                 // the hourglass; calls nest
    virtual void Warn(const std::string& text) { Log("File", text); }
    // A question that can be remembered under its key; true is "OK".
    virtual bool Ask(const std::string& /*key*/, const std::string& /*text*/) { return true; }
    // Before a save in a format that can't hold the pedestrians of two-way stops.
    enum class Compatibility { PrintReports, Save, Cancel };
    virtual Compatibility AskCompatibility(const std::string& /*title*/,
                                           const std::string& /*text*/) {
        return Compatibility::Save;
    }
    virtual void PrintPedestrianReports() {}

    // The network that the editor shows: it alone has undo, recovery and views.
    virtual bool IsLoaded(const TCNetwork&) const { return false; }
    virtual void FreeViews() {}
    virtual int CurrentApproach() const { return 0; } // 0: the node itself

    virtual void FetchMapTiles(TCNetwork&) {} // of the regions that a file has brought
    // After the network's file and its side settings were written: what the map keeps beside it
    virtual void NetworkSaved(const std::filesystem::path& /*file*/) {}
};

INetworkHost& SilentHost();
