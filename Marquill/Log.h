#pragma once

// Writes a line to the system's log, and to the error output of this process.
[[gnu::format(printf, 1, 2)]] void report(const char* format, ...);
