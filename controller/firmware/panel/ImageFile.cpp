#include "panel/ImageFile.h"
#include "SafeFileWriter.h"

namespace firmware {
namespace {

constexpr const char* kImageFile = "imagedump.dat";

ImageStamp StampOf(const ImageForm& form, ConstBytes image) {
    uint32_t sum = 2166136261; // FNV-1a
    for (const ConstBytes part :
         {image.first(form.stamp), image.subspan(form.stamp + sizeof(ImageStamp))})
        for (const uint8_t byte : part) sum = uint32_t(uint64_t(sum ^ byte) * 16777619);
    return {form.layout, sum};
}

} // namespace

bool WriteImageFile(const ImageForm& form, Bytes state) {
    const ImageStamp stamp = StampOf(form, state);
    std::memcpy(&state[form.stamp], &stamp, sizeof stamp);
    return ReplaceFile(kImageFile, {reinterpret_cast<const char*>(state.data()), state.size()})
        .empty();
}

std::string ReadImageFile(const ImageForm& form) {
    std::string image = ReadWholeFile(kImageFile);
    if (image.size() != form.size) return {};
    const ImageStamp stamp =
        StampOf(form, {reinterpret_cast<const uint8_t*>(image.data()), image.size()});
    if (std::memcmp(&image[form.stamp], &stamp, sizeof stamp) != 0) return {};
    return image;
}

} // namespace firmware
