#pragma once
#include "FirmwareBasics.h"
#include <string>

// "imagedump.dat" in the working folder: the bytes of a unit's whole state, nothing else.
namespace firmware {

// Lies in the state, and tells an image of this firmware from any other file of its size.
struct ImageStamp {
    Le32 imageLayout, imageChecksum;
};
struct ImageForm {
    size_t size;
    Place stamp;
    uint32_t layout; // a number that changes when members of the state move
};

bool WriteImageFile(const ImageForm& form, Bytes state); // the old file stays when it fails
std::string ReadImageFile(const ImageForm& form);        // empty: missing, damaged or foreign

} // namespace firmware
