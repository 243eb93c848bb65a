#include "ModelManager.h"
#include "OtherProgramFolder.h"
#include "RecordingWriter.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include <gmock/gmock.h>
#include <QImageReader>
#include <random>

namespace orvik {
using records::Raw;

static std::string Chunk(uint16_t id, const std::string& data) {
    return Raw(id) + Raw(uint32_t(data.size() + 6)) + data;
}

// 40 wide, 10 high and 20 deep once y points up
static std::string Triangle(uint16_t lastCorner = 2, const std::string& behind = "") {
    using namespace std::string_literals;
    const std::string colours = Chunk(0xA010, Chunk(0x11, "\1\2\3")) +
                                Chunk(0xA020, Chunk(0x11, "\xC8\x64\x32") + Chunk(0x12, "\n\n\n"));
    const std::string vertices =
        Raw(uint16_t{3}) + Raw(std::array<float, 9>{1, 2, 3, 41, 2, 3, 1, 22, 13});
    const std::string faces =
        Raw(std::array<uint16_t, 5>{1, 0, 1, lastCorner, 0}) + Chunk(0x4130, "m\0\1\0\0\0"s);
    return Chunk(
        0x4D4D, Chunk(0x3D3D, Chunk(0xAFFF, Chunk(0xA000, "m\0"s) + colours) +
                                  Chunk(0x4000, "o\0"s + Chunk(0x4100, Chunk(0x4110, vertices) +
                                                                           Chunk(0x4120, faces)))) +
                    behind);
}

struct Models : testing::Test {
    Models() { gMetricRecording = false; }
    bool Load(const std::string& bytes) {
        PutFile(folder / "m.3ds", bytes);
        return reader.Load(folder / "m.3ds");
    }
    TemporaryFolder folder;
    ModelManager catalogue;
    Obj3DS reader{catalogue.textures};
};

TEST_F(Models, ReadsGeometryAndTheFirstDiffuseColour) {
    // a last chunk that would not move the walk on
    ASSERT_TRUE(Load(Triangle(2, Raw(uint16_t{0x4000}) + Raw(0))));
    EXPECT_EQ(reader.meshes.at(0).vertices.at(0), (GLVector{1, 3, -2}));
    EXPECT_EQ(reader.meshes.at(0).groups.at(0).material, 0);
    EXPECT_EQ(reader.materials.at(0).diffuse, (Rgb{200, 100, 50}));
    EXPECT_FALSE(Load(Triangle(3)));
    EXPECT_FALSE(Load(Triangle() + ' '));
}

TEST_F(Models, SurvivesAnyDamage) {
    std::minstd_rand random(1);
    for (int round = 0; round < 600; ++round) {
        std::string bytes = Triangle();
        for (int hit = 0; hit < 3; ++hit) bytes[6 + random() % (bytes.size() - 6)] = char(random());
        if (Load(bytes)) EXPECT_TRUE(std::isfinite(reader.GetBounds().maximum.Length()));
    }
}

TEST_F(Models, AreFittedToTheirSizes) {
    PutFile(folder / "m.3ds", Triangle());
    PutFile(folder / "a.mod", "# sizes\r\ntype=building,file=M.3DS,xsize=100\r\n");
    catalogue.ReadCatalogueFile(folder / "a.mod");
    Model& building = *catalogue.GetModel(0);
    ASSERT_TRUE(building.EnsureLoaded());
    EXPECT_EQ(building.scale, (GLVector{2.5, 1, 1}));
    EXPECT_EQ(building.size, (GLVector{100, 10, 20}));

    gModelManagerMap.SetDocumentFolder(folder.path);
    Model& custom = catalogue.GetOrAddCustomModel("C:\\elsewhere\\m.3ds", {});
    ASSERT_TRUE(custom.EnsureLoaded());
    EXPECT_EQ(custom.size, (GLVector{200, 50, 100}));
    EXPECT_EQ(custom.offset, (GLVector{-105, -15, 60}));
}

TEST_F(Models, VehiclesTakeTurnsAndBorrow) {
    for (const char* name : {"a", "b", "bus"}) PutFile(folder / name, Triangle());
    PutFile(folder / "a.mod",
            "type=vehicle,vehtype=car1,file=a\ntype=vehicle,vehtype=car1,file=gone\n"
            "type=vehicle,vehtype=car1,file=b\ntype=vehicle,vehtype=bus,file=bus\n");
    catalogue.ReadCatalogueFile(folder / "a.mod");
    std::string handedOut;
    for (const int vehicleClass : {0, 0, 0, 3, 1, -1, 200})
        handedOut += catalogue.GetVehicleModel(vehicleClass)->file + ' ';
    EXPECT_EQ(handedOut, "a b a bus b a b ");
}

TEST_F(Models, EveryModelOfTheSuiteLoads) {
    catalogue.onUnreadable = [](const auto& file) { ADD_FAILURE() << file; };
    catalogue.ReadCatalogueFile(BuiltProgramsFolder() / "models/standard.mod");
    ASSERT_GT(catalogue.GetModelCount(), 40);
    for (int index = 0; Model* model = catalogue.GetModel(index); ++index) model->EnsureLoaded();
}

// Who starts the program in a folder with films sees vehicles all the same.
TEST_F(Models, AFilmIsNoCatalogue) {
    using namespace std::string_literals;
    PutFile(folder / "MOV001.MOD", "\0\0\1\xBA\x44\nfile=a.3ds"s);
    PutFile(folder / "plan.mod", "var lanes >= 0;\nminimize delay: lanes;\n");
    const std::filesystem::path former = std::filesystem::current_path();
    current_path(folder.path);
    const OtherProgramFolder program(BuiltProgramsFolder());
    catalogue.EnsureLoaded();
    current_path(former);
    EXPECT_EQ(catalogue.GetModelsFolder(), BuiltProgramsFolder() / "models");
    EXPECT_TRUE(catalogue.GetVehicleModel(0));
}

TEST_F(Models, TexturesAreSizedInPowersOfTwoAndDamagedOnesRefused) {
    const auto targa = [](char type, char bits, std::size_t bytes) {
        return std::string{0, 0, type} + std::string(9, 0) + Raw(std::array<uint16_t, 2>{300, 3}) +
               bits + '\0' + std::string(bytes, 'x');
    };
    for (const auto& [bytes, size] : {std::pair{targa(2, 24, 2700), QSize(256, 4)},
                                      {targa(2, 32, 2700), {0, 0}},
                                      {targa(10, 24, 2700), {0, 0}},
                                      {targa(2, 16, 2700), {0, 0}}}) {
        PutFile(folder / "t.TGA", bytes);
        GLTexture texture;
        EXPECT_EQ(texture.LoadFile(folder / "t.TGA"), !size.isEmpty());
        EXPECT_EQ(texture.Size(), size);
    }
}

TEST(Textures, APhotoIsNotRefusedForTheToolkitsOwnLimit) {
    TemporaryFolder folder;
    QImage photo(1500, 700, QImage::Format_RGB32);
    photo.fill(Qt::gray);
    photo.save(QString::fromStdString(folder / "photo.jpg"));
    // megabytes; it stands for the default, which an aerial photo exceeds
    QImageReader::setAllocationLimit(1);
    GLTexture texture;
    ASSERT_TRUE(texture.LoadFile(folder / "photo.jpg"));
    EXPECT_EQ(texture.Size(), QSize(2048, 512));
}

} // namespace orvik
