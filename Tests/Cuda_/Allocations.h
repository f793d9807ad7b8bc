#pragma once

// Counts down to the one allocation of this program, or of the bridge, that fails. At −1, none fails.
extern int allocationsLeft;
