#pragma once

class TCTimePlan;

// Notes which street is the main one: that whose movements straight on have the phases which the
// network's template gives to one. It stays as it was where no street has them.
void FindMainStreet(TCTimePlan& plan);
