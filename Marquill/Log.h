#pragma once

// A line for the system's log and for whoever started the daemon by hand.
[[gnu::format(printf, 1, 2)]] void report(const char* format, ...);
