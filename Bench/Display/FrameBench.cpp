/*
 * A screen with 17 written rows is published and laid out once. Then fill() is timed against a
 * loop that looks up one table entry for each value in the same amount of data.
 */
#include "CoreDsbf.h"
#include "Ratio.h"

#include <numeric>
#include <random>

// Compares CoreDsbf::fill, which copies the display's content for the panel, to a table look-up per value.

namespace {

void frame(benchmark::State& state)
{
    CoreDsbf screen(std::make_shared<CoreBlnk>(), 58, 14, 49, 3);
    for (int row = 0; row < 17; ++row)
        screen.write("  ProgMode: a row of text, as pages have them, 0123456789", 0, row, row % 2, row == 13);
    screen.publish();
    CoreCnst::DISPLAYDATA data;
    screen.layOut(data);

    std::vector<uint8_t> codes(data.values.size());
    // The codes wrap from 255 to 0, so each is a valid index of the 256 entries. The shuffle makes
    // the look-ups jump about the table.
    std::iota(codes.begin(), codes.end(), uint8_t{0});
    std::ranges::shuffle(codes, std::mt19937());
    std::vector<double> table(256, 0.5), values(codes.size());

    reportRatio(
        state,
        [&] {
            screen.fill(data);
            benchmark::DoNotOptimize(data.values.data());
        },
        [&] {
            for (size_t i = 0; i < codes.size(); ++i)
                values[i] = table[codes[i]];
            benchmark::DoNotOptimize(values.data());
        });
}
BENCHMARK(frame);

}
