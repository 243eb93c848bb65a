#pragma once
#include "TileScheme.h"
#include <functional>
#include <optional>
#include <QNetworkAccessManager>

enum class Imagery { Aerial, Hybrid }; // the second with names of places and streets

// The services on the web that give map tiles, find places and tell where this computer is. Their
// addresses and the key are settings (docs/map-services.md); there are none at first. Every request
// is answered later and once, within a time limit, unless it is cancelled or the service ends. No
// message holds an address, since that holds the key.
class MapService {
public:
    struct Answer {
        QByteArray content;
        std::string error;      // for the user; empty when it went well
        bool isLacking = false; // the service works, but has no such tile
    };
    static constexpr const char* kNoAddress =
        "No address of a map tile service is set. Enter one as \"TileAddress\" in the section "
        "[MapService] of pontara10.ini.";

    ~MapService() { CancelAll(); }

    static bool HasTiles();
    // what is no picture is an error
    void FetchTile(const MapTile& tile, Imagery kind, std::function<void(const Answer&)> done);
    void FindPlace(const QString& text, const SIM_LatLon& near,
                   std::function<void(std::optional<SIM_LatLon>)> done);
    void FindOwnCity(std::function<void(const QString& cityAndCountry)> done); // empty: not known
    void CancelAll();

private:
    void Get(QString address, std::function<void(const Answer&)> done);

    QNetworkAccessManager web; // goes through the system's proxy
};
