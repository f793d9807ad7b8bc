#pragma once

// Number of allocations until one fails, in this program or in the bridge. −1: none fails.
extern int allocationsLeft;
