#include "io/PinMaps.h"

namespace caldrin {
namespace {

// Function codes, in groups of eight pins.
// clang-format off
constexpr uint16_t kInputs1Default[64] = {
      2,  16,   8,  22,   3,  17,   9,  23,    6,  20,  12,  26, 198, 199, 181,   0,
     15,   1,  21,   7,  27,  13,  28,  14,    0,   0,   0,   0,   4,  18,  10,  24,
    130, 134, 132, 136, 200, 201, 202, 203,    0,   5,  19,  11,  25, 178, 208, 207,
    192, 193, 194, 195, 196, 197,   0,   0,    0,   0,   0,   0,   0,   0,   0,   0,
};
constexpr uint16_t kInputs1Mode2[64] = {
      1,   2,   3,   4,   5,   6,   7,   8,    9,  10,  11,  12,  13,  14,  15,  16,
     17,  18, 198, 199, 200, 201, 202, 203,    0,   0,   0,   0,   0,   0, 229, 228,
    130, 132, 134, 136,   0,   0,   0,   0,    0,   0,   0,   0,   0,   0,   0,   0,
      0,   0,   0,   0,   0,   0,   0,   0,    0,   0,   0,   0,   0,   0,   0,   0,
};
constexpr uint16_t kInputs1Mode3[64] = {
      1,   2,   3,   4,   5,   6,   7,   8,    9,  10,   0, 169, 198, 199, 227, 226,
      0,  11,  12,  13,  14,  15,  16,  17,    0,   0,   0,   0,  18,   0, 179,   0,
    181,   0, 178, 191, 200, 201, 202, 203,  130, 134, 132, 136,   0,   0, 208, 207,
      0,   0,   0,   0,   0,   0,   0,   0,    0,   0,   0,   0,   0,   0,   0,   0,
};
constexpr uint16_t kInputs1Mode4[64] = {
      1,   2,   3,   4,   5,   6,   7,   8,    9,  10,  11,  12,  13,  14,  15,  16,
    130, 132, 134, 136,  17,  18,  19,  20,    0,   0,   0,   0,   0, 208, 207,   0,
    200, 201, 202, 203,   0,   0,   0,   0,    0,   0,   0,   0,   0,   0,   0,   0,
      0,   0,   0,   0,   0,   0,   0,   0,    0,   0,   0,   0,   0,   0,   0,   0,
};
constexpr uint16_t kInputs1Mode7[64] = {
      1,   3,   5,   6,   2,   4,   7,   8,    0,   0,   0,   0,   0,   0,   0,   0,
      0,   0,   0,   0,   0,   0,   0,   0,    0,   0,   0,   0,   1,   3,   5,   6,
    234, 230, 235, 231, 236, 232, 237, 233,  179,   2,   4,   7,   8,   0, 208, 207,
      0,   0,   0,   0,   0,   0,   0,   0,    0,   0,   0,   0,   0,   0,   0,   0,
};
constexpr uint16_t kInputs1Mode8[64] = {
      2,   6,   4,   8,  10,  12,  14,  16,   18,  22,  20,  24, 198, 199, 181,   0,
      5,   1,   7,   3, 133, 129, 135, 131,  188, 191,   0,   0,  26,  30,  28,  32,
    130, 134, 132, 136, 200, 201, 202, 203,    0,  34,  38,  36,  40, 178, 208, 207,
    138, 140, 142, 144, 161, 163, 166, 168,  169, 171, 174, 176, 137, 139, 141, 143,
};

constexpr uint16_t kInputs2Default[72] = {
      1,   2,   3,   4,   5,   6,   7,   8,  129, 130, 131, 132, 133, 134, 135, 136,
    137, 138, 139, 140, 141, 142, 143, 144,  145, 146, 147, 148, 149, 150, 151, 152,
    153, 154, 155, 156, 157, 158, 159, 160,  161, 162, 163, 164, 165, 166, 167, 168,
    169, 170, 171, 172, 173, 174, 175, 176,  177, 178, 179, 180, 181, 182, 183, 184,
    185, 186, 187, 188,   0,   0,   0,   0,
};
constexpr uint16_t kInputs2Mode7[72] = {
      1,   2,   3,   4,   5,   6,   7,   8,  230, 231, 232, 233, 234, 235, 236, 237,
    137, 138, 139, 140, 141, 142, 143, 144,  145, 146, 147, 148, 149, 150, 151, 152,
    153, 154, 155, 156, 157, 158, 159, 160,  161, 162, 163, 164, 165, 166, 167, 168,
    169, 170, 171, 172, 173, 174, 175, 176,  177, 178, 179, 180, 181, 182, 183, 184,
    185, 186, 187, 188,   0,   0,   0,   0,
};

constexpr uint16_t kInputsDDefault[48] = {
      9,  10,  11,  12,  13,  14,  15,  16,   17,  18,  19,  20,  21,  22,  23,  24,
      0,   0,   0,   0,   0, 190,   0,   0,  192, 193, 194, 195, 196, 191,   0,   0,
      0,   0,   0,   0,   0,   0,   0,   0,  198, 199, 200, 201, 202, 203,   0,   0,
};
constexpr uint16_t kInputsDMode6[48] = {
      0,  15,  17,  18,  19,  20,  21,  22,   23,  24,   0, 208, 195,   0,   0,   9,
     10,  11,  12,  13,  14, 193,   0, 198,  199, 200, 201,   0,   0,   0,   0,  16,
      0,   0,   0,   0, 194,   0,   0,   0,    0,   0,   0, 192,   0, 196,   0,   0,
};
constexpr uint16_t kInputsDMode7[48] = {
      9,  10,  11,  12,  13,  14,  15,  16,   17,  18,  19,  20,  21,  22,  23,  24,
     25,  26,  27,  28,  29, 190,  30,  31,  193, 194,  32,  33,  34,  35,  36,  37,
     38,  39,  40,   0,   0,   0,   0,   0,  198,   0, 200, 201, 202, 203,   0,   0,
};
constexpr uint16_t kInputsDMode9[48] = {
      9,  10,  11,  12,  13,  14,  15,  16,   17,  18,  19,  20,  21,  22,  23,  24,
     25,  26,  27,  28,  29,  30,  31,  32,   33,  34,  35,  36,  37,  38,  39,  40,
     41,  42,  43,  44,  45,  46,  47,  48,   49,  50,  51,  52,  53,  54,  55,  56,
};

constexpr uint16_t kInputs219[72] = {
      2, 167, 130, 129, 138, 164, 137, 161,  162, 163, 180, 177, 181, 167, 178, 168,
    179, 186, 188, 166, 165, 145, 146,   1,  173, 152, 153, 174, 149, 151, 154, 132,
    147, 155, 131, 139,   3, 140, 148, 132,  144, 159, 136,   7, 135, 158, 134, 142,
    168, 143, 171, 172, 170,   8, 169, 160,  185, 156,   4,   6, 157, 133, 141,   5,
    182, 183, 184, 199, 201, 202, 203,   0,
};

constexpr uint16_t kInputsD219Mode1[40] = {
    192, 193, 194, 195, 203, 196,   0,   0,  225, 226, 227,   0,   0,   0,   0,   0,
    198, 199, 200, 201, 202,   0, 191, 190,    0,   0,   0,   0,   0,   0,   0,   0,
    197,   0,   0,   0,   0,   0,   0,   0,
};
constexpr uint16_t kInputsD219Mode2[40] = {
      0,  13,  10,  11, 193,  12, 203, 202,    0,  18,  20, 199,  19,   0, 190, 198,
      0,   0,  22, 191,  21,  24,  17,  23,    0,  15,  16, 192,  14,   9, 200,   0,
      0,   0,   0, 194, 195, 196,   0, 201,
};

constexpr uint16_t kOutputs1Default[64] = {
     14,  62,   4,  28,  52,   3,  27,  51,   13,  61,   2,  26,  50,   1,  25,  49,
     16,  64,   8,  32,  56,   7,  31,  55,   15,  63,   6,  30,  54,   5,  29,  53,
     37,  39,  38,  40,  42,  41,   0, 114,   18,  66,  12,  36,  60,  11,  35,  59,
     17,  65,  10,  34,  58,   9,  33,  57,    0,   0,   0,   0,   0,   0,   0,   0,
};
constexpr uint16_t kOutputs1Mode2[64] = {
      1,  49,   2,  26,  50,   3,  27,  51,    4,  52,   5,  29,  53,   6,  30,  54,
      7,  55,   8,  32,  56,   9,  33,  57,   10,  58,  11,  35,  59,  12,  36,  60,
     28,  34,  25,  31,   0,   0,   0, 114,    0,   0,  13,  37,  61,  14,  38,  62,
      0,   0,   0,   0,   0,   0,   0,   0,    0,   0,   0,   0,   0,   0,   0,   0,
};
constexpr uint16_t kOutputs1Mode3[64] = {
     14,  62,   4,  28,  52,   3,  27,  51,   13,  61,   2,  26,  50,   1,  25,  49,
     16,  64,   8,  32,  56,   7,  31,  55,   15,  63,   6,  30,  54,   5,  29,  53,
      0,   0,   0, 103,   0,   0,   0, 114,    0,   0,  12,  36,  60,  11,  35,  59,
      0,   0,  10,  34,  58,   9,  33,  57,    0,   0,   0,   0,   0,   0,   0,   0,
};
constexpr uint16_t kOutputs1Mode4[64] = {
      1,  49,   2,  26,  50,   3,  27,  51,    4,  52,   5,  29,  53,   6,  30,  54,
      7,  55,   8,  32,  56,   9,  33,  57,   10,  58,  11,  35,  59,  12,  36,  60,
     28,  34,  25,  31,  40,  39,   0, 114,   15,  63,  13,  37,  61,  14,  38,  62,
     16,  64,   0,   0,   0,   0,   0,   0,    0,   0,   0,   0,   0,   0,   0,   0,
};
constexpr uint16_t kOutputs1Mode7[64] = {
      0,   0,   0,   0,   0,   0,   0,   0,    0,   0, 232, 233,   0, 230, 231,   0,
      0,   0,   0,   0,   0,   0,   0,   0,    0,   0,   0,   0,   0,   0,   0,   0,
      0,   0,   0,   0,   0,   0,   0, 114,    0,   0,   0,   0,   0,   0,   0,   0,
      0,   0,   0,   0,   0,   0,   0,   0,    0,   0,   0,   0,   0,   0,   0,   0,
};
constexpr uint16_t kOutputs1Mode8[64] = {
     14,  62,   4,  28,  52,   3,  27,  51,   13,  61,   2,  26,  50,   1,  25,  49,
     16,  64,   8,  32,  56,   7,  31,  55,   15,  63,   6,  30,  54,   5,  29,  53,
    140, 141, 142, 143,   0, 101,   0, 114,    0,   0,  12,  36,  60,  11,  35,  59,
      0,   0,  10,  34,  58,   9,  33,  57,  103,   0,   0, 128,   0, 137,   0,   0,
};

constexpr uint16_t kOutputs2Default[94] = {
      1,   2,   3,   4,   5,   6,   7,   8,   25,  26,  27,  28,  29,  30,  31,  32,
     49,  50,  51,  52,  53,  54,  55,  56,   17,  13,  18,  14,  19,  15,  20,  16,
     41,  37,  42,  38,  43,  39,  44,  40,   65,  61,  66,  62,  67,  63,  68,  64,
     73,  74,  75,  76,  77,  78,  79,  80,   81,  82,  83,  84,  85,  86,  87,  88,
     89,  90,  91,  92,  93,  94,  95,  96,   57,  33,   9,  58,  34,  10, 111, 112,
     59,  35,  11,  60,  36,  12, 113,   0,   97,  98,  99, 100, 101, 102,
};
constexpr uint16_t kOutputs2Mode7[94] = {
    230, 231, 232, 233,   5,   6,   7,   8,   25,  26,  27,  28,  29,  30,  31,  32,
     49,  50,  51,  52,  53,  54,  55,  56,   17,  13,  18,  14,  19,  15,  20,  16,
     41,  37,  42,  38,  43,  39,  44,  40,   65,  61,  66,  62,  67,  63,  68,  64,
     73,  74,  75,  76,  77,  78,  79,  80,   81,  82,  83,  84,  85,  86,  87,  88,
     89,  90,  91,  92,  93,  94,  95,  96,   57,  33,   9,  58,  34,  10, 111, 112,
     59,  35,  11,  60,  36,  12, 113,   0,   97,  98,  99, 100, 101, 102,
};

constexpr uint16_t kOutputsDDefault[11] = {
    137,   0,   0, 103, 104, 105, 106, 107,  108, 109, 110,
};
constexpr uint16_t kOutputsDMode6[11] = {
      0,   0, 103, 104, 105, 106, 107, 108,  109, 110,   0,
};
constexpr uint16_t kOutputsDMode7[11] = {
    119, 120, 121, 103, 104, 105, 106,   0,    0, 116, 118,
};

constexpr uint16_t kOutputs219[96] = {
     25,   2,  61,  59,   4,  84,  51,   1,   41,  74,  36,  28,  76,  42,  17,  26,
     90,  11,  52,  60,  66,  97,  65,  73,   10,  83,  92,  82, 113,  49, 112,  58,
     91,  38,  33, 111,  37,  99,  57,  27,   62,  81,   0,  50,  98,  34,  18,  14,
      9,   0,  13,  89,  35,   3,  12,  75,    0,  53,  86,  56,  93,  68,   5,  79,
      8,  94,  40,  30,  63,  32,  85,  88,    6,  39,  16,  77,  29,  31,  87, 100,
     78,  80,  55,  20, 102,  43,  96,   7,   44, 101,  67,  95,  54,  15,  64,  19,
};

constexpr uint16_t kOutputsD219Mode1[32] = {
      0,   0,   0,   0,   0,   0,   0,   0,  107, 103, 133, 108, 104, 134, 109, 105,
    121, 110, 106, 120,   0, 128, 118,   0,  124, 119,   0, 137, 116,   0,   0, 117,
};
constexpr uint16_t kOutputsD219Mode2[32] = {
      0,   0,   0,   0,   0,   0,   0,   0,    0, 116,   0,   0, 133,   0,   0, 120,
    103,   0, 121, 124,   0,   0,   0,   0,    0, 118,   0, 104, 116,   0, 134, 117,
};
// clang-format on

PinList InputListDConnector219(int dMode) {
    switch (dMode) {
    case 1: return kInputsD219Mode1;
    case 2: return kInputsD219Mode2;
    default: return {};
    }
}

PinList OutputListDConnector219(int dMode) {
    switch (dMode) {
    case 1: return kOutputsD219Mode1;
    case 2: return kOutputsD219Mode2;
    default: return {};
    }
}

// Pins beyond the list have no function.
template <class Codes> void Fill(std::span<uint16_t> pins, const Codes& codes, unsigned functions) {
    for (size_t pin = 0; pin < pins.size(); ++pin)
        pins[pin] = pin < std::size(codes) && codes[pin] < functions ? uint16_t(codes[pin]) : 0;
}

// The user's list, or the built-in one.
void Fill(std::span<uint16_t> pins, bool byUser, std::span<const Le16> users, PinList builtIn,
          unsigned functions) {
    byUser ? Fill(pins, users, functions) : Fill(pins, builtIn, functions);
}

// The D connector has the last pin of each of the first eight groups, and the last three of the
// others.
void BuildOutputMapType219(std::span<uint16_t> pins, PinList connector) {
    size_t fixed = 0, onConnector = 0;
    for (size_t pin = 0; pin < pins.size(); ++pin) {
        if (pin % 8 < (pin < 64 ? 7u : 5u))
            pins[pin] = kOutputs219[fixed++];
        else
            pins[pin] = connector.empty() ? 0 : connector[onConnector++];
    }
}

} // namespace

PinList InputListType1(int c1Mode) {
    switch (c1Mode) {
    case 2: return kInputs1Mode2;
    case 3: return kInputs1Mode3;
    case 4: return kInputs1Mode4;
    case 7: return kInputs1Mode7;
    case 8: return kInputs1Mode8;
    default: return kInputs1Default;
    }
}

PinList InputListType2(int c1Mode) {
    switch (c1Mode) {
    case 7: return kInputs2Mode7;
    default: return kInputs2Default;
    }
}

PinList InputListDConnector(int dMode) {
    switch (dMode) {
    case 6: return kInputsDMode6;
    case 7: return kInputsDMode7;
    case 9: return kInputsDMode9;
    default: return kInputsDDefault;
    }
}

PinList OutputListType1(int c1Mode) {
    switch (c1Mode) {
    case 2: return kOutputs1Mode2;
    case 3: return kOutputs1Mode3;
    case 4: return kOutputs1Mode4;
    case 7: return kOutputs1Mode7;
    case 8: return kOutputs1Mode8;
    default: return kOutputs1Default;
    }
}

PinList OutputListType2(int c1Mode) {
    switch (c1Mode) {
    case 7: return kOutputs2Mode7;
    default: return kOutputs2Default;
    }
}

PinList OutputListDConnector(int dMode) {
    switch (dMode) {
    case 6: return kOutputsDMode6;
    case 7: return kOutputsDMode7;
    default: return kOutputsDDefault;
    }
}

void BuildInputMapType1(Controller& c) {
    const int mode = c.db.ioModes.c1IoMode;
    c.work.io.ioMapRebuildRequest = 0;
    Fill(c.work.io.maps.inputType1, mode == kUserC1Mode, c.db.userMaps.userInputMapType1,
         InputListType1(mode), kInputFunctions);
}

void BuildInputMapType2(Controller& c) {
    const int mode = c.db.ioModes.c1IoMode, dMode = c.db.ioModes.dConnectorMapMode;
    const std::span pins = c.work.io.maps.inputType2;
    c.work.io.ioMapRebuildRequest = 0;
    Fill(pins.first(72), mode == kUserC1Mode, c.db.userMaps.userInputMapType2, InputListType2(mode),
         kInputFunctions);
    Fill(pins.subspan(72), dMode == kUserDMode, c.db.userMaps.userInputMapDConnector,
         dMode ? InputListDConnector(dMode) : PinList(), kInputFunctions);
}

void BuildInputMapType219(Controller& c) {
    const std::span pins = c.work.io.maps.inputType219;
    c.work.io.ioMapRebuildRequest = 0;
    Fill(pins.first(72), kInputs219, kInputFunctions);
    Fill(pins.subspan(72), InputListDConnector219(c.db.ioModes.dConnectorMapMode), kInputFunctions);
}

void BuildOutputMaps(Controller& c) {
    const int mode = c.db.ioModes.c1IoMode, dMode = c.db.ioModes.dConnectorMapMode;
    const UserIoMaps& users = c.db.userMaps;
    IoMaps& maps = c.work.io.maps;
    Fill(maps.outputType1, mode == kUserC1Mode, users.userOutputMapType1, OutputListType1(mode),
         kOutputFunctions);
    Fill(maps.outputType2, mode == kUserC1Mode, users.userOutputMapType2, OutputListType2(mode),
         kOutputFunctions);

    // its first entry is pin 88, whatever the mode; the others follow pin 94
    uint16_t connector[11];
    Fill(connector, dMode == kUserDMode, users.userOutputMapDConnector, OutputListDConnector(dMode),
         kOutputFunctions);
    maps.outputType2[88 - 1] = connector[0];
    if (dMode) std::copy(connector + 1, std::end(connector), maps.outputType2 + 94);
    BuildOutputMapType219(maps.outputType219, OutputListDConnector219(dMode));
}

void BuildIoMaps(Controller& c) {
    BuildInputMapType1(c);
    BuildInputMapType2(c);
    BuildInputMapType219(c);
    BuildOutputMaps(c);
}

} // namespace caldrin
