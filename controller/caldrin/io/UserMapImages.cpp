#include "io/UserMapImages.h"
#include "io/PinMaps.h"

namespace caldrin {
namespace {

constexpr int kAutoMode = 0, kMode7 = 8, kTeesMode = 4, kVmsMode = 6, kFortyDetectorMode = 7;

// clang-format off
constexpr uint16_t kBiuInputs[4][40] = { // 0: a spare pin
    {  0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0, 198, 199, 185, 186, 211, 210, 181,
     178, 180, 177, 209, 162, 170, 166, 174, 161, 169, 168, 188, 129, 130, 131, 132},
    {  0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0, 200, 201, 202, 203, 176,
       0,   0,   0,   0, 163, 171, 208, 206, 192, 193, 190, 187, 133, 134, 135, 136},
    {  0,   0,   0,   0,   0,   0, 164, 172, 167, 175, 165, 173, 212, 213, 214, 215, 153, 154, 155, 156,
     157, 158, 159, 160, 137, 138, 139, 140, 141, 142, 143, 144, 216, 217, 218, 219},
    {  0,   0,   0,   0,   0,   0,   0,   0,   0, 220, 221, 222, 223, 224,   0,   0,   0,   0,   0,   0,
       0,   0,   0,   0, 145, 146, 147, 148, 149, 150, 151, 152, 225, 226, 227}};
constexpr uint16_t kSoloBiuInputs[40] =
    {  0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0,   0, 198, 199, 206, 191, 211, 210, 181,
     178, 190, 177, 209, 162, 170, 192, 193, 194, 195, 196, 197, 129, 130, 131, 132};
constexpr uint16_t kBiuOutputs[4][40] = {
    {  1,  25,  49,   2,  26,  50,   3,  27,  51,   4,  28,  52,   5,  29,  53,   6,  30,  54,   7,  31,  55,   8,  32,  56,
     122, 123, 116, 117},
    {  9,  33,  57,  10,  34,  58,  11,  35,  59,  12,  36,  60,  13,  37,  61,  14,  38,  62,  15,  39,  63,  16,  40,  64,
     127, 128, 118, 119, 120, 121},
    {129, 130, 131, 132, 133, 134, 135, 136, 103, 104, 105, 106,   0,   0,   0,   0,  97,  98,  99, 100, 101, 102},
    { 89,  90,  91,  92,  93,  94,  95,  96,  81,  82,  83,  84,  85,  86,  87,   0,  88,  73,  74,  75,  76,  77,  78,  79,  80}};
constexpr uint16_t kFurtherChannelOutputs[40] =
    { 17,  41,  65,  18,  42,  66,  19,  43,  67,  20,  44,  68,  21,  45,  69,   0,  22,  46,  70,  23,  47,  71,  24,  48,  72};
// clang-format on

void Take(std::span<Le16> map, PinList functions, uint16_t spare) {
    for (size_t pin = 0; pin < map.size(); ++pin)
        map[pin] = functions[pin] ? functions[pin] : spare;
}

} // namespace

bool InitAbcMaps(ControllerDatabase& db, int c1IoMode) {
    if (c1IoMode != kAutoMode && c1IoMode != kMode7) return false;
    Take(db.userMaps.userInputMapType2, InputListType2(kAutoMode), kUnusedInput);
    Take(db.userMaps.userOutputMapType2, OutputListType2(kAutoMode), kOutNotUsed);
    return true;
}

bool InitDConnectorMaps(ControllerDatabase& db, int dConnectorMapMode) {
    const int mode = dConnectorMapMode == kMode7 ? kTeesMode : dConnectorMapMode;
    if (mode != kTeesMode && mode != kVmsMode && mode != kFortyDetectorMode) return false;
    Take(db.userMaps.userInputMapDConnector, InputListDConnector(mode), kUnusedInput);
    Take(db.userMaps.userOutputMapDConnector, OutputListDConnector(mode), kOutNotUsed);
    return true;
}

bool InitFio2aMaps(ControllerDatabase& db, int c1IoMode) {
    if (c1IoMode < 1 || c1IoMode == 5 || c1IoMode == 6 || c1IoMode > kMode7) return false;
    Take(db.userMaps.userInputMapType1, InputListType1(c1IoMode), kUnusedInput);
    Take(db.userMaps.userOutputMapType1, OutputListType1(c1IoMode), kOutNotUsed);
    return true;
}

bool InitBiuMaps(ControllerDatabase& db, int biuMapSet) {
    if (biuMapSet < kDefaultBius || biuMapSet > kTwentyFourChannels) return false;
    for (int unit = 0; unit < 4; ++unit) {
        Take(db.biuMap[unit].input, kBiuInputs[unit], kUnusedInput);
        Take(db.biuMap[unit].output, kBiuOutputs[unit], kOutNotUsed);
    }
    if (biuMapSet == kSoloBiu) Take(db.biuMap[0].input, kSoloBiuInputs, kUnusedInput);
    if (biuMapSet == kTwentyFourChannels)
        Take(db.biuMap[3].output, kFurtherChannelOutputs, kOutNotUsed);
    return true;
}

} // namespace caldrin
