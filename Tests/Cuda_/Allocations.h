#pragma once

// Counts down to the one allocation of this program, or of the bridge, that fails; at -1 none does.
extern int allocationsLeft;
