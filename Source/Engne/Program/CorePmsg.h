#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"

#include <vector>

// The latest messages about a task that takes a while: rows of text for another thread to show. If all rows
// are full, a new row replaces the oldest. Any thread may call any operation.
class CorePmsg {
public:
    CorePmsg(int capacity, int rowLength) : rowLength(rowLength), rows(capacity) {}

    void addrw(const CoreAnsx& text);    // adds a row; a longer text than `rowLength` loses its beginning
    void clear();

    // Returns how many rows there is room for.
    short getrw() const { return static_cast<short>(rows.size()); }
    CoreAnsx getrw(int row) const;          // returns a row, the oldest being 0; "" if there is none
    std::vector<CoreAnsx> getri() const;    // returns all rows: the oldest first, and empty ones at the end

private:
    const int rowLength;
    mutable CoreSmph lock;
    std::vector<CoreAnsx> rows;    // all rows, also empty ones: always `capacity` of them
    size_t count = 0;
};
