// make_models FOLDER: the viewer's models, their catalogue and its textures.
#include "Mesh.h"
#include <iostream>
#include <QGuiApplication>

int main(int argc, char** argv) try {
    using namespace orvik::content;
    const QGuiApplication application(argc, argv); // for the fonts
    if (argc != 2) return 2;
    const std::filesystem::path folder = argv[1];
    create_directories(folder / "Textures");
    MakeTextures(folder / "Textures");
    Catalogue catalogue(folder);
    AddVehicles(catalogue);
    AddTownscape(catalogue);
    catalogue.Finish();
} catch (const std::exception& failure) {
    std::cerr << failure.what() << '\n';
    return 1;
}
