#include "CoreDlgf.h"

#include "Levels.h"

namespace {

constexpr double minute = 60'000'000;    // microseconds

// Rounds a number of steps toward zero, after adding 5 % of a step.
double steps(double value)
{
    return CoreButl::toint(value + 0.05);
}

double beat(double beatsPerMinute)    // returns the microseconds of a beat; 0 without a tempo
{
    return beatsPerMinute > 0 && !CoreButl::isnul(beatsPerMinute) ? minute / beatsPerMinute : 0;
}

template <int microseconds>
double stepped(double a, double b, double)
{
    return steps(b * (1.0 / microseconds) * toUnipolar(a)) * microseconds;
}

template <int partsOfBeat>
double onBeatGrid(double a, double b, double beatsPerMinute)
{
    const double grid = beat(beatsPerMinute) / partsOfBeat;
    return grid == 0 ? 0 : steps(toUnipolar(a) * b / grid) * grid;
}

double unquantized(double a, double b, double)
{
    return toUnipolar(a) * b;
}

// Returns the row's value for a control from -1 to 1, or `beyond` if the index is outside the row.
template <size_t count>
double pick(const double (&row)[count], double control, double beyond)
{
    const double index = steps(toUnipolar(control) * (count - 1));
    return index >= 0 && index < count ? row[static_cast<size_t>(index)] : beyond;
}

double partOfBar(double a, double b, double beatsPerMinute)
{
    static constexpr double parts[] = {0, 1, 1 / 2., 1 / 4., 1 / 8., 1 / 16., 1 / 32., 1 / 64.};
    static constexpr double feels[] = {1, 3 / 2., 1 / 2., 2 / 3., 3 / 4., 4 / 5., 5 / 6., 6 / 7.};
    return 4 * beat(beatsPerMinute) * pick(parts, a, 1) * pick(feels, b, 1);
}

// Returns longer times for faster tempos. Existing programs rely on that.
double noteOfTempo(double a, double, double beatsPerMinute)
{
    static constexpr double notes[] = {
        0,       1,       1 / 2.,  1 / 4.,   1 / 8.,  1 / 16., 1 / 32., 1 / 64., 3 / 2.,  3 / 4.,  3 / 8.,
        3 / 16., 3 / 32., 3 / 64., 3 / 128., 1 / 12., 1 / 24., 1 / 48., 1 / 96., 1 / 10., 1 / 20., 1 / 40.};
    return beat(beatsPerMinute) == 0 ? 0 : beatsPerMinute * (1'000'000 / 60.) * pick(notes, a, 1);
}

constexpr CoreDlgf curves[] = {
    {"+a(1ms) range b", stepped<1000>},
    {"+a(10ms) range b", stepped<10'000>},
    {"+a(100ms) range b", stepped<100'000>},
    {"21 values", noteOfTempo},
    {"+a(1000ms) range b", stepped<1'000'000>},
    {"+a(100us) range b", stepped<100>},
    {"lemon", partOfBar},
    {"lfo", unquantized},
    {"lemon quantize not", unquantized},
    {"lemon quantize 4", onBeatGrid<1>},
    {"lemon quantize 8", onBeatGrid<2>},
    {"lemon quantize 16", onBeatGrid<4>},
    {"lemon quantize 32", onBeatGrid<8>},
    {"lemon quantize 64", onBeatGrid<16>},
};

}

DataDlgf::DataDlgf() : KeyedTable(curves) {}

CoreDlfn::CoreDlfn(const CoreSptr<DataSrce>& sources, const CoreAnsx& aName, const CoreAnsx& bName,
                   const CoreAnsx& curveKey)
    : a(-1, 1, sources), b(-1, 1, sources), curve(DataDlgf().getgf(curveKey))
{
    a.setsr(aName, -1, 1);
    b.setsr(bName, -1, 1);
}
