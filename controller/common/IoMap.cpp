#include "IoMap.h"
#include <fstream>

namespace {

template <class Image> bool ReadImage(const std::filesystem::path& name, Image& image) {
    image = {};
    std::ifstream file(name, std::ios::binary);
    file.read(reinterpret_cast<char*>(&image), sizeof image);
    return file.is_open() && !file.bad();
}

} // namespace

std::filesystem::path CardFileName(int node) {
    return std::to_string(node) + ".mmu";
}

bool ReadIoMapFile(IoMapFile& maps) {
    return ReadImage(kIoMapFileName, maps);
}

MmuCard ReadMmuCard(int node) {
    MmuCard card;
    ReadImage(CardFileName(node), card);
    return card;
}
