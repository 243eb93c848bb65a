#include "PonDXFColors.h"
#include "Arithmetic.h"
#include <algorithm>
#include <array>
#include <cstdlib>

namespace {

struct Channels {
    int red, green, blue;
    constexpr Colour Packed() const { return red | green << 8 | blue << 16; }
};

constexpr Channels fixedColours[] = {
    {255, 255, 255}, {255, 0, 0},   {255, 255, 0},   {0, 255, 0},     {0, 255, 255}, {0, 0, 255},
    {255, 0, 255},   {0, 0, 0},     {128, 128, 128}, {128, 0, 0},     {128, 128, 0}, {0, 128, 0},
    {0, 128, 128},   {0, 0, 128},   {128, 0, 128},   {192, 192, 192}, {0, 0, 0},     {0, 255, 255},
    {0, 224, 0},     {224, 224, 0}, {255, 128, 64},  {255, 0, 0},     {160, 0, 0},
};
constexpr Channels hues[] = {
    {255, 0, 0},   {255, 191, 0}, {255, 255, 0}, {191, 255, 0}, {0, 255, 0},   {0, 255, 191},
    {0, 255, 255}, {0, 191, 255}, {0, 0, 255},   {191, 0, 255}, {255, 0, 255}, {255, 0, 191},
};
constexpr int gradedRows = 20, gradedColumns = 1 + std::size(hues);

// Each hue comes in five brightnesses, each of them in four steps towards grey.
constexpr int Graded(int channel, int row) {
    const int grey = row % 4, brightness = row / 4 + 1;
    if (grey > 0) channel = MulDiv(channel, 4 - grey, 4) + MulDiv(128, grey, 4);
    if (brightness < 3) channel += MulDiv(255 - channel, 3 - brightness, 3);
    if (brightness > 3) channel -= MulDiv(channel, brightness - 3, 4);
    return channel;
}

constexpr auto DXFColorTable = [] {
    std::array<Colour, std::size(fixedColours) + gradedRows * gradedColumns> table{};
    std::size_t index = 0;
    for (const Channels& colour : fixedColours) table[index++] = colour.Packed();
    for (int row = 0; row < gradedRows; ++row) {
        const int grey = MulDiv(255, gradedRows - 1 - row, gradedRows - 1);
        table[index++] = Channels{grey, grey, grey}.Packed();
        for (const Channels& hue : hues)
            table[index++] =
                Channels{Graded(hue.red, row), Graded(hue.green, row), Graded(hue.blue, row)}
                    .Packed();
    }
    return table;
}();

int Distance(Colour a, Colour b) {
    int sum = 0;
    for (int shift = 0; shift <= 16; shift += 8)
        sum += std::abs((a >> shift & 0xFF) - (b >> shift & 0xFF));
    return sum;
}

} // namespace

Colour DXFColorToRGB(int index) {
    return index >= 0 && index < std::ssize(DXFColorTable) ? DXFColorTable[index]
                                                           : Channels{192, 192, 192}.Packed();
}

int RGBToDXFColor(Colour colour) {
    if (colour < 0) ThrowRangeError("colour");
    const auto nearest = std::ranges::min_element(
        DXFColorTable, {}, [&](Colour entry) { return Distance(entry, colour); });
    return static_cast<int>(nearest - DXFColorTable.begin());
}
