#include "LanePictures.h"
#include "RecordingPaintDevice.h"
#include <gtest/gtest.h>

namespace {

// Which symbols a cell is made of, from right to left, told by where in the strip they were taken.
class SymbolDevice : public RecordingPaintDevice {
public:
    explicit SymbolDevice(const PictureView& s) : strip(s) {}
    void StretchPicture(const DeviceRect& target, const PictureView& picture) override {
        const int left = static_cast<int>((picture.pixels - strip.pixels) % strip.width);
        for (std::size_t i = 0; i < kLaneSymbols.size(); ++i)
            if (kLaneSymbols[i].left == left) symbols.push_back(static_cast<int>(i));
        boxes.push_back(target);
    }
    const PictureView& strip;
    std::vector<int> symbols;
    std::vector<DeviceRect> boxes;
};

} // namespace

TEST(LanePictures, ShowEachLaneFromTheRight) {
    const std::vector<uint32_t> pixels(184 * 32);
    const PictureView strip{pixels.data(), 184, 32, 184 * 4};
    const struct {
        DirectionEnum movement;
        int lanes;
        bool sharedRight, sharedLeft;
        std::vector<int> symbols;
    } cases[] = {
        {LN_THRU, 2, false, true, {1, 3}},     {LN_THRU, 1, true, true, {5}},
        {LN_LEFT_TURN, 7, false, false, {17}}, {LN_RIGHT_TURN, 4, false, true, {8, 8, 8, 15}},
        {LN_THRU, 6, true, true, {4, 16, 3}},  {LN_U_TURN, 1, true, false, {12}},
        {LN_NONE, 2, false, false, {}}};
    for (const auto& c : cases) {
        SymbolDevice device(strip);
        DrawLanePictureCell(device, 100, 5, strip, true, c.movement, c.lanes, c.sharedRight,
                            c.sharedLeft);
        EXPECT_EQ(device.symbols, c.symbols) << int(c.movement) << " " << c.lanes;
        if (c.movement == LN_THRU && c.lanes == 2) {
            EXPECT_EQ(device.boxes[0], (DeviceRect{92, 5, 100, 21}));
            EXPECT_EQ(device.boxes[1], (DeviceRect{81, 5, 91, 21}));
        }
    }
}
