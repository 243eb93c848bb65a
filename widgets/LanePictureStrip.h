#pragma once
#include "PaintDevice.h"

// The arrows of DrawLanePictureCell: black on white, and below them white on the colour of a selected cell.
PictureView LanePictureStrip();
