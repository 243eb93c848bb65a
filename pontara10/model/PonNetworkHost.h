#pragma once
#include <string>

class TCNetwork;

// What one network needs from above. Silent by default, so that a network can be read, copied and computed without a
// window; the main program installs its own for the network that it shows.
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
    virtual Compatibility AskCompatibility(const std::string& /*title*/, const std::string& /*text*/) {
        return Compatibility::Save;
    }
    virtual void PrintPedestrianReports() {}

    // The network that the editor shows: it alone has undo, recovery and views.
    virtual bool IsLoaded(const TCNetwork&) const { return false; }
    virtual void FreeViews() {}
    virtual int CurrentApproach() const { return 0; } // 0: the node itself

    // The drawn network, where there is one: an approach's link as it is drawn, in world units; -1 without a drawing.
    virtual int DrawnLinkLength(int /*node*/, int /*approach*/) const { return -1; }
    // After an object was replaced under its id.
    virtual void NodeReplaced(int /*node*/) {}
};

INetworkHost& SilentHost();
