#pragma once
class TCNetwork;

// Forgets what the user answered to the questions of the HCM analyses, so that they are asked
// again. True when there was an answer to forget. What he has typed stays.
bool ResetHCMWarnings(TCNetwork& network);
