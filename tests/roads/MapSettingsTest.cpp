#include "IniFile.h"
#include "PonNetworkTerrain.h"
#include "TemporaryFolder.h"
#include <gtest/gtest.h>

TEST(MapSettingsFile, KeepsTheLookOfANetworkAndTheSizesOfEitherUnit) {
    const TemporaryFolder folder;
    const std::filesystem::path name = folder / "Grid.pon";
    TCNetwork net;
    net.mIsMetric = false;
    net.NetworkFileName = name;
    SIM_NetworkTerrain terrain(net);
    terrain.settings.sizes[miStopBars] = 45;
    terrain.settings.colours[1][miCurbLine] = 0x123456;
    terrain.settings.vehicleColours[0][12] = 0xABCDEF;
    terrain.settings.anchorPoint = {-1200, 3400};
    terrain.settings.visible[miDetectors] = false;
    terrain.SaveMapSettings(name);
    EXPECT_FALSE(terrain.settings.dirty);

    IniFile file(folder / "Grid.sim");
    EXPECT_EQ(file.ReadInteger("QLMap60", "Size5"), 45);
    EXPECT_EQ(file.ReadInteger("QLMap60", "Color6_1x3"), 0x123456);
    EXPECT_FALSE(file.ValueExists("QLMap60", "BingAnchorLatitude")) << "not set";
    file.WriteInteger("QLMap60", "IntRad", 70000);
    file.WriteInteger("QLMap60", "Color6_0x4", -99);

    SIM_NetworkTerrain other(net);
    other.LoadMapSettingsFromINI();
    EXPECT_EQ(other.settings.sizes[miStopBars], 45);
    EXPECT_EQ(other.settings.vehicleColours[0][12], 0xABCDEF);
    EXPECT_EQ(other.settings.anchorPoint, (PointInfo2D{-1200, 3400}));
    EXPECT_FALSE(other.settings.visible[miDetectors]);
    EXPECT_EQ(other.settings.radius, 40) << "beyond 16 bits";
    EXPECT_EQ(other.settings.colours[0][miCenterLine], 0x0DACFE) << "-99 is none";
    net.mIsMetric = true;
    other.LoadMapSettingsFromINI();
    EXPECT_EQ(other.settings.sizes[miStopBars], 90);

    other.SaveMapSettings(folder / "Copy.pon");
    EXPECT_TRUE(IniFile(folder / "Copy.sim").SectionExists("QLMap60"))
        << "a new name keeps the look";
}

TEST(MapSettingsFile, ATemplateOfAFormerVersionKeepsItsLook) {
    const TemporaryFolder folder;
    PutFile(folder / "Elm.sim", "[QLMap60]\nColor6_0x3=1193046\n");
    TCNetwork net;
    net.NetworkFileName = folder / "Elm.tf";
    SIM_NetworkTerrain terrain(net);
    terrain.LoadMapSettingsFromINI();
    EXPECT_EQ(terrain.settings.colours[0][miCurbLine], 0x123456);
}

TEST(MapSettings, ConvertTheirSizesWithHalvesToEven) {
    MapSettings settings;
    settings.sizes[miLaneDividers] = 5;
    settings.sizes[miCurbLine] = 3;
    settings.ConvertUnits(2.5);
    EXPECT_EQ(settings.sizes[miLaneDividers], 12);
    EXPECT_EQ(settings.sizes[miCurbLine], 8);
    EXPECT_EQ(settings.radius, 100);
}

TEST(MapSettings, ANetworkWithoutItsOwnLooksLikeANewOne) {
    const TemporaryFolder folder;
    TCNetwork::NetDefaultsIniFile().WriteInteger("QLMap60", "Color6_0x0", 0x654321);
    TCNetwork net;
    SIM_NetworkTerrain terrain(net);
    for (const char* name : {"", "Mailed.pon"}) {
        net.NetworkFileName = *name ? folder / name : std::filesystem::path();
        terrain.settings = MapSettings();
        terrain.LoadMapSettingsFromINI();
        EXPECT_EQ(terrain.settings.colours[0][miBackground], 0x654321) << name;
        EXPECT_TRUE(terrain.settings.dirty) << name;
    }
}

TEST(MapSettingsFile, TwoWindowsOfANetworkKeepEachOthersChanges) {
    const TemporaryFolder folder;
    TCNetwork net;
    net.NetworkFileName = folder / "Grid.pon";
    SIM_NetworkTerrain editor(net), simulation(net);
    editor.SaveMapSettings(net.NetworkFileName);
    for (SIM_NetworkTerrain* terrain : {&editor, &simulation}) terrain->LoadMapSettingsFromINI();
    editor.settings.colours[0][miCurbLine] = 0x123456;
    simulation.settings.vehicleColours[0][3] = 0xABCDEF;
    for (SIM_NetworkTerrain* terrain : {&editor, &simulation, &editor}) {
        terrain->settings.dirty = true;
        terrain->SaveMapSettings(net.NetworkFileName);
    }

    SIM_NetworkTerrain next(net);
    next.LoadMapSettingsFromINI();
    EXPECT_EQ(next.settings.colours[0][miCurbLine], 0x123456);
    EXPECT_EQ(next.settings.vehicleColours[0][3], 0xABCDEF);
}
