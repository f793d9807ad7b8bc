#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"

#include <vector>

// The newest rows of text about something that takes a while, for another thread to show. A new row pushes
// out the oldest. Any thread may call it.
class CorePmsg {
public:
    CorePmsg(int capacity, int rowLength) : rowLength(rowLength), rows(capacity) {}

    void addrw(const CoreAnsx& text);    // of a long one only the end
    void clear();

    short getrw() const { return static_cast<short>(rows.size()); }    // the capacity
    CoreAnsx getrw(int row) const;                                     // "" where there is none
    std::vector<CoreAnsx> getri() const;    // all, the oldest first, then empty ones

private:
    const int rowLength;
    mutable CoreSmph lock;
    std::vector<CoreAnsx> rows;    // always as many as the capacity
    size_t count = 0;
};
