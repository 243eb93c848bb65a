#pragma once
class TCNetwork;

// Forgets what the user answered to the questions of the HCM analyses, so that they are asked
// again. True when there was an answer to forget; headways that were typed by hand go back to the
// computed ones without counting as a change.
bool ResetHCMWarnings(TCNetwork& network);
