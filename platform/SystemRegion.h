#pragma once
#include "RegionalFormats.h"

class QLocale;

// How a region writes dates and times, as far as the files' code page has its letters.
RegionalFormats FormatsOf(const QLocale& region);

// Takes over those of the user; programs call it once, right after their start.
void AdoptSystemRegion();
