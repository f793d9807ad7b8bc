/*
 * Reads a response from a text or wave file into memory, replacing the one before, and looks up
 * values in sorted tables.
 */
#include "CoreEnvu.h"

#include "CoreButl.h"
#include "CoreRcsv.h"
#include "CoreWvfr.h"

#include <algorithm>

CoreEnvu::CoreEnvu(CoreSptr<CorePool> pool, CoreSptr<CoreFsys> archive)
    : pool(std::move(pool)), archive(std::move(archive))
{
}

long CoreEnvu::open_(const CoreAnsx& path)
{
    close();
    const auto keep = [&](long frames, auto read) {
        auto samples = std::make_shared<CoreWave>(pool, std::max(frames, 0L), 1);
        // A file without samples still gives a response, an empty one, so getim doesn't return
        // null after open_ has finished.
        if (frames > 0)
            read(samples->getwv(0));
        response = std::move(samples);
        return response->getdm();
    };

    if (CoreButl::getfx(path) == CoreButl::sCextcsv) {
        CoreRcsv reader(archive);
        CoreArry<double> values;
        reader.open_(path);
        return keep(reader.getdt(values), [&](double* to) { std::copy_n(values.data(), values.size(), to); });
    }
    CoreWvfr reader(archive, true);
    reader.open_(path, false);
    return keep(reader.getdr(true), [&](double* to) { reader.getdt(reader.getdr(true), to, to); });
}

double CoreEnvu::decmp(const CoreList<SORTEDLOC>& table, double x, double keyOffset)
{
    const int after = table.bnsrc(CoreButl::order(x, keyOffset));
    std::lock_guard hold(table.lock);
    const SORTEDLOC& upper = *table[std::clamp(after, 0, table.size() - 1)];
    if (after < 1 || after >= table.size())
        return upper.y;
    const SORTEDLOC& lower = *table[after - 1];
    // Follows the straight line through both neighbours: between (0, 0) and (10, 20), x = 4 gives
    // 0 + 4 * -20 / -10 = 8.
    return lower.y + (x - lower.x) * (lower.y - upper.y) / (lower.x - upper.x);
}
