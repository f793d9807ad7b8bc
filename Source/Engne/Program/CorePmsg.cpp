#include "CorePmsg.h"

#include <algorithm>
#include <mutex>

void CorePmsg::addrw(const CoreAnsx& text)
{
    const CoreAnsx row = text.SubString(text.Length() - rowLength + 1, rowLength);

    std::lock_guard hold(lock);
    if (count == rows.size())
        std::rotate(rows.begin(), rows.begin() + 1, rows.end());
    else
        ++count;
    rows[count - 1] = row;
}

void CorePmsg::clear()
{
    std::lock_guard hold(lock);
    std::ranges::fill(rows, CoreAnsx());
    count = 0;
}

CoreAnsx CorePmsg::getrw(int row) const
{
    std::lock_guard hold(lock);
    return row >= 0 && row < getrw() ? rows[row] : CoreAnsx();
}

std::vector<CoreAnsx> CorePmsg::getri() const
{
    std::lock_guard hold(lock);
    return rows;
}
