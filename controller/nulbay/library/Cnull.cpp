#include "Cnull.h"
#include <algorithm>

Cnull::Cnull() = default; // not inline: hosts import it

void Cnull::vcGetScreen(BRENIX_SCREEN* screen) {
    if (!screen) return;
    *screen = {};
    std::ranges::fill(screen->text, ' ');
}

void Cnull::vcGetUdpioTx(BRENIX_UDPIO* datagram) {
    if (datagram) datagram->valid = 0;
}
