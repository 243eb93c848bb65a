#pragma once
#include <filesystem>

// Work on whole files of pictures. What goes wrong is logged.

// in place; a failure leaves the file as it was
void CompressJpeg(const std::filesystem::path& file);

// Has the outside decoder write a JPEG picture and its world file beside a ".sid" file. Windows
// stay alive meanwhile, and one of them may set `cancelled`. False: there is no decoder.
bool ConvertSidFile(const std::filesystem::path& file,
                    double unitsPerPixel /* 0: the decoder's choice */, const bool& cancelled);
