#pragma once

// Takes over how the user's region writes dates and times; programs call it once, right after their
// start.
void AdoptSystemRegion();
